#include "nettesting/TestServer.h"

#include <arpa/inet.h>
#include <linux/filter.h>
#include <openssl/pem.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <signal.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdio>
#include <stdexcept>
#include <utility>

namespace engine {
namespace {

void AddExtension(X509* certificate, int kind, const char* value) {
    X509_EXTENSION* extension = X509V3_EXT_conf_nid(nullptr, nullptr, kind, value);
    X509_add_ext(certificate, extension, -1);
    X509_EXTENSION_free(extension);
}

// Makes a certificate that is its own issuer and valid from an hour ago to an hour ahead. CA:TRUE
// lets a client load the same file as its authority. The file gets the certificate without the
// key.
SSL_CTX* MakeTlsContext(const std::string& certificateFile) {
    EVP_PKEY* key = EVP_EC_gen("P-256");
    X509* certificate = X509_new();
    // The field counts from zero, so 2 stands for version 3, the one that has extensions.
    X509_set_version(certificate, 2);
    ASN1_INTEGER_set(X509_get_serialNumber(certificate), 1);
    X509_gmtime_adj(X509_getm_notBefore(certificate), -3600);
    X509_gmtime_adj(X509_getm_notAfter(certificate), 3600);
    X509_set_pubkey(certificate, key);
    X509_NAME* name = X509_get_subject_name(certificate);
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const unsigned char*>("test"), -1, -1, 0);
    X509_set_issuer_name(certificate, name);
    AddExtension(certificate, NID_basic_constraints, "CA:TRUE");
    AddExtension(certificate, NID_subject_alt_name, "IP:127.0.0.1");
    X509_sign(certificate, key, EVP_sha256());

    if (FILE* file = std::fopen(certificateFile.c_str(), "w")) {
        PEM_write_X509(file, certificate);
        std::fclose(file);
    }
    SSL_CTX* context = SSL_CTX_new(TLS_server_method());
    SSL_CTX_use_certificate(context, certificate);
    SSL_CTX_use_PrivateKey(context, key);
    // The context holds references of its own to both, so these can be given back.
    X509_free(certificate);
    EVP_PKEY_free(key);
    return context;
}

}  // namespace

TestServer::Connection::~Connection() {
    SSL_free(static_cast<SSL*>(tls));
    ::close(socket);
}

// The end of the connection and an error both come out as 0, so the readers above it have one case
// to check.
std::size_t TestServer::Connection::Read(char* bytes, std::size_t count) {
    ssize_t got =
        tls ? SSL_read(static_cast<SSL*>(tls), bytes, static_cast<int>(count)) : ::recv(socket, bytes, count, 0);
    return got > 0 ? static_cast<std::size_t>(got) : 0;
}

std::string TestServer::Connection::ReadSome() {
    // Bytes that an earlier read took too many of come first, or the order of the stream would be
    // lost.
    if (!ahead.empty()) return std::exchange(ahead, "");
    std::string bytes(4096, '\0');
    bytes.resize(Read(bytes.data(), bytes.size()));
    return bytes;
}

// Fetches up to 4096 bytes at a time and keeps the surplus: if ten arrive and two are wanted,
// eight stay in `ahead` for the next call.
std::string TestServer::Connection::ReadBytes(std::size_t count) {
    char bytes[4096];
    while (ahead.size() < count) {
        std::size_t got = Read(bytes, sizeof bytes);
        if (got == 0) break;
        ahead.append(bytes, got);
    }
    std::string taken = ahead.substr(0, count);
    ahead.erase(0, count);
    return taken;
}

std::string TestServer::Connection::ReadUntil(std::string_view end) {
    std::string text;
    while (!text.ends_with(end)) {
        std::string next = ReadBytes(1);
        if (next.empty()) break;
        text += next;
    }
    return text;
}

std::string TestServer::Connection::ReadRequest() {
    std::string request = ReadUntil("\r\n\r\n");
    std::size_t length = request.find("Content-Length: ");
    // 16 is the length of "Content-Length: ". The name is matched letter by letter, and a request
    // without it counts as having no body.
    return length == request.npos ? request : request + ReadBytes(std::stoul(request.substr(length + 16)));
}

void TestServer::Connection::Write(std::string_view bytes) {
    while (!bytes.empty()) {
        ssize_t sent = tls ? SSL_write(static_cast<SSL*>(tls), bytes.data(), static_cast<int>(bytes.size()))
                           : ::send(socket, bytes.data(), bytes.size(), MSG_NOSIGNAL);
        // A failed write ends quietly; a script learns that the client has gone from its next
        // read.
        if (sent <= 0) return;
        bytes.remove_prefix(static_cast<std::size_t>(sent));
    }
}

void TestServer::Connection::Cut() {
    ::shutdown(socket, SHUT_RDWR);
}

void TestServer::Connection::GoDeaf() {
    // A filter program of one instruction that returns 0, which means: keep no byte of the packet.
    // The kernel drops it before TCP sees it, so no confirmation goes back.
    sock_filter nothing{.code = BPF_RET | BPF_K, .jt = 0, .jf = 0, .k = 0};
    const sock_fprog filter{.len = 1, .filter = &nothing};
    if (::setsockopt(socket, SOL_SOCKET, SO_ATTACH_FILTER, &filter, sizeof filter) != 0)
        throw std::runtime_error("the connection still hears");
}

void TestServer::Connection::WaitForEnd() {
    while (!ReadBytes(1).empty()) continue;
}

void TestServer::Connection::Answer(std::string_view body, std::string_view status, std::string_view moreHeaders) {
    Write("HTTP/1.1 " + std::string(status) + "\r\nContent-Length: " + std::to_string(body.size()) + "\r\n" +
          std::string(moreHeaders) + "\r\n" + std::string(body));
}

