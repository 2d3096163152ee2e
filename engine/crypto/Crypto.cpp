/*
 * Puts OpenSSL behind functions that take and return bytes as strings. Most size their result
 * first and let the library write straight into it. A failure of the library goes through Demand
 * and becomes an exception, whereas cipher text or Base64 that cannot be read comes back as none.
 * Encryption and decryption share StartAes256 and RunCipher and differ in one flag and in what a
 * failed last block means. Identifiers are random bytes printed by Hex.
 */
#include "crypto/Crypto.h"

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/rand.h>

#include <memory>
#include <stdexcept>

namespace engine::crypto {
namespace {

const unsigned char* In(std::string_view bytes) {
    return reinterpret_cast<const unsigned char*>(bytes.data());
}
// The library learns nothing of the string's length, so the string must have its full size before
// its buffer is handed out.
unsigned char* Out(std::string& bytes) {
    return reinterpret_cast<unsigned char*>(bytes.data());
}

// The library fails only for wrong arguments or without memory, neither of which a caller can mend.
void Demand(bool done, const char* what) {
    if (!done) throw std::runtime_error(std::string("crypto: ") + what + " failed");
}

std::string Digest(const EVP_MD* kind, std::string_view bytes) {
    // The size comes from the kind itself: 32 bytes for SHA-256, 16 for MD5.
    std::string digest(static_cast<std::size_t>(EVP_MD_get_size(kind)), '\0');
    Demand(EVP_Digest(bytes.data(), bytes.size(), Out(digest), nullptr, kind, nullptr) == 1, "digest");
    return digest;
}

using Cipher = std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)>;

// The library gets bare pointers and reads 32 and 16 bytes whatever the views hold, hence the
// check of both sizes first.
Cipher StartAes256(std::string_view key, std::string_view iv, bool encrypt) {
    if (key.size() != 32 || iv.size() != 16)
        throw std::invalid_argument("crypto: AES-256 takes 32 bytes of key and 16 of iv");
    Cipher cipher(EVP_CIPHER_CTX_new(), &EVP_CIPHER_CTX_free);
    // The context is tested before its use, so a failed allocation throws instead of passing null
    // on.
    Demand(cipher && EVP_CipherInit_ex(cipher.get(), EVP_aes_256_cbc(), nullptr, In(key), In(iv), encrypt) == 1,
           "AES-256");
    return cipher;
}

// Takes the whole input in one go and uses up the context. None comes from the last step alone:
// when decrypting, for wrong padding or a length that is no multiple of 16.
std::optional<std::string> RunCipher(const Cipher& cipher, std::string_view bytes) {
    // Padding adds 1 to 16 bytes, so one block more than the input is enough: 5 bytes become 16,
    // and 16 become 32.
    std::string result(bytes.size() + 16, '\0');
    int written = 0;
    int rest = 0;
    Demand(EVP_CipherUpdate(cipher.get(), Out(result), &written, In(bytes), static_cast<int>(bytes.size())) == 1,
           "AES-256");
    if (EVP_CipherFinal_ex(cipher.get(), Out(result) + written, &rest) != 1) return std::nullopt;
    // For 5 bytes to encrypt, the update writes 0 and the last step 16, so the 21 bytes reserved
    // shrink to 16.
    result.resize(static_cast<std::size_t>(written + rest));
    return result;
}

}  // namespace

std::string Sha256(std::string_view bytes) {
    return Digest(EVP_sha256(), bytes);
}
std::string Md5(std::string_view bytes) {
    return Digest(EVP_md5(), bytes);
}

std::string HmacSha256(std::string_view key, std::string_view bytes) {
    std::string digest(32, '\0');
    const char* keyBytes = key.empty() ? "" : key.data();  // a null key would mean "the key of the last call"
    Demand(HMAC(EVP_sha256(), keyBytes, static_cast<int>(key.size()), In(bytes), bytes.size(), Out(digest), nullptr),
           "HMAC");
    return digest;
}

