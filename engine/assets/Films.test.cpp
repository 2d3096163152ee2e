/*
 * Checks how films and sounds are read over the network, against a TestServer in the same process.
 * The first test opens a film under several addresses and trusted certificates and compares
 * failures with what is expected; the second cuts the connection halfway and counts what still
 * arrives. Both make their media on the spot and call SetMediaNetwork before anything is opened.
 */
#include <fmt/format.h>
#include <gmock/gmock.h>

#include <cstdio>

#include "audio/MediaFile.h"
#include "audio/MediaNetwork.h"
#include "audio/SoundDecoder.h"
#include "audio/TestMedia.h"
#include "net/LostLine.h"
#include "nettesting/TestServer.h"

namespace engine {

// In a foreign network anybody can answer for the server.
TEST(Films, ComeFromNobodyWhoCannotShowWhoHeIs) {
    const auto film =
        TestMedia{.container = "wav", .soundCodec = "pcm_s16le", .sound = [](int64_t) { return 0.f; }}.Make();
    const std::string certificate = testing::TempDir() + "film-certificate.pem";
    const auto serve = [&](TestServer::Connection& client) {
        client.ReadRequest();
        client.Answer({reinterpret_cast<const char*>(film->data()), film->size()});
    };
    // The same answers come from both: one is asked over https and has the certificate, the other
    // over plain http.
    TestServer server(serve, certificate), plain(serve);
    const std::string ownName = server.Address("https", "/film.wav"),
                      otherName = "https://localhost:" + std::to_string(server.Port()) + "/film.wav";
    const struct {
        std::string address, trusted, error;
    } cases[] = {{ownName, certificate, ""},
                 {ownName, "", "film.wav"},
                 {otherName, certificate, "film.wav"},
                 {plain.Address("http", "/film.wav"), "", ""},
                 {"http://192.0.2.1/film.wav", "", "film.wav"}};
    for (const auto& [address, trusted, error] : cases) {
        SetMediaNetwork(FilmOptions({.certificates = trusted}));
        std::string problem;
        try {
            MediaFile file({address});
        } catch (const std::exception& failed) {
            problem = failed.what();
        }
        // An empty text is part of every text, so HasSubstr alone would let an unexpected failure
        // pass.
        EXPECT_EQ(problem.empty(), error.empty()) << address << ": " << problem;
        EXPECT_THAT(problem, testing::HasSubstr(error));
    }
    std::remove(certificate.c_str());
}

TEST(Films, GoOnWhereTheLineWasCut) {
    const auto film = TestMedia{
        .container = "wav", .seconds = 4, .soundCodec = "pcm_s16le", .sound = [](int64_t) {
            return 0.f;
        }}.Make();
    const std::string_view bytes(reinterpret_cast<const char*>(film->data()), film->size());
    TestServer server([&](TestServer::Connection& client) {
        const std::string request = client.ReadRequest();
        const size_t range = request.find("Range: bytes=");
        // For "Range: bytes=500-" this gives 500: 13 characters are skipped, and stoul stops at
        // the dash. Without a range the film starts at 0.
        const size_t from = range == request.npos ? 0 : std::stoul(request.substr(range + 13));
        const std::string place = fmt::format("Accept-Ranges: bytes\r\nContent-Range: bytes {}-{}/{}\r\n", from,
                                              bytes.size() - 1, bytes.size());
        client.Write(
            fmt::format("HTTP/1.1 206 Partial Content\r\nContent-Length: {}\r\n{}\r\n", bytes.size() - from, place));
        // The first answer promises the whole length but sends half, so the reader has to ask
        // again for the rest.
        client.Write(bytes.substr(from, from == 0 ? bytes.size() / 2 : bytes.npos));
    });
    SetMediaNetwork(FilmOptions({}));
    SoundReader reader({server.Address("http", "/film.wav")});
    // One second more than the film has, so that bytes heard twice would show in the count.
    std::vector<int16_t> heard(5 * SampleRate);
    EXPECT_EQ(reader.Read(heard.data(), 5 * SampleRate), 4 * SampleRate);
}

}  // namespace engine
