#pragma once
#include <sys/types.h>

#include <cstdint>
#include <filesystem>
#include <string>

namespace engine {

// A real web server on this machine, in front of another server as a proxy, as operators run it: TLS with a certificate
// of an authority of its own, HTTP/2, compression and web sockets. It keeps its files in `folder`.
class TestWebServer {
public:
    enum class Face {
        Proxy,
        Portal,      // answers for everybody, with a page of its own
        BadGateway,  // nobody is behind it
    };
    enum class Certificate { Good, Expired, OfAnotherHost, SelfSigned };

    // Throws when it does not start.
    TestWebServer(std::filesystem::path folder, std::uint16_t serverPort);
    ~TestWebServer();
    TestWebServer(const TestWebServer&) = delete;

    std::uint16_t Port() const { return port; }  // on 127.0.0.1, for "localhost"
    std::string Authority() const;               // the file of whom to trust

    // A reload, as operators do it: the old processes answer what they have begun.
    void Reload(Face face = Face::Proxy, Certificate certificate = Certificate::Good);
    // One line for each request: protocol, method, path, status, bytes up and down.
    std::string Log() const;

private:
    void Configure(Face face, Certificate certificate) const;

    std::filesystem::path folder;
    std::uint16_t serverPort, port = 0;
    pid_t process = -1;
};

}  // namespace engine
