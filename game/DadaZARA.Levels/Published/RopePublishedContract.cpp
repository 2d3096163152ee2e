/*
 * Builds the names of the published files and decides which paths and bytes are acceptable. The
 * names are a prefix, a padded revision or a hash, and .json; both checks stop at their first
 * failed Demand, which Passes turns into false and a reason.
 */
#include "DadaZARA.Levels/Published/RopePublishedContract.h"

#include <algorithm>

#include "DadaZARA.Levels/Layout/Refusals.h"
#include "core/formats/Unicode.h"

namespace DadaZARA::RopePublishedContract {

using engine::Format;

std::string ManifestFileName(int revision) {
    if (revision < 1) throw std::out_of_range("revision");
    return Format("{0}{1:D6}.json", ManifestPrefix, revision);
}

std::string LayoutFileName(std::string_view fileSha256) {
    return Format("{0}{1}.json", LayoutPrefix, fileSha256);
}

std::string SolutionFileName(std::string_view fileSha256) {
    return Format("{0}{1}.json", SolutionPrefix, fileSha256);
}

bool IsSafeRelativePath(std::string_view path, std::string& error) {
    const auto lacks = [](std::string_view text, std::string_view any) { return text.find_first_of(any) == text.npos; };
    return Passes(error, [&] {
        Demand(!path.empty(), "路径为空");
        // Counts UTF-16 units, not bytes: 绳 takes three bytes in UTF-8 but counts as one.
        Demand(engine::Utf16Length(path) <= 260, "路径过长");
        Demand(lacks(path.substr(0, 1), "/\\"), "不允许绝对路径");
        Demand(lacks(path, "\\"), "不允许反斜杠路径");
        Demand(lacks(path, "%"), "不允许百分号编码穿越");
        Demand(lacks(path, "?#"), "不允许查询或片段");
        Demand(lacks(path, ":"), "不允许盘符或 URL scheme");
        // The bound includes the end of the path so that a trailing slash leaves one more segment:
        // "a/" gives "a" and then an empty one, which is refused.
        for (size_t from = 0, to; from <= path.size(); from = to + 1) {
            to = std::min(path.find('/', from), path.size());
            const std::string_view segment = path.substr(from, to - from);
            Demand(!segment.empty(), "路径含空段");
            Demand(segment != "." && segment != "..", "路径不允许 . 或 ..");
            Demand(lacks(segment, "\"<>|") &&
                       std::ranges::none_of(segment, [](unsigned char byte) { return byte < 0x20; }),
                   "路径含非法字符");
        }
    });
}

bool TryReadUtf8Strict(std::string_view bytes, int maxBytes, std::string& error) {
    return Passes(error, [&] {
        Demand(!bytes.empty(), "文件为空");
        // Exactly maxBytes is still allowed. The signed size avoids comparing signed with
        // unsigned.
        Demand(std::ssize(bytes) <= maxBytes, "文件超过大小上限 {0} bytes", maxBytes);
        Demand(!bytes.starts_with("\xEF\xBB\xBF"), "文件含 UTF-8 BOM，正式发布必须无 BOM");
        Demand(engine::IsValidUtf8(bytes), "文件不是严格 UTF-8：{0}", "含非法字节序列");
    });
}

}  // namespace DadaZARA::RopePublishedContract
