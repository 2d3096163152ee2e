/*
 * Lists the files of a folder and answers requests for them, looking at the folder anew at each
 * call. List hands out addresses below "/files/" and Fetch takes the path behind that, so the two
 * must agree on paths, on the expiry in the query and on the manifest, which is made from the
 * public fields and not read from disk. A film without a file of its own is cut out of a bundle by
 * BundledFilm. Part then narrows the answer to the range asked for.
 */
#include "localserver/Directory.h"

#include <charconv>
#include <fstream>
#include <map>
#include <optional>
#include <pugixml.hpp>
#include <sstream>

namespace localserver {

namespace {

constexpr std::string_view ManifestName = "update.json";

std::string TypeOf(const std::filesystem::path& path) {
    static const std::map<std::string, std::string> types = {
        {".json", "application/json"}, {".xml", "application/xml"}, {".png", "image/png"}, {".webp", "image/webp"},
        {".mp4", "video/mp4"},         {".webm", "video/webm"},     {".ogg", "audio/ogg"}, {".txt", "text/plain"},
    };
    // Extensions are compared exactly, so ".PNG" gets the general type like an unknown one.
    const auto found = types.find(path.extension().string());
    return found == types.end() ? "application/octet-stream" : found->second;
}

// Every character but the unreserved ones as its escapes; the slashes between folders stay.
std::string EscapedPath(std::string_view path) {
    static constexpr char digits[] = "0123456789ABCDEF";
    std::string text;
    // Unsigned, because a negative char is not allowed in isalnum and would index outside the
    // digits. The bytes C3 A9 become %C3%A9.
    for (const unsigned char c : path) {
        if (std::isalnum(c) || std::string_view("-._~/").find(static_cast<char>(c)) != std::string_view::npos) {
            text += static_cast<char>(c);
        } else {
            text += {'%', digits[c >> 4], digits[c & 15]};
        }
    }
    return text;
}

// The part of a whole answer that "bytes=100-199", "bytes=100-" or "bytes=-100" asks for. Other ranges get the whole.
Reply Part(Reply whole, std::string_view range) {
    if (!range.starts_with("bytes=")) return whole;
    range.remove_prefix(6);
    const auto dash = range.find('-');
    if (dash == range.npos || range.find(',') != range.npos) return whole;
    const std::size_t size = whole.body.size();
    std::size_t first = 0, last = 0;
    const bool hasFirst = std::from_chars(range.data(), range.data() + dash, first).ec == std::errc();
    const bool hasLast = std::from_chars(range.data() + dash + 1, range.data() + range.size(), last).ec == std::errc();
    if (!hasFirst && !hasLast) return whole;
    // Of 1000 bytes, "-100" gives 900 to 999 and "100-" gives 100 to 999. A suffix longer than the
    // body starts at 0.
    if (!hasFirst) first = size - std::min(size, last);
    if (!hasFirst || !hasLast) last = size - 1;
    // For an empty body size - 1 wraps round to the largest number, but first >= size then answers
    // 416 before last is used.
    last = std::min(last, size - 1);
    if (first >= size || first > last)
        return {416, whole.type, "", {{"Content-Range", "bytes */" + std::to_string(size)}}};
    whole.headers["Content-Range"] =
        "bytes " + std::to_string(first) + "-" + std::to_string(last) + "/" + std::to_string(size);
    // Both ends belong to the range, so 100 to 199 are 100 bytes.
    whole.body = whole.body.substr(first, last - first + 1);
    whole.status = 206;
    return whole;
}

// A film of the catalog in `folder`, cut out of its bundle: "videos/NAME.mp4".
std::optional<std::string> BundledFilm(const std::filesystem::path& folder, const std::string& path) {
    // With the error code, a missing folder gives no entries instead of an exception.
    std::error_code noFolder;
    for (const auto& entry : std::filesystem::directory_iterator(folder, noFolder)) {
        pugi::xml_document catalog;
        if (entry.path().extension() != ".xml" || !catalog.load_file(entry.path().c_str())) continue;
        for (const pugi::xml_node bundle : catalog.document_element().children("bundle")) {
            const pugi::xml_node film = bundle.find_child_by_attribute("video", "file", path.c_str());
            std::streamsize begin = 0, length = 0;
            // The attribute holds offset and length, as in "4096 1000". If the bundle lacks this
            // film, pugixml gives an empty text for the null node, and reading the numbers fails.
            // The length becomes a size below, so it must not be negative.
            if (!(std::istringstream(film.attribute("from").value()) >> begin >> length) || length < 0) continue;
            std::string bytes(static_cast<std::size_t>(length), '\0');
            std::ifstream file(folder / bundle.attribute("file").value(), std::ios::binary);
            // If the bundle's file is missing or ends too early, the read fails and the search
            // goes on.
            if (file.seekg(begin).read(bytes.data(), length)) return bytes;
        }
    }
    return std::nullopt;
}

}  // namespace

std::string Directory::FilmAddress(const std::string& name) {
    return "/files/videos/" + EscapedPath(name) + ".mp4";
}

std::string Directory::Manifest() const {
    // The flags follow from the messages, so an updateUrl without a message announces no update.
    return json::serialize(
        json::object{{"maintenance", {{"status", !maintenance.empty()}, {"message", maintenance}}},
                     {"update", {{"status", !updateMessage.empty()}, {"message", updateMessage}, {"url", updateUrl}}}});
}

json::object Directory::List(const Fields& fields, const std::string& server, Time now) const {
    json::array items;
    const auto add = [&](const std::string& path, std::size_t size) {
        const std::string name = std::filesystem::path(path).filename().string();
        if (hidden.count(name) || path.starts_with("series/")) return;  // a series of levels has its own manifest
        std::string url = server + "/files/" + EscapedPath(path);
        // At 1000 with a lifetime of 3600 the address carries 4600, and Fetch refuses it from that
        // second on.
        if (lifetime > 0) url += "?expires=" + std::to_string(now + lifetime);
        items.push_back({{"path", path},
                         {"objectKey", path},
                         {"url", url},
                         {"fileName", name},
                         {"fileSize", size},
                         {"contentType", TypeOf(path)},
                         {"sortOrder", items.size() + 1}});
    };
    // The iterator below would throw for a folder that isn't there. Its paths are given forward
    // slashes on every platform, which the test for "series/" relies on.
    if (!folder.empty() && std::filesystem::exists(folder)) {
        for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
            if (entry.is_regular_file() && entry.path().filename() != ManifestName)
                add(entry.path().lexically_relative(folder).generic_string(), entry.file_size());
    }
    // Files of this name were passed over above, so the entry stands for the text that Fetch makes
    // itself.
    add(std::string(ManifestName), Manifest().size());

    const std::string channel = fields.Text("channel"), platform = fields.Text("platform"),
                      version = fields.Text("version");
    return {{"channel", channel},
            {"platform", platform},
            {"version", version},
            {"folderPath", channel + "/" + platform + "/" + version},
            {"folderFound", true},
            {"folderActive", true},
            {"count", items.size()},
            {"items", std::move(items)},
            {"urlForm", lifetime > 0 ? "signed" : "public"},
            {"expiresInSeconds", lifetime}};
}

Reply Directory::Fetch(std::string_view path, const Fields& query, std::string_view range, Time now) const {
    if (query.Has("expires") && query.Integer("expires") <= now) return {403, "text/plain", "expired"};
    if (path == ManifestName) return {200, "application/json", Manifest()};

    // Works on the text alone: "a/../b.png" becomes "b.png", while "a/../../b.png" keeps a leading
    // ".." and counts as outside.
    const std::filesystem::path asked = std::filesystem::path(path).lexically_normal();
    // An absolute path would replace the folder when joined to it. The test for an empty path must
    // come before its first part is read.
    const bool inside = asked.is_relative() && !asked.empty() && *asked.begin() != "..";
    std::error_code noName;  // one that is too long, for one
    std::ifstream file;
    if (!folder.empty() && inside && std::filesystem::is_regular_file(folder / asked, noName))
        file.open(folder / asked, std::ios::binary);
    if (!file.is_open()) {
        // Tried after the folder, so a real file wins over a bundled one. The path goes in as it
        // was asked, since it must equal the catalog's text exactly.
        const auto film = asked.extension() == ".mp4" ? BundledFilm(folder, std::string(path)) : std::nullopt;
        if (!film) return {404, "text/plain", "not found"};
        return Part({200, TypeOf(asked), *film, {{"Accept-Ranges", "bytes"}}}, range);
    }
    std::ostringstream content;
    // Reads the whole file even for a small range, because Part cuts from the full body and needs
    // its size.
    content << file.rdbuf();
    return Part({200, TypeOf(asked), content.str(), {{"Accept-Ranges", "bytes"}}}, range);
}

}  // namespace localserver
