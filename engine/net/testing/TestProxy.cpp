/*
 * Carries bytes between clients and a server on this machine, and spoils them on the way as the
 * current Trouble says. The inner TestServer runs Carry for each caller. Carry opens a line to the
 * real server, passes requests on in its own thread and answers in a second one. It copies the
 * Trouble at its start, so a later change leaves it alone, while Silence reaches it through a
 * counter that it compares before passing anything on.
 */
#include "nettesting/TestProxy.h"

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <optional>

namespace engine {
namespace {

class Line {
public:
    explicit Line(std::uint16_t port) : socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        address.sin_port = htons(port);
        isOpen = ::connect(socket, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0;
    }
    ~Line() { ::close(socket); }
    Line(const Line&) = delete;
    Line& operator=(const Line&) = delete;

    void Send(std::string_view bytes) const { ::send(socket, bytes.data(), bytes.size(), MSG_NOSIGNAL); }
    void Cut() const { ::shutdown(socket, SHUT_RDWR); }
    std::string Receive() const {
        std::string bytes(4096, '\0');
        ssize_t count = ::recv(socket, bytes.data(), bytes.size(), 0);
        bytes.resize(static_cast<std::size_t>(std::max<ssize_t>(count, 0)));
        return bytes;
    }

    bool isOpen = false;

private:
    int socket;
};

}  // namespace

TestProxy::TestProxy(std::uint16_t serverPort)
    : serverPort(serverPort), server([this](TestServer::Connection& client) { Carry(client); }) {}

void TestProxy::Make(Trouble next) {
    {
        std::lock_guard lock(mutex);
        trouble = next;
    }
    // Comes after the new trouble is stored, so a client that reconnects at once already meets it.
    server.CutAll();
}

void TestProxy::Silence() {
    ++silenced;
    server.GoDeaf();
}

void TestProxy::Carry(TestServer::Connection& client) {
    Trouble now;
    {
        std::lock_guard lock(mutex);
        now = trouble;
    }
    // The count at the start tells old connections from new. One that began at 0 drops everything
    // once Silence makes it 1, and one that begins then holds 1 and works.
    const int mast = silenced;
    const Line line(serverPort);
    std::optional<Line> echo;
    if (now.repeats) echo.emplace(serverPort);
    if (!line.isOpen) return;
    std::thread answers([&] {
        for (std::string bytes; now.answerBytes > 0 && !(bytes = line.Receive()).empty();) {
            std::this_thread::sleep_for(std::chrono::milliseconds(now.delayMilliseconds));
            bytes.resize(std::min(bytes.size(), now.answerBytes));
            // With answerBytes at 5000 a full piece of 4096 leaves 904; the next piece is trimmed
            // to that, and at 0 the loop ends and the client is cut.
            if (now.answerBytes != All) now.answerBytes -= bytes.size();
            down += bytes.size();
            if (mast == silenced) client.Write(bytes);
        }
        if (mast == silenced) client.Cut();
    });
    for (std::string bytes; now.requestBytes > 0 && !(bytes = client.ReadSome()).empty();) {
        bytes.resize(std::min(bytes.size(), now.requestBytes));
        if (now.requestBytes != All) now.requestBytes -= bytes.size();
        up += bytes.size();
        if (mast == silenced) line.Send(bytes);
        if (mast == silenced && echo) echo->Send(bytes);
    }
    // Wakes the other thread if it still waits in Receive; without this the join could last until
    // the server hangs up.
    line.Cut();
    answers.join();
}

}  // namespace engine
