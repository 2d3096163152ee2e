/*
 * Makes the package in stages: tables and dictionary are checked, each kind of source gives its
 * jobs, the jobs run into a workshop folder, the index they yield is checked, and the package is
 * written from both. The stages run inside a collection of mistakes, so that one that fails still
 * lets later ones tell theirs. A job that could not be listed or run keeps the package from being
 * written.
 */
#include "contentbuild/Build.h"

#include <fmt/format.h>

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

// Nobody gets on whom the main line sends to a place that opens only later.
void CheckMainLine(const std::filesystem::path& content, const localserver::Tables& tables) {
    Mistakes mistakes;
    for (const localserver::Row& task : tables.Rows("TaskTemplates")) {
        // The place comes from the task itself or from the friend who gives it. A task of order 2
        // in a scene that opens at task 2 is told, since 2 < 2 fails; order 3 passes.
        const localserver::Row& person = tables.Find("Friends", "FriendCode", task.Text("TriggerFriendCode"));
        for (const std::string& place : {task.Text("TriggerSceneCode"), person.Text("SceneCode")}) {
            const localserver::Row& scene = tables.Find("StageScenes", "SceneCode", place);
            if (task.Text("TaskCategory") != "main" || scene.Integer("OpensAtTask") < task.Integer("SortOrder"))
                continue;
            // Opened only for a task that fails, to find the node whose line the complaint names.
            const Document file(content / "tables/TaskTemplates.xml");
            const std::string row = fmt::format("//info[@TaskCode='{}']", task.Text("TaskCode"));
            mistakes.Add(file.Complaint(file.Root().select_node(row.c_str()).node(),
                                        fmt::format("this task needs {}, which opens only after task {}",
                                                    scene.Text("SceneName"), scene.Integer("OpensAtTask"))));
        }
    }
    mistakes.Throw();
}

void CheckTables(const std::filesystem::path& content) {
    if (std::filesystem::exists(content / "tables.xml")) try {
            CheckMainLine(content, localserver::Tables(content / "tables"));
        } catch (const localserver::TableMistakes& mistakes) {
            // As a Mistake it joins the others that Build gathers.
            throw Mistake(mistakes.what());
        }
}

// Everything that is to be made, but for what has mistakes in its sources.
std::vector<Job> AllJobs(Studio& studio, const std::filesystem::path& content, Mistakes& mistakes) {
    std::vector<Job> jobs;
    const auto add = [&](const std::vector<Job>& more) { jobs.insert(jobs.end(), more.begin(), more.end()); };
    mistakes.None([&] { add(FilmJobs(content)); });  // they take longest, so they start first
    mistakes.None([&] { add(TextureJobs(studio, content / "art")); });
    mistakes.None([&] { add(SoundJobs(content)); });
    mistakes.None([&] { add(ChartJobs(content)); });
    mistakes.None([&] { add(TextJobs(content)); });
    mistakes.None([&] {
        // The dictionary takes the English of the stories, so both share one step: where compiling
        // them fails, it gets no jobs either.
        const Stories stories = CompileStories(content);
        add(stories.jobs);
        add(DictionaryJobs(content, stories.english));
    });
    mistakes.None([&] { add(FontJobs(content)); });
    mistakes.None([&] { add(RopeJobs(content)); });
    return jobs;
}

}  // namespace

std::string Build(const std::filesystem::path& content, const std::filesystem::path& package,
                  const std::filesystem::path& store) {
    // This lengthens the last name instead of going a folder deeper: out/package gives
    // out/package-workshop.
    std::filesystem::path workshop = package;
    workshop += "-workshop";
    // What AllJobs finds goes to `unmade` first, so that the jobs without mistakes are still run;
    // afterwards it joins the rest and clears isMade.
    Mistakes mistakes, unmade;
    mistakes.None([&] { CheckTables(content); });
    mistakes.None([&] { CheckDictionary(content); });
    pugi::xml_document index;
    bool isMade = mistakes.None([&] {
        Studio studio(content / "art", content / "tokens.xml");
        const std::vector<Job> jobs = AllJobs(studio, content, unmade);
        index = RunJobs(jobs, workshop, store);
    });
    isMade &= mistakes.None([&] { unmade.Throw(); });
    if (isMade) {
        // These checks leave isMade alone: their mistakes are returned beside a package that is
        // written all the same.
        mistakes.None([&] { CheckPictures(content, index); });
        mistakes.None([&] { CheckLinks(content, index); });
        mistakes.None([&] { CheckRemote(content / "remote.xml", index); });
    }
    if (!isMade || !mistakes.None([&] { WritePackage(index, content / "remote.xml", workshop, package); }))
        throw Mistake(mistakes.Told());
    return mistakes.Told();
}

}  // namespace content
