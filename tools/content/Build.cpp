#include "contentbuild/Build.h"

#include <fmt/format.h>

#include <algorithm>
#include <sstream>

#include "contentbuild/Dictionary.h"
#include "contentbuild/Fonts.h"
#include "contentbuild/Links.h"
#include "contentbuild/Media.h"
#include "contentbuild/Package.h"
#include "contentbuild/Ropes.h"
#include "contentbuild/Stories.h"
#include "contentbuild/Texts.h"
#include "contentbuild/Textures.h"
#include "contentbuild/sound/Charts.h"
#include "tables/Tables.h"

namespace content {

namespace {

// Whoever has made several mistakes hears of all of them at once.
class Mistakes {
public:
    // Does the step, and returns whether it found nothing wrong.
    template <class Step>
    bool None(Step step) {
        try {
            step();
            return true;
        } catch (const Mistake& mistake) {
            Add(mistake.what());
        } catch (const localserver::TableMistakes& mistakes) {
            Add(mistakes.what());
        }
        return false;
    }
    std::string Told() const { return fmt::format("{}", fmt::join(all, "\n")); }

private:
    // Several steps may trip over the same line.
    void Add(const std::string& lines) {
        std::istringstream in(lines);
        for (std::string line; std::getline(in, line);)
            if (std::ranges::count(all, line) == 0) all.push_back(line);
    }
    std::vector<std::string> all;
};

void CheckTables(const std::filesystem::path& content) {
    if (std::filesystem::exists(content / "tables.xml")) localserver::Tables(content / "tables");
}

std::vector<Job> AllJobs(Studio& studio, const std::filesystem::path& content) {
    const Stories stories = CompileStories(content);
    std::vector<Job> jobs = FilmJobs(content);  // they take longest, so they start first
    for (auto& more : {TextureJobs(studio, content / "art"), SoundJobs(content), ChartJobs(content), TextJobs(content),
                       stories.jobs, DictionaryJobs(content, stories.english), FontJobs(content), RopeJobs(content)}) {
        jobs.insert(jobs.end(), more.begin(), more.end());
    }
    return jobs;
}

}  // namespace

std::string Build(const std::filesystem::path& content, const std::filesystem::path& package,
                  const std::filesystem::path& store) {
    std::filesystem::path workshop = package;
    workshop += "-workshop";
    Mistakes mistakes;
    pugi::xml_document index;
    mistakes.None([&] { CheckTables(content); });
    mistakes.None([&] { CheckDictionary(content); });
    const bool isMade = mistakes.None([&] {
        Studio studio(content / "art", content / "tokens.xml");
        index = RunJobs(AllJobs(studio, content), workshop, store);
    });
    if (isMade) {
        mistakes.None([&] { CheckPictures(content, index); });
        mistakes.None([&] { CheckLinks(content, index); });
        mistakes.None([&] { CheckRemote(content / "remote.xml", index); });
    }
    if (!isMade || !mistakes.None([&] { WritePackage(index, content / "remote.xml", workshop, package); }))
        throw Mistake(mistakes.Told());
    return mistakes.Told();
}

}  // namespace content
