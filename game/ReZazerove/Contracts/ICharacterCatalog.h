#pragma once
#include <string>
#include <vector>

namespace ReZazerove {

// Somebody who can speak in a story.
class ICharacterRef {
public:
    virtual ~ICharacterRef() = default;
    virtual const std::string& SpeakerId() const = 0;
    virtual const std::string& DisplayName() const = 0;  // Chinese, and the key of its translation
};

class ICharacterCatalog {
public:
    virtual ~ICharacterCatalog() = default;
    // Everybody who has an id. They live as long as the catalog.
    virtual std::vector<const ICharacterRef*> EnumerateAll() const = 0;
};

}  // namespace ReZazerove
