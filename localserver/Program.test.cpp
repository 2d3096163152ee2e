// The program as a process of its own, which can be ended without a word.
#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <fstream>
#include <future>
#include <thread>

#include "localservertesting/Visitor.h"

namespace localserver {
namespace {

namespace fs = std::filesystem;

// Each test starts with an emptied folder. The file for complaints lies beside the folder, not in
// it, because a test deletes the folder and still reads them. The program is looked for relative
// to the test's own binary, not to the working directory.
struct Program : testing::Test {
    const fs::path program = fs::read_symlink("/proc/self/exe").parent_path() / "../localserver/localserver";
    const fs::path folder = fs::path(testing::TempDir()) / "localserver-program";
    const fs::path complaints = folder.string() + ".err";
    pid_t process = 0;
    std::uint16_t port = 0;

    Program() {
        fs::remove_all(folder);
        fs::create_directories(folder);
    }
    // A failed ASSERT leaves the test early, and the server would otherwise go on running.
    ~Program() {
        if (process != 0) End(SIGKILL);
    }

    // Port 0 lets the system choose a free one, and the program's first line of output names it
    // after the last colon. Reading that line also makes the test wait for the start.
    void Start(rlim_t mostFiles = 1024) {
        const std::string state = folder / "state.json";
        int output[2];
        ASSERT_EQ(pipe(output), 0);
        process = fork();
        if (process == 0) {
            // Set in the child only, so the test keeps its own limit; it lasts through execl.
            const rlimit limit{mostFiles, mostFiles};
            setrlimit(RLIMIT_NOFILE, &limit);
            dup2(output[1], STDOUT_FILENO);
            dup2(open(complaints.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600), STDERR_FILENO);
            execl(program.c_str(), "localserver", "--quiet", "--port", "0", "--state", state.c_str(), nullptr);
            // Reached only if execl fails. The child then leaves without running the test
            // process's cleanup.
            _exit(127);
        }
        // While the parent held this end, a child that died early would never bring the end of the
        // output, and the loop below would hang. As it is, the greeting stays empty and port
        // becomes 0.
        close(output[1]);
        std::string greeting;
        for (char next = 0; read(output[0], &next, 1) == 1 && next != '\n';) greeting += next;
        close(output[0]);
        port = static_cast<std::uint16_t>(std::atoi(greeting.substr(greeting.rfind(':') + 1).c_str()));
        ASSERT_NE(port, 0) << greeting;
    }
    int End(int signal) {
        int status = 0;
        kill(process, signal);
        // Sets process back to 0, so the destructor doesn't signal a process that has already been
        // collected. Death by a signal returns -1.
        waitpid(std::exchange(process, 0), &status, 0);
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }
    std::string Complaints() const {
        std::ifstream file(complaints);
        return {std::istreambuf_iterator<char>(file), {}};
    }
};

TEST_F(Program, KeepsWhatItHasConfirmedWhenItIsKilled) {
    std::string token;
    // The first round finds 3560 coins and buys for 30; the second finds 3530 with the same token,
    // so both the purchase and the session outlived the kill.
    for (int bought : {0, 1}) {
        Start();
        Visitor game(port);
        if (token.empty()) token = game.Enter(Returning).token;
        game.token = token;
        EXPECT_EQ(game.Data("GET", "/game/user/profile").at("coin"), 3560 - 30 * bought);
        game.Data("POST", "/shop/purchase", R"({"itemCode":"02101","quantity":1})");
        End(SIGKILL);
    }
}

TEST_F(Program, SaysThatItCannotSaveAndConfirmsNothing) {
    Start();
    Visitor game(port);
    game.Enter(Returning);
    // Without its folder the state file can't be written, neither for the request nor at the end,
    // hence the exit code 1.
    fs::remove_all(folder);
    game.Post("/game/rank/worship", R"({"playerId":1})");
    EXPECT_EQ(game.status, 503u);
    EXPECT_THAT(Complaints(), testing::HasSubstr("cannot write"));
    EXPECT_EQ(End(SIGTERM), 1);

    fs::create_directories(folder);
    Start();
    EXPECT_EQ(End(SIGTERM), 0);
}

TEST_F(Program, AcceptsAgainAfterTooManyHaveCome) {
    Start(32);
    std::vector<std::unique_ptr<Visitor>> crowd;
    for (int i = 0; i < 40; ++i) (crowd.emplace_back(std::make_unique<Visitor>(port)))->Send("GET", "/");
    while (Complaints().find("cannot accept") == std::string::npos) std::this_thread::yield();
    crowd.clear();
    auto answer = std::async(std::launch::async, [&] { return Visitor(port).Get("/game/nowhere"); });
    // The kill ends the connection, so that a Get still waiting can return and the test fails
    // instead of hanging.
    if (answer.wait_for(std::chrono::seconds(20)) != std::future_status::ready) End(SIGKILL);
    EXPECT_NE(answer.get(), "cut");
}

}  // namespace
}  // namespace localserver
