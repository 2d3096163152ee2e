#include <gmock/gmock.h>

#include <cstdio>

#include "audio/MediaFile.h"
#include "audio/MediaNetwork.h"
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
        EXPECT_EQ(problem.empty(), error.empty()) << address << ": " << problem;
        EXPECT_THAT(problem, testing::HasSubstr(error));
    }
    std::remove(certificate.c_str());
}

}  // namespace engine
