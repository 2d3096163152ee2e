/*
 * Holds the functions to fixed results, to round trips and to input they must refuse. Binary
 * results are compared through Hex, so a fault in Hex would show in the digest tests as well.
 */
#include "crypto/Crypto.h"

#include <gtest/gtest.h>

#include <set>

namespace engine::crypto {

TEST(Crypto, AgreesWithThePublishedVectors) {
    EXPECT_EQ(Hex(Sha256("")), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
    EXPECT_EQ(Hex(Sha256("abc")), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
    EXPECT_EQ(Hex(Md5("message digest")), "f96b697d7cb7938d525a2f31aaf161d0");
    EXPECT_EQ(Hex(HmacSha256("Jefe", "what do ya want for nothing?")),
              "5bdcc146bf60754e6a042426089575c75a003f089d2739839dec58b964ec3843");
    // An empty key takes a branch of its own in HmacSha256.
    EXPECT_EQ(Hex(HmacSha256("", "")), "b613679a0814d9ec772f95d778c35fc5ff1697c493715653c6c712144292c5ad");
    EXPECT_EQ(Hex(Pbkdf2Sha256("passwd", "salt", 1, 64)),
              "55ac046e56e3089fec1691c22544b605f94185216dde0465e68b9d57c20dacbc"
              "49ca9cccf179b645991664b39d77ef317c71b845b1e30bd509112041d3a19783");
}

TEST(Crypto, EncryptsWithAes256) {
    std::string key(32, 'k');
    std::string iv(16, 'i');
    for (std::string plain : {"", "short", "sixteen bytes ok", "昵称：小满，比一个块长得多"}) {
        std::string cipher = EncryptAes256(key, iv, plain);
        // Padding is added even to whole blocks: 5 bytes give 0 + 16, and 16 give 16 + 16.
        EXPECT_EQ(cipher.size(), plain.size() / 16 * 16 + 16);
        EXPECT_EQ(DecryptAes256(key, iv, cipher), plain);
    }
    EXPECT_EQ(DecryptAes256(key, iv, "no whole block"), std::nullopt);
    // Even an empty text encrypts to one block, so empty cipher text is never a valid result.
    EXPECT_EQ(DecryptAes256(key, iv, ""), std::nullopt);
    EXPECT_THROW(EncryptAes256("too short", iv, ""), std::invalid_argument);
}

TEST(Crypto, ReadsBackItsBase64AndRefusesTheRest) {
    std::string bytes;
    for (int i = 0; i < 256; ++i) {
        // Compared before the next byte is added, so the lengths run from 0 to 255 and meet each
        // amount of padding.
        EXPECT_EQ(FromBase64(Base64(bytes)), bytes);
        bytes += static_cast<char>(i);
    }
    EXPECT_EQ(Base64("Ma"), "TWE=");
    // In turn: a length that is no multiple of four, padding in the middle, too much padding, a
    // space in front, white space that fills up a group, the alphabet for web addresses, and
    // padding alone.
    for (std::string_view broken : {"TWE", "TW=E", "T===", " TWE=", "TWE=\n   ", "TW-_", "===="}) {
        EXPECT_EQ(FromBase64(broken), std::nullopt) << broken;
    }
}

TEST(Crypto, MakesIdentifiersThatDiffer) {
    std::set<std::string> seen;
    for (int i = 0; i < 200; ++i) {
        std::string uuid = NewUuid();
        ASSERT_EQ(uuid.size(), 36u);
        // Digit 12 of the identifier stands at 14 behind two dashes, and digit 16 at 19 behind
        // three.
        EXPECT_EQ(uuid[14], '4');
        EXPECT_NE(std::string("89ab").find(uuid[19]), std::string::npos);
        EXPECT_TRUE(seen.insert(uuid).second);
    }
    EXPECT_EQ(NewId().size(), 32u);
}

TEST(Crypto, ComparesWholeBytes) {
    EXPECT_TRUE(SameBytes("", ""));
    EXPECT_TRUE(SameBytes("same", "same"));
    EXPECT_FALSE(SameBytes("same", "sama"));
    EXPECT_FALSE(SameBytes("same", "same!"));
}

}  // namespace engine::crypto
