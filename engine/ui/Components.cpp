/*
 * Connects the services that show an interface, then feeds them the files of the content package.
 * The reader, the shaders and the check for covered nodes are handed over first; fonts, tokens,
 * pictures and styles follow, each through the same guarded step.
 */
#include "ui/Components.h"

#include "core/Application.h"
#include "core/Log.h"
#include "core/reflection/Template.h"
#include "motion/Figures.h"
#include "motion/Tween.h"
#include "ui/Canvas.h"
#include "ui/Interface.h"
#include "ui/Sprites.h"
#include "ui/Theme.h"

namespace engine {

void StartInterface(Application& application, const ReadContent& read, ShaderLibrary* shaders) {
    application.Service<Figures>().read = read;
    Interface& ui = application.Service<Interface>();
    // Null is allowed and merely leaves the interface without shaders.
    if (shaders) ui.UseShaders(*shaders);
    application.Service<Tweens>().isCovered = CoveredAt;
    // One broken file is one error; the rest goes on.
    const auto take = [&](const std::string& path, auto&& into) {
        // The read happens inside the try as well, so a reader that throws is logged like a file
        // that cannot be parsed.
        try {
            if (const auto text = read(path))
                into(*text);
            else
                Log::Error("[Interface] The file \"{}\" is missing", path);
        } catch (const std::exception& error) {
            Log::Error("[Interface] The file \"{}\" is broken: {}", path, error.what());
        }
    };
    Theme& theme = application.Service<Theme>();
    take("fonts.xml", [&](const std::string& text) { theme.OpenFonts(text, read); });
    take("tokens.xml", [&](const std::string& text) { theme.AddTokens(text); });
    take("index.xml", [&](const std::string& text) { application.Service<Sprites>().AddPackage(text, read); });
    take("styles.xml",
         [&](const std::string& text) { application.Service<Templates>().AddStyles(text, "styles.xml"); });
}

}  // namespace engine
