/*
 * Turns the command line into server options, starts the local server and waits until SIGINT or
 * SIGTERM arrives. The main thread sits in sigwait meanwhile, and after a signal it stops the
 * server. The exit status is 2 for an argument that is unknown or lacks its value, 1 when an
 * exception is caught or the state was not saved, and 0 otherwise.
 */
#include <csignal>
#include <iostream>

#include "localserver/LocalServer.h"

// localserver [--port N] [--state FILE] [--tables FOLDER] [--files FOLDER] [--approve] [--quiet]
// Serves until it is interrupted or terminated.
int main(int count, char** arguments) {
    localserver::LocalServer::Options options{
        .port = 8280, .state = "build/localserver.json", .files = "build/content/remote"};
    bool quiet = false;
    for (int i = 1; i < count; ++i) {
        const std::string_view name = arguments[i];
        // An option that needs a value but comes last matches no branch, so "--port" at the end
        // prints the usage line instead of reading past the arguments.
        const bool hasValue = i + 1 < count;
        if (name == "--approve") {
            options.approveLogins = true;
            options.approvalTakes = std::chrono::seconds(2);
        } else if (name == "--quiet") {
            quiet = true;
        } else if (name == "--port" && hasValue) {
            options.port = static_cast<std::uint16_t>(std::atoi(arguments[++i]));
        } else if (name == "--state" && hasValue) {
            options.state = arguments[++i];
        } else if (name == "--tables" && hasValue) {
            options.tables = arguments[++i];
        } else if (name == "--files" && hasValue) {
            options.files = arguments[++i];
        } else {
            std::cerr
                << "localserver [--port N] [--state FILE] [--tables FOLDER] [--files FOLDER] [--approve] [--quiet]\n";
            return 2;
        }
    }
    if (!quiet) options.log = [](std::string_view line) { std::cout << line << std::endl; };

    // The signals are taken here, so that the serving thread never sees them.
    sigset_t signals;
    sigemptyset(&signals);
    sigaddset(&signals, SIGINT);
    sigaddset(&signals, SIGTERM);
    // A thread inherits the mask of the one that starts it, so this has to come before the server
    // starts; sigwait also needs both signals blocked.
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);
    try {
        localserver::LocalServer server(options);
        server.Start();
        std::cout << "本地服务器 The local server: " << server.Url() << std::endl;
        int signal = 0;
        sigwait(&signals, &signal);
        server.Stop();
        return server.HasSaved() ? 0 : 1;
    } catch (const std::exception& fault) {
        std::cerr << "localserver: " << fault.what() << '\n';
        return 1;
    }
}
