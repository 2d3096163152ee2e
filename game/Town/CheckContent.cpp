#include "Town/CheckContent.h"

#include <algorithm>
#include <cstdio>

#include "GameBootstrap/StoryAssetProvider.h"
#include "assets/Assets.h"
#include "core/Log.h"
#include "core/reflection/Template.h"
#include "motion/FigureData.h"

namespace Town {

using namespace engine;

namespace {

using Mistakes = std::vector<std::string>;

// A figure is whole only with the one that it is like.
void CheckFigures(Mistakes& mistakes) {
    constexpr std::string_view Folder = "figures/";
    const auto read = [&](const std::string& name) {
        return Application::Current().Service<Templates>().read("data/figures/" + name + ".xml").value_or("");
    };
    for (const std::string& name : Application::Current().Service<Assets>().Package()->Names("data")) try {
            if (name.starts_with(Folder)) FigureData::Load(name.substr(Folder.size()), read);
        } catch (const ContentError& error) {
            const std::string what = error.what();  // "people/xiaoman:1: …"
            const size_t end = std::min(what.find(':'), what.size());
            mistakes.push_back("data/figures/" + what.substr(0, end) + ".xml" + what.substr(end));
        }
}

// Stories are looked for in the folders that the game lists.
void CheckStories(Mistakes& mistakes) {
    const std::vector<std::string> known = ReZazerove::StoryAssetProvider::AllFolders();
    for (const std::string& name : Application::Current().Service<Assets>().Package()->Names("text"))
        if (name.starts_with("stories/") && std::ranges::count(known, name.substr(0, name.rfind('/') + 1)) == 0)
            mistakes.push_back(name + ".story:1: StoryAssetProvider.cpp does not look into this folder");
}

// What the game itself has complained about: the files of the look when it opened, and classes about their data.
Mistakes Complaints(const LogCapture& log) {
    constexpr std::string_view Before = "is broken: ";  // then follows "styles.xml:8: …"
    Mistakes mistakes;
    for (const LogCapture::Line& line : log.Lines()) {
        if (line.severity != Severity::Error) continue;
        const size_t at = line.text.find(Before);
        mistakes.push_back(at == line.text.npos ? "data:1: " + line.text : line.text.substr(at + Before.size()));
    }
    return mistakes;
}

}  // namespace

bool CheckContent(ProgramOptions options) {
    options.offscreen = true;
    const LogCapture log;
    Program program(options);
    Mistakes mistakes = Complaints(log);
    if (mistakes.empty()) {  // else no screen can be built
        mistakes = program.application.Service<Assets>().Check();
        if (mistakes.empty()) CheckFigures(mistakes);
        CheckStories(mistakes);
        if (mistakes.empty()) mistakes = Complaints(log);
    }
    for (std::string& mistake : mistakes) {
        mistake.insert(std::min(mistake.find(": "), mistake.size()), ": error");  // as editors and ./play look for it
        std::fprintf(stderr, "content/%s\n", mistake.c_str());
    }
    return mistakes.empty();
}

}  // namespace Town
