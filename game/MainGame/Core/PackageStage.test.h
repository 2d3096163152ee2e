/*
 * Builds a small package in memory, so that a test can bring its own texts, data, screens and
 * sprites and see how they load. Put and PutSprite extend one index and hand the whole of it to
 * Assets again, together with a reader that finds files by name. The reader looks into `files` at
 * the time it is asked, and `reads` counts the asking, also for names that are not there.
 */
#pragma once
#include <gtest/gtest.h>

#include <map>

#include "ReZazerove/Engine.h"
#include "assets/Assets.h"
#include "assets/Catalog.h"
#include "core/Log.h"
#include "core/formats/Format.h"
#include "testing/Stage.h"

namespace MainGame {
using namespace ReZazerove;

// An application with a package of the test's own.
struct PackageStage : testing::Test {
    LogCapture log;
    std::map<std::string, std::string> files;
    std::map<std::string, int> reads;
    std::string index;
    Stage stage;
    Object owner;

    // `kind` is "text", "data" or "screen". A second text under one name replaces the first.
    void Put(const std::string& kind, const std::string& name, const std::string& text) {
        const std::string file = Format("{0}/{1}.xml", kind, name);
        // A replaced text changes neither the index nor the open package. The next read finds the
        // new text, because the reader holds no copy.
        if (!files.insert_or_assign(file, text).second) return;
        index += Format("<{0} name='{1}' file='{2}'/>", kind, name, file);
        Open();
    }
    void PutSprite(const std::string& name) {
        index += Format(
            "<texture name='{0}' file='none' size='4 4'/><sprite name='{0}' texture='{0}' at='0 0 4 4' size='4 4'/>",
            name);
        Open();
        stage.application.Service<Sprites>().AddPackage(files["index.xml"],
                                                        [](const std::string&) { return std::nullopt; });
    }
    void Settle() { stage.Run(0.2); }
    size_t Warnings(std::string_view part) const { return log.Count(Severity::Warning, part); }
    size_t Errors(std::string_view part) const { return log.Count(Severity::Error, part); }
    std::map<std::string, int> Loads() { return stage.application.Service<Catalog>().Loads(); }

private:
    void Open() {
        files["index.xml"] = "<package>" + index + "</package>";
        stage.application.Service<Assets>().Open(stage.application, [this](const std::string& name) {
            ++reads[name];
            // Asking `contains` first keeps a missing name out of `files`: operator[] would add it
            // empty, and a later Put would take it for a replacement and leave it out of the
            // index.
            return files.contains(name) ? std::optional(files[name]) : std::nullopt;
        });
    }
};

}  // namespace MainGame
