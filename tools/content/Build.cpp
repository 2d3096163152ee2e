#include "contentbuild/Build.h"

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

namespace content {

void Build(const std::filesystem::path& content, const std::filesystem::path& package,
           const std::filesystem::path& store) {
    Studio studio(content / "art", content / "tokens.xml");
    const Stories stories = CompileStories(content);
    std::vector<Job> jobs = FilmJobs(content);  // they take longest, so they start first
    for (auto& more : {TextureJobs(studio, content / "art"), SoundJobs(content), ChartJobs(content), TextJobs(content),
                       stories.jobs, DictionaryJobs(content, stories.english), FontJobs(content), RopeJobs(content)}) {
        jobs.insert(jobs.end(), more.begin(), more.end());
    }

    std::filesystem::path workshop = package;
    workshop += "-workshop";
    const pugi::xml_document index = RunJobs(jobs, workshop, store);
    CheckPictures(content, index);
    CheckDictionary(content);
    CheckLinks(content, index);
    WritePackage(index, content / "remote.xml", workshop, package);
}

}  // namespace content
