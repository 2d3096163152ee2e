#pragma once

#include <filesystem>
#include <functional>
#include <pugixml.hpp>
#include <string>
#include <vector>

namespace content {

// One thing that the build makes: an atlas, a sound, a copied table. `make` writes its files below the workshop's
// folder and describes them as elements of the index. It runs only when `source`, the text of everything that the
// result depends on, differs from the last time. Jobs run side by side.
struct Job {
    std::string name;
    std::string source;
    std::function<void(const std::filesystem::path& workshop, pugi::xml_node index)> make;
    bool costly = false;  // worth keeping in the store
};

// Runs what is out of date and returns the whole index, in the order of the jobs. The workshop keeps what was made, and
// what from, between the runs. The store, if there is one, keeps costly results by their hash for all checkouts.
pugi::xml_document RunJobs(const std::vector<Job>& jobs, const std::filesystem::path& workshop,
                           const std::filesystem::path& store);

// Fails for every line of remote.xml and of the lists in remote/ that fits nothing.
void CheckRemote(const std::filesystem::path& remoteList, const pugi::xml_document& index);

// Fills the package's folder from the workshop: what remote.xml and the lists in remote/ name goes into bundles below
// remote/, with a catalog of them; the rest is packaged, with an index. The package keeps a copy of the catalog, so
// that the game knows it before it is online. A <download> of the index goes below remote/ as the file that it is.
void WritePackage(const pugi::xml_document& index, const std::filesystem::path& remoteList,
                  const std::filesystem::path& workshop, const std::filesystem::path& package);

// "*" stands for any text.
bool Matches(std::string_view pattern, std::string_view text);

}  // namespace content
