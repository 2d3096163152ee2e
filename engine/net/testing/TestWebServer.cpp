/*
 * Runs the machine's Apache with TLS and HTTP/2 in front of a server on this machine. The
 * constructor fills a folder with certificates, a page and a configuration, starts the process and
 * waits until its port answers. Reload writes another configuration and has the running process
 * take it up, so that it can pass requests on, show a login page or fail with 502. The folder is
 * what both sides share: Apache writes its logs there, and they are read back from it.
 */
#include "nettesting/TestWebServer.h"

#include <arpa/inet.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>
#include <signal.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <fstream>
#include <sstream>
#include <stdexcept>
#include <thread>

extern char** environ;

namespace engine {
namespace {

namespace fs = std::filesystem;

// Owns a key and an empty certificate that Sign fills in. A copy would free both twice.
struct Identity {
    EVP_PKEY* key = EVP_EC_gen("P-256");
    X509* certificate = X509_new();
    ~Identity() {
        X509_free(certificate);
        EVP_PKEY_free(key);
    }
    Identity() = default;
    Identity(const Identity&) = delete;

    // Puts certificate, issuer and key into one file, which Apache accepts. The server's own
    // certificate has to stand first, with the one that signed it behind it.
    void Write(const fs::path& file, const Identity* alsoNames = nullptr) const {
        FILE* out = std::fopen(file.c_str(), "w");
        if (!out) throw std::runtime_error("no place for " + file.string());
        PEM_write_X509(out, certificate);
        if (alsoNames) PEM_write_X509(out, alsoNames->certificate);
        PEM_write_PrivateKey(out, key, nullptr, nullptr, 0, nullptr, nullptr);
        std::fclose(out);
    }
};

struct Wanted {
    const char* name;
    const char* hosts = nullptr;  // none: an authority
    // Counted from now, and may be negative: with -3600 and the start that Sign sets at -7200, the
    // certificate was valid for one hour and ran out an hour ago.
    long endsIn = 3600;           // seconds
};

// The issuer's name is read from `by`, so that one must have been through Sign before. When both
// are the same, the name is already set a line earlier. The signature comes last because it covers
// all the other fields.
void Sign(const Identity& one, const Identity& by, const Wanted& wanted, int number) {
    X509* certificate = one.certificate;
    X509_set_version(certificate, 2);
    ASN1_INTEGER_set(X509_get_serialNumber(certificate), number);
    X509_gmtime_adj(X509_getm_notBefore(certificate), -7200);
    X509_gmtime_adj(X509_getm_notAfter(certificate), wanted.endsIn);
    X509_set_pubkey(certificate, one.key);
    X509_NAME_add_entry_by_txt(X509_get_subject_name(certificate), "CN", MBSTRING_ASC,
                               reinterpret_cast<const unsigned char*>(wanted.name), -1, -1, 0);
    X509_set_issuer_name(certificate, X509_get_subject_name(by.certificate));
    const auto add = [&](int kind, const char* value) {
        X509_EXTENSION* extension = X509V3_EXT_conf_nid(nullptr, nullptr, kind, value);
        X509_add_ext(certificate, extension, -1);
        X509_EXTENSION_free(extension);
    };
    add(NID_basic_constraints, wanted.hosts ? "CA:FALSE" : "critical,CA:TRUE");
    if (wanted.hosts) add(NID_subject_alt_name, wanted.hosts);
    X509_sign(certificate, by.key, EVP_sha256());
}

void MakeCertificates(const fs::path& folder) {
    const Identity root, middle, good, expired, other, own;
    Sign(root, root, {"Root"}, 1);
    Sign(middle, root, {"Authority"}, 2);
    Sign(good, middle, {"good", "DNS:localhost"}, 3);
    Sign(expired, middle, {"expired", "DNS:localhost", -3600}, 4);
    Sign(other, middle, {"other", "DNS:elsewhere.example"}, 5);
    Sign(own, own, {"own", "DNS:localhost"}, 6);
    // A client gets the root alone. The middle authority must come from the server, which is why
    // it is appended to the files below.
    root.Write(folder / "authority.pem");
    // The place in this list becomes the number in the file name, and Configure uses the value of
    // Certificate as that number, so both must keep the same order.
    const Identity* const all[] = {&good, &expired, &other, &own};
    for (int i = 0; i < 4; ++i) all[i]->Write(folder / ("certificate-" + std::to_string(i) + ".pem"), &middle);
}

std::uint16_t FreePort() {
    const int socket = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t length = sizeof address;
    ::bind(socket, reinterpret_cast<sockaddr*>(&address), length);
    ::getsockname(socket, reinterpret_cast<sockaddr*>(&address), &length);
    ::close(socket);
    return ntohs(address.sin_port);
}

// Tries a bare TCP connection; no TLS is spoken, so it shows that somebody listens and no more.
bool Answers(std::uint16_t port) {
    const int socket = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    address.sin_port = htons(port);
    const bool isOpen = ::connect(socket, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0;
    ::close(socket);
    return isOpen;
}

// A file that can't be opened gives an empty text, so a log that isn't there yet reads like an
// empty one.
std::string Text(const fs::path& file) {
    std::ostringstream text;
    text << std::ifstream(file).rdbuf();
    return text.str();
}

constexpr const char* Modules[] = {"mpm_event",  "authz_core", "socache_shmcb", "ssl",     "http2",  "proxy",
                                   "proxy_http", "deflate",    "filter",        "headers", "rewrite"};

}  // namespace

TestWebServer::TestWebServer(fs::path where, std::uint16_t serverPort)
    : folder(std::move(where)), serverPort(serverPort), port(FreePort()) {
    fs::create_directories(folder);
    MakeCertificates(folder);
    fs::create_directories(folder / "portal");
    std::ofstream(folder / "portal/index.html") << "<html><title>Free Wi-Fi</title>Please log in</html>";
    // Started by root, Apache serves as www-data, which must be able to pass through this folder
    // to reach the page.
    fs::permissions(folder, fs::perms::others_exec | fs::perms::group_exec, fs::perm_options::add);
    Configure(Face::Proxy, Certificate::Good);
    const std::string file = folder / "httpd.conf";
    // FOREGROUND keeps Apache as the very process that was spawned, so its number stays right for
    // the signals and for waitpid.
    const char* const arguments[] = {"apache2", "-f", file.c_str(), "-D", "FOREGROUND", nullptr};
    if (::posix_spawn(&process, "/usr/sbin/apache2", nullptr, nullptr, const_cast<char* const*>(arguments), environ) !=
        0)
        throw std::runtime_error("there is no web server on this machine");
    for (int i = 0; !Answers(port); ++i) {
        // 200 rounds of 50 ms make about ten seconds. waitpid gives 0 while the process runs, so
        // anything else means that it ended early, and its log goes into the error.
        if (i == 200 || ::waitpid(process, nullptr, WNOHANG) != 0)
            throw std::runtime_error("the web server does not start: " + Text(folder / "error.log"));
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
}

TestWebServer::~TestWebServer() {
    ::kill(process, SIGTERM);
    ::waitpid(process, nullptr, 0);
}

std::string TestWebServer::Authority() const {
    return folder / "authority.pem";
}

std::string TestWebServer::Log() const {
    return Text(folder / "access.log");
}

void TestWebServer::Reload(Face face, Certificate certificate) {
    Configure(face, certificate);
    // Counts the line that Apache logs after each start and each restart; one more than before
    // means that the new configuration is in force.
    const auto generation = [this] {
        const std::string log = Text(folder / "error.log");
        std::size_t count = 0;
        for (std::size_t at = 0; (at = log.find("resuming normal operations", at)) != log.npos; ++at) ++count;
        return count;
    };
    // Counted before the signal: a quick restart would otherwise be in the number already, and the
    // loop would wait its full ten seconds for another.
    const std::size_t before = generation();
    ::kill(process, SIGUSR1);
    for (int i = 0; i < 200 && generation() == before; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(50));
}

// Only writes the file; Apache reads it when it starts or is signalled. The stream closes on
// return, so the text is complete before either happens.
void TestWebServer::Configure(Face face, Certificate certificate) const {
    std::ofstream out(folder / "httpd.conf");
    out << "ServerRoot \"" << folder.string() << "\"\nServerName localhost\nPidFile httpd.pid\n"
        << "Listen 127.0.0.1:" << port << "\nErrorLog error.log\nLogLevel notice\n";
    for (const char* module : Modules)
        out << "LoadModule " << module << "_module /usr/lib/apache2/modules/mod_" << module << ".so\n";
    // Apache can change its user only when root starts it.
    if (::getuid() == 0) out << "User www-data\nGroup www-data\n";
    out << "LogFormat \"%H %m %U %>s up %I down %O\" short\nCustomLog access.log short\n"
        << "StartServers 1\nGracefulShutdownTimeout 2\n"
        << "Protocols h2 http/1.1\nSSLEngine on\nSSLCertificateFile certificate-" << static_cast<int>(certificate)
        << ".pem\nKeepAliveTimeout 75\nTimeout 60\n"
        << "AddOutputFilterByType DEFLATE application/json text/html\n";
    switch (face) {
        case Face::Portal:
            out << "DocumentRoot portal\n<Directory />\nRequire all granted\n</Directory>\n"
                << "RewriteEngine on\nRewriteRule ^ /index.html\n";
            break;
        case Face::BadGateway:
            out << "RewriteEngine on\nRewriteRule ^ - [R=502]\n";
            break;
        case Face::Proxy:
            // nocanon passes the path on as the client wrote it, escapes included. retry=0 lets
            // Apache try the server again at once after a failure, instead of answering with
            // errors for a while.
            out << "ProxyPreserveHost on\nRequestHeader set X-Forwarded-Proto https\n"
                << "ProxyPass / http://127.0.0.1:" << serverPort << "/ upgrade=websocket retry=0 nocanon\n";
    }
}

}  // namespace engine