// Fills exactly `length` bytes. Beyond 32 the function appends further blocks, so a longer key
// begins with the shorter one.
std::string Pbkdf2Sha256(std::string_view password, std::string_view salt, int rounds, std::size_t length) {
    std::string key(length, '\0');
    Demand(
        PKCS5_PBKDF2_HMAC(password.data(), static_cast<int>(password.size()), In(salt), static_cast<int>(salt.size()),
                          rounds, EVP_sha256(), static_cast<int>(length), Out(key)) == 1,
        "PBKDF2");
    return key;
}

std::string EncryptAes256(std::string_view key, std::string_view iv, std::string_view plain) {
    std::optional<std::string> cipher = RunCipher(StartAes256(key, iv, true), plain);
    // Padding fits any length, so none can only be a failure of the library here and throws.
    Demand(cipher.has_value(), "AES-256");
    return *cipher;
}

// A key or iv of the wrong size throws even here; none is kept for the cipher text, an empty one
// included.
std::optional<std::string> DecryptAes256(std::string_view key, std::string_view iv, std::string_view cipher) {
    return RunCipher(StartAes256(key, iv, false), cipher);
}

std::string RandomBytes(std::size_t count) {
    std::string bytes(count, '\0');
    // Throwing keeps the zeros that the string starts with from being handed out as random bytes.
    Demand(RAND_bytes(Out(bytes), static_cast<int>(count)) == 1, "secure random source");
    return bytes;
}

std::string NewId() {
    std::string bytes = RandomBytes(16);
    // Replaces the upper half of the byte: 0xA7 becomes 0x47, which prints as "47".
    bytes[6] = static_cast<char>((bytes[6] & 0x0F) | 0x40);  // version 4
    // Sets the two highest bits to 10: 0xE5 becomes 0xA5, so the printed digit is 8, 9, a or b.
    bytes[8] = static_cast<char>((bytes[8] & 0x3F) | 0x80);  // the usual variant
    return Hex(bytes);
}

std::string NewUuid() {
    std::string id = NewId();
    // From left to right, as each place counts the dashes already put in; another order would
    // shift the groups.
    for (std::size_t place : {8, 13, 18, 23}) id.insert(place, 1, '-');
    return id;
}

bool SameBytes(std::string_view left, std::string_view right) {
    // CRYPTO_memcmp reads the same number of bytes from both, so the sizes must agree first.
    return left.size() == right.size() && CRYPTO_memcmp(left.data(), right.data(), left.size()) == 0;
}

std::string Hex(std::string_view bytes) {
    constexpr char Digits[] = "0123456789abcdef";
    std::string text;
    text.reserve(bytes.size() * 2);
    // Unsigned, because a negative char would index before the table. 0xE3 gives "e" and "3".
    for (unsigned char byte : bytes) {
        text += Digits[byte >> 4];
        text += Digits[byte & 15];
    }
    return text;
}

std::string Base64(std::string_view bytes) {
    // Each started group of 3 bytes takes 4 characters, and the library adds a closing zero: 2
    // bytes need 4 + 1, and the zero is cut off below.
    std::string text((bytes.size() + 2) / 3 * 4 + 1, '\0');
    int length = EVP_EncodeBlock(Out(text), In(bytes), static_cast<int>(bytes.size()));
    text.resize(static_cast<std::size_t>(length));
    return text;
}

std::optional<std::string> FromBase64(std::string_view text) {
    if (text.size() % 4 != 0) return std::nullopt;
    // At most two are taken for padding, so the "=" left over in "T===" fails the test of the
    // alphabet.
    std::size_t padding = text.ends_with("==") ? 2 : text.ends_with('=') ? 1 : 0;
    std::string_view digits = text.substr(0, text.size() - padding);
    // The library would skip white space and accept padding in the middle.
    if (digits.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/") != text.npos)
        return std::nullopt;
    std::string bytes(text.size() / 4 * 3, '\0');
    if (!text.empty() && EVP_DecodeBlock(Out(bytes), In(text), static_cast<int>(text.size())) < 0) return std::nullopt;
    // The library decodes padding as zero bytes: "TWE=" gives 3 bytes, of which the last is
    // dropped.
    bytes.resize(bytes.size() - padding);
    return bytes;
}

}  // namespace engine::crypto
