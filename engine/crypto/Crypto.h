#pragma once
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

// Digests, encryption and randomness. Bytes travel as strings, digests as their raw bytes: `Hex(Sha256(text))`
// is the usual printed form.
namespace engine::crypto {

std::string Sha256(std::string_view bytes);  // 32 bytes
std::string Md5(std::string_view bytes);     // 16 bytes; for file names and checks of content only
std::string HmacSha256(std::string_view key, std::string_view bytes);  // 32 bytes

// Slow on purpose (some ten milliseconds for 20000 rounds on a phone).
std::string Pbkdf2Sha256(std::string_view password, std::string_view salt, int rounds, std::size_t length);

// CBC with PKCS#7 padding; `key` has 32 bytes, `iv` 16. Authenticate the cipher text before decrypting it:
// none only tells that the padding is wrong.
std::string EncryptAes256(std::string_view key, std::string_view iv, std::string_view plain);
std::optional<std::string> DecryptAes256(std::string_view key, std::string_view iv, std::string_view cipher);

// From the system's secure source.
std::string RandomBytes(std::size_t count);
std::string NewId();    // random identifier, 32 lowercase hexadecimal digits
std::string NewUuid();  // the same as 8-4-4-4-12, 36 characters

// The time it takes does not tell where the two differ.
bool SameBytes(std::string_view left, std::string_view right);

std::string Hex(std::string_view bytes);  // lowercase
std::string Base64(std::string_view bytes);
// Standard alphabet, padded; none for anything else.
std::optional<std::string> FromBase64(std::string_view text);

}  // namespace engine::crypto
