#pragma once
#include <memory>

#include "DadaZARA.Levels/Published/RopePublishedContent.h"

namespace DadaZARA {

enum class RopeContentSource { Packaged, Cache, Remote };

enum class RopeContentErrorKind {
    None,
    NotConfigured,
    NotFound,       // a number below 1, or a file without a byte
    NotDownloaded,  // no manifest, package, cache or server has it
    Network,
    HttpStatus,
    TooLarge,
    Utf8,
    Hash,
    Parse,
    Validation,
    Cache,  // it came, but could not be kept
    Cancelled,
    UnknownBoard,  // the game is too old for it
};

struct RopeContentLoadResult {
    bool Success = false;
    int Number = 0, Generation = 0;
    RopeContentErrorKind ErrorKind = RopeContentErrorKind::None;
    std::string Error;

    RopePublishedEntry Entry;
    RopeLayoutV2 Layout;
    RopePublishedSolutionIdentity Solution;
    RopeContentSource Source = RopeContentSource::Packaged;
    std::string CacheKey, ManifestRevision, ContentHash;
    std::string Identity;  // "level-007@R1:" and the content hash

    static RopeContentLoadResult Failure(RopeContentErrorKind kind, std::string error) {
        return {.ErrorKind = kind, .Error = std::move(error)};
    }
};

// One request to show a loaded level. The level counts as shown when that very request has put up that very content.
struct RopePublishedApplyToken {
    int Number = 0;
    RopePublishedIdentity Identity;
    int SessionRequestSerial = 0;
    std::string LayoutFileSha256, SolutionFileSha256;
    RopeContentLoadResult Result;

    static RopePublishedApplyToken FromEntry(const RopePublishedEntry& entry, int requestSerial,
                                             RopeContentLoadResult result) {
        return {entry.Number,
                RopePublishedIdentity::FromEntry(entry),
                requestSerial,
                entry.LayoutFileSha256,
                entry.SolutionFileSha256,
                std::move(result)};
    }
    bool MatchesPromoted(int promotedSerial, const RopePublishedIdentity& promoted) const {
        return promotedSerial == SessionRequestSerial && Identity.SameAs(promoted);
    }
};

}  // namespace DadaZARA
