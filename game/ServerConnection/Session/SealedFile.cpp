/*
 * Encrypts a text into a JSON envelope and reads it back, with keys derived from the purpose, the
 * device and a random salt. Write takes the keys that a worker made ahead and at once orders the
 * next ones. Read derives the keys again from the salt in the file and checks the seal before it
 * decrypts. Both remember the file's content with its plain text, so reading an unchanged file
 * needs no derivation.
 */
#include "ServerConnection/Session/SealedFile.h"

#include "core/formats/Json.h"
#include "crypto/Crypto.h"
#include "storage/Files.h"

namespace ReZazerove {
namespace {

constexpr int32_t EnvelopeVersion = 1;
constexpr std::string_view ByteOrderMark = "\xEF\xBB\xBF";

// All texts are Base64. The seal covers the others exactly as they are stored.
struct SealedText {
    int32_t version = EnvelopeVersion;
    std::string salt, iv, cipherText, hmac;
    // Base64 has no dot, so the parts cannot run into each other: version 1 gives
    // "1.salt.iv.cipherText". Changing this form makes existing files unreadable.
    std::string Authenticated() const { return std::to_string(version) + "." + salt + "." + iv + "." + cipherText; }
    DESCRIBE(SealedText, Record, version, salt, iv, cipherText, hmac)
};

}  // namespace

SealedFile::SealedFile(Files& files, std::string name, std::string purpose, DeviceIdentity device)
    : files(files), name(std::move(name)), keyMaterial(std::move(purpose)) {
    // With purpose p the material becomes "p|application|company|product|device". A change to any
    // part, or to their order, gives other keys.
    const std::string& application = device.applicationId.empty() ? device.productName : device.applicationId;
    for (const std::string& part : {application, device.companyName, device.productName, device.deviceId})
        keyMaterial += "|" + part;
}

// The 64 bytes are split in half: 32 to encrypt, 32 for the seal.
SealedFile::Keys SealedFile::Keys::Derive(const std::string& keyMaterial, std::string salt) {
    std::string bytes = crypto::Pbkdf2Sha256(keyMaterial, salt, 20000, 64);
    return {std::move(salt), bytes.substr(0, 32), bytes.substr(32)};
}

void SealedFile::PrepareKeys() {
    // Keys that are being made or lie ready are kept until Write takes them.
    if (nextKeys.valid()) return;
    // The worker gets its own copy of the material and does not touch this object.
    nextKeys = std::async(std::launch::async,
                          [material = keyMaterial] { return Keys::Derive(material, crypto::RandomBytes(16)); });
}

std::optional<std::string> SealedFile::Read(bool* isBroken) {
    PrepareKeys();
    if (!files.Exists(name)) return std::nullopt;
    std::optional<std::string> content = files.Read(name);
    // Comparing the whole content notices a file that was changed from outside. An empty
    // lastContent means that nothing is remembered.
    if (content && !lastContent.empty() && *content == lastContent) return lastText;
    std::string_view text = content ? std::string_view(*content) : std::string_view();
    if (text.starts_with(ByteOrderMark)) text.remove_prefix(ByteOrderMark.size());

    SealedText file;
    std::string problem;
    bool isReadable = ReadJsonText(text, file, problem);
    std::optional<std::string> salt = crypto::FromBase64(file.salt), iv = crypto::FromBase64(file.iv);
    std::optional<std::string> cipherText = crypto::FromBase64(file.cipherText), seal = crypto::FromBase64(file.hmac);
    isReadable = isReadable && salt && iv && cipherText && seal;
    // Broken means no envelope or bad Base64. Another version, a wrong iv size or a seal that does
    // not match gives nothing without setting this.
    if (isBroken) *isBroken = !isReadable;
    if (!isReadable || file.version != EnvelopeVersion || iv->size() != 16) return std::nullopt;

    Keys keys = Keys::Derive(keyMaterial, *salt);
    if (!crypto::SameBytes(crypto::HmacSha256(keys.seal, file.Authenticated()), *seal)) return std::nullopt;
    std::optional<std::string> plain = crypto::DecryptAes256(keys.encryption, *iv, *cipherText);
    if (plain) {
        lastContent = *content;
        lastText = *plain;
    }
    return plain;
}

bool SealedFile::Write(std::string_view text) {
    PrepareKeys();
    // Waits if the worker is not done. get also empties the future, which is why the next
    // PrepareKeys starts new keys and no salt is used for two writes.
    Keys keys = nextKeys.get();
    PrepareKeys();
    std::string iv = crypto::RandomBytes(16);
    SealedText file{.salt = crypto::Base64(keys.salt),
                    .iv = crypto::Base64(iv),
                    .cipherText = crypto::Base64(crypto::EncryptAes256(keys.encryption, iv, text))};
    file.hmac = crypto::Base64(crypto::HmacSha256(keys.seal, file.Authenticated()));
    std::string content = std::string(ByteOrderMark) + WriteJson(file).Print();
    if (!files.Write(name, content)) return false;
    // Remembered after the file was written; a failed write leaves the earlier pair, which Read
    // compares with the file anyway.
    lastContent = std::move(content);
    lastText = text;
    return true;
}

bool SealedFile::Delete() {
    // The plain text must not stay in memory after its file is deleted.
    lastContent.clear();
    lastText.clear();
    return files.Delete(name);
}
bool SealedFile::Exists() const {
    return files.Exists(name);
}

}  // namespace ReZazerove
