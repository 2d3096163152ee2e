/*
 * Keeps the results of a tour as plain files and builds one HTML page from them. Complain appends
 * to a text file in a road's folder; WriteIndex later goes through the folders, reads the
 * complaints back and links log and pictures. Nothing is held in memory between calls, so the page
 * shows what lay there when it was written.
 */
#include "tour/Album.h"

#include <fmt/format.h>

#include <algorithm>
#include <fstream>

namespace Tour::Album {

namespace fs = std::filesystem;

namespace {

constexpr const char* ComplaintsFile = "complaints.txt";
constexpr const char* Head = R"(<!doctype html><meta charset="utf-8"><title>The tour</title>
<style>
body { font: 15px sans-serif; margin: 24px; background: #FFF6E6; color: #2F2E4D }
a { color: inherit } li { color: #C0392B }
figure { display: inline-block; margin: 0 12px 12px 0; text-align: center }
img { height: 480px; border-radius: 12px; box-shadow: 0 2px 8px #2F2E4D40 }
</style>
<h1>The tour</h1>
)";

std::vector<fs::path> Sorted(const fs::path& folder) {
    // A directory is listed in no fixed order, so it is sorted to keep the page alike from run to
    // run. A missing folder throws.
    std::vector<fs::path> entries(fs::directory_iterator(folder), fs::directory_iterator{});
    std::sort(entries.begin(), entries.end());
    return entries;
}

std::string Escaped(const std::string& text) {
    std::string html;
    // Quotes stay as they are, since the result is put only between tags and not into an
    // attribute.
    for (const char letter : text) html += letter == '<' ? "&lt;" : letter == '&' ? "&amp;" : std::string(1, letter);
    return html;
}

}  // namespace

void Complain(const fs::path& road, std::string complaint) {
    // Complaints takes each line for one complaint, so a line break inside would split it.
    std::replace(complaint.begin(), complaint.end(), '\n', ' ');
    std::ofstream(road / ComplaintsFile, std::ios::app) << complaint << '\n';
}

std::vector<std::string> Complaints(const fs::path& road) {
    std::vector<std::string> complaints;
    // Without a file the stream does not open, and the list stays empty.
    std::ifstream file(road / ComplaintsFile);
    for (std::string line; std::getline(file, line);) complaints.push_back(line);
    return complaints;
}

std::vector<fs::path> Pictures(const fs::path& road) {
    std::vector<fs::path> files = Sorted(road);
    std::erase_if(files, [](const fs::path& file) { return file.extension() != ".png"; });
    // "100-" comes after "99-", and what has no number last.
    const auto number = [](const fs::path& file) { return static_cast<unsigned>(std::atoi(file.stem().c_str()) - 1); };
    // A stem without a number gives 0, and 0 - 1 as unsigned is the largest value. Being stable,
    // the sort leaves "7-a" before "7-b", as Sorted had them.
    std::ranges::stable_sort(files, {}, number);
    return files;
}

fs::path WriteIndex(const fs::path& folder) {
    fs::create_directories(folder);
    const fs::path index = folder / "index.html";
    std::ofstream page(index);
    page << Head;
    for (const fs::path& road : Sorted(folder)) {
        // Passes over plain files, the index among them, which already lies in this folder.
        if (!fs::is_directory(road)) continue;
        const std::string name = road.filename();
        page << fmt::format("<h2 id=\"{0}\">{0} <small><a href=\"{0}/{1}\">log</a></small></h2>\n<ul>", name, LogFile);
        for (const std::string& complaint : Complaints(road)) page << "<li>" << Escaped(complaint) << "</li>";
        page << "</ul>\n";
        for (const fs::path& picture : Pictures(road))
            page << fmt::format(
                "<figure><a href=\"{0}/{1}.png\"><img loading=\"lazy\" src=\"{0}/{1}.png\"></a>"
                "<figcaption>{1}</figcaption></figure>\n",
                name, picture.stem().string());
    }
    return index;
}

}  // namespace Tour::Album
