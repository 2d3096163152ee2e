#pragma once
#include <string>
#include <string_view>

// How the files of a published series are called, how large they may be, and which paths and bytes nobody accepts.
namespace DadaZARA::RopePublishedContract {

inline constexpr int ManifestSchema = 1;
inline constexpr std::string_view DefaultSeriesId = "rope-series-1";
inline constexpr int MaxPointerBytes = 64 << 10, MaxManifestBytes = 2 << 20;
inline constexpr int MaxLayoutBytes = 4 << 20, MaxSolutionBytes = 2 << 20;
inline constexpr std::string_view LatestPointerName = "latest.json", ManifestPrefix = "manifest-r";
inline constexpr std::string_view LayoutPrefix = "layout-", SolutionPrefix = "solution-";

std::string ManifestFileName(int revision);  // throws std::out_of_range below 1
std::string LayoutFileName(std::string_view fileSha256);
std::string SolutionFileName(std::string_view fileSha256);

bool IsSafeRelativePath(std::string_view path, std::string& error);
// Not empty, not too long, and UTF-8 without a byte-order mark.
bool TryReadUtf8Strict(std::string_view bytes, int maxBytes, std::string& error);

}  // namespace DadaZARA::RopePublishedContract