std::string TestServer::Connection::AcceptWebSocket(std::string_view moreHeaders) {
    std::string request = ReadRequest();
    std::size_t start = request.find("Sec-WebSocket-Key: ");
    if (start == request.npos) return request;
    // The standard's proof that the server speaks WebSocket: the client's key of 24 characters and
    // a fixed text are hashed together and sent back in Base64. 19 is the length of
    // "Sec-WebSocket-Key: ".
    std::string key = request.substr(start + 19, 24) + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";
    unsigned char digest[20];
    EVP_Digest(key.data(), key.size(), digest, nullptr, EVP_sha1(), nullptr);
    // 20 bytes become 28 characters of Base64, and EVP_EncodeBlock adds a closing zero.
    unsigned char accept[29];
    EVP_EncodeBlock(accept, digest, sizeof digest);
    Write("HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Accept: " +
          std::string(reinterpret_cast<char*>(accept)) + "\r\n" + std::string(moreHeaders) + "\r\n");
    return request;
}

void TestServer::Connection::WriteFrame(std::uint8_t type, std::string_view payload) {
    std::string frame(1, static_cast<char>(type));
    std::size_t length = payload.size();
    // Lengths below 126 fit into the second byte. 2000 is written as 126 and the two bytes 07 D0,
    // and 100000 as 127 and eight bytes, the highest first.
    int lengthBytes = length < 126 ? 0 : length < 65536 ? 2 : 8;
    frame += static_cast<char>(lengthBytes == 0 ? length : lengthBytes == 2 ? 126 : 127);
    for (int i = lengthBytes - 1; i >= 0; --i) frame += static_cast<char>(length >> (8 * i));
    Write(frame + std::string(payload));
}

std::string TestServer::Connection::ReadFrame(std::uint8_t* type) {
    std::string header = ReadBytes(2);
    if (header.size() < 2) return "";
    if (type) *type = static_cast<std::uint8_t>(header[0]);
    // The top bit says that the payload is masked. Clients must mask their frames, so the four
    // bytes of the mask are read without looking at it.
    std::size_t length = header[1] & 127;
    if (length >= 126) {
        std::string bytes = ReadBytes(length == 126 ? 2 : 8);
        length = 0;
        for (unsigned char byte : bytes) length = length << 8 | byte;
    }
    std::string mask = ReadBytes(4);
    std::string payload = ReadBytes(length);
    for (std::size_t i = 0; i < payload.size(); ++i) payload[i] = static_cast<char>(payload[i] ^ mask[i % 4]);
    return payload;
}

std::string TestServer::Connection::ReadText() {
    constexpr std::uint8_t Ping = 0x89, Pong = 0x8A;
    while (true) {
        std::uint8_t type = 0;
        std::string payload = ReadFrame(&type);
        // Also the way out when the client has gone: the type then stays 0 and the payload is
        // empty.
        if (type != Ping) return payload;
        WriteFrame(Pong, payload);
    }
}

TestServer::TestServer(std::function<void(Connection&)> play, const std::string& certificate) : play(std::move(play)) {
    ::signal(SIGPIPE, SIG_IGN);  // the TLS library writes to sockets that the client has closed
    if (!certificate.empty()) tlsContext = MakeTlsContext(certificate);
    listener = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t length = sizeof address;
    // The port is still 0 here, so the system picks a free one, and getsockname tells which.
    if (::bind(listener, reinterpret_cast<sockaddr*>(&address), length) != 0 || ::listen(listener, 64) != 0 ||
        ::getsockname(listener, reinterpret_cast<sockaddr*>(&address), &length) != 0) {
        throw std::runtime_error("no port for the test server");
    }
    port = ntohs(address.sin_port);
    acceptor = std::thread([this] { Accept(); });
}

void TestServer::Accept() {
    while (true) {
        int socket = ::accept4(listener, nullptr, nullptr, SOCK_CLOEXEC);
        // The destructor shuts the listener down, which makes accept4 fail and ends this thread.
        if (socket < 0) return;
        ++connections;
        std::lock_guard lock(mutex);
        open.push_back(std::make_unique<Connection>());
        // The vector may move its pointers when it grows, but the Connection stays where it is, so
        // the player's thread can keep this address.
        Connection* client = open.back().get();
        client->socket = socket;
        players.emplace_back([this, client] {
            if (tlsContext) {
                SSL* tls = SSL_new(static_cast<SSL_CTX*>(tlsContext));
                client->tls = tls;
                SSL_set_fd(tls, client->socket);
                if (SSL_accept(tls) != 1) return;
            }
            play(*client);
            // The socket is shut down but not closed here. Its number stays taken until the
            // Connection is destroyed, so a later CutAll can't hit a stranger that was given the
            // same number.
            if (client->tls) SSL_shutdown(static_cast<SSL*>(client->tls));
            ::shutdown(client->socket, SHUT_RDWR);
        });
    }
}

void TestServer::CutAll() {
    std::lock_guard lock(mutex);
    for (const auto& client : open) client->Cut();
}

void TestServer::GoDeaf() {
    std::lock_guard lock(mutex);
    for (const auto& client : open) client->GoDeaf();
}

TestServer::~TestServer() {
    ::shutdown(listener, SHUT_RDWR);
    // Once the acceptor has ended, neither list grows any more. Cutting then wakes scripts that
    // wait in a read, so that they can be joined, and the connections they used go last.
    acceptor.join();
    ::close(listener);
    CutAll();
    for (std::thread& player : players) player.join();
    open.clear();
    SSL_CTX_free(static_cast<SSL_CTX*>(tlsContext));
}

std::string TestServer::Address(std::string_view scheme, std::string_view path) const {
    return std::string(scheme) + "://127.0.0.1:" + std::to_string(port) + std::string(path);
}

}  // namespace engine
