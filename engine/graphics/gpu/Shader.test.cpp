/*
 * Runs the shader library and materials against the files in content/shaders and against short
 * texts held in memory. The first test compiles the shader files, the second reads the log for the
 * place and wording of a complaint, and the third changes a copied material and looks at both
 * copies. The folder is a relative path, so the tests need a working directory that contains
 * content.
 */
#include "graphics/gpu/Shader.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "core/Log.h"
#include "graphics/TestSurface.h"

namespace engine {
namespace {

TEST(Shader, EveryFileCompiles) {
    TestSurface surface;
    const std::filesystem::path folder = "content/shaders";
    int tried = 0;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
        // "content/shaders/UI/Default.glsl" becomes "UI/Default", the form in which Find takes
        // names.
        const std::string name = entry.path().lexically_relative(folder).replace_extension().string();
        // These are texts for other shaders to include, so they are not compiled alone.
        const std::set<std::string> partsOfOthers = {"Interface", "Letters", "Mesh", "Noise", "Terrain", "Tones"};
        if (!entry.is_regular_file() || partsOfOthers.contains(name)) continue;
        EXPECT_TRUE(surface.renderer.Prepare(*surface.shaders.Find(name))) << name;
        ++tried;
    }
    // Without this, a folder with no shaders in it would pass, as the loop would have nothing to
    // check.
    EXPECT_GT(tried, 10);
}

TEST(Shader, TellsWhereADeclarationIsWrong) {
    struct Case {
        const char* text;
        const char* complaint;
    };
    for (const auto& [text, complaint] : {
             Case{"\n#property colour _Tint", "Test.glsl, line 2: \"colour\" is no type of property"},
             Case{"#property float _A\n#property vector _A", "Test.glsl, line 2: a property needs a name of its own"},
             Case{"#include Lost", "there is no file \"Lost.glsl\""},
         }) {
        LogCapture log;
        // The reader admits to one file alone, so the third case fails at its #include and not at
        // Test.glsl itself.
        ShaderLibrary library([text = text](const std::string& path, std::string& file) {
            file = text;
            return path == "Test.glsl";
        });
        EXPECT_TRUE(library.Find("Test")->IsFallback());
        // Exactly one: the error may neither be lost nor be repeated.
        EXPECT_EQ(log.Count(Severity::Error, complaint), 1u) << complaint;
    }
}

TEST(Material, KeepsItsValuesApartFromCopiesAndShaders) {
    ShaderLibrary shaders("content/shaders");
    Material first(shaders.Find("UI/DotGrid"));
    EXPECT_FLOAT_EQ(first.GetFloat("_DotRadius"), 0.12f) << "the shader's default";

    std::vector<glm::vec4> cells(48, glm::vec4(1, 2, 0, 0));
    first.Set("_TrailPulseCells", cells);
    first.Set("_DotRadius", 0.3f);
    first.Set("_MainTex", Texture::Solid({}));
    Material second = first;
    second.Set("_DotRadius", 0.5f);
    second.Set("_DotColor", TestSurface::Red);
    second.Set("_TrailPulseCells", std::span<const glm::vec4>(cells).first(2));  // another length, in the middle
    EXPECT_FLOAT_EQ(first.GetFloat("_DotRadius"), 0.3f);
    EXPECT_FLOAT_EQ(second.GetFloat("_DotRadius"), 0.5f);
    EXPECT_EQ(second.GetVector("_DotColor"), glm::vec4(1, 0, 0, 1));
    EXPECT_EQ(second.GetVector("_TrailPulseCells"), cells[0]);
    EXPECT_EQ(second.TextureOf("_MainTex"), first.TextureOf("_MainTex"));

    second.SetShader(shaders.Find("UI/Default"));
    EXPECT_FALSE(second.Declares("_DotRadius"));
    EXPECT_FLOAT_EQ(second.GetFloat("_DotRadius"), 0.5f) << "values stay, for the way back";
    second.Remove("_DotRadius");
    EXPECT_FALSE(second.Has("_DotRadius"));
    EXPECT_EQ(second.GetVector("_DotColor"), glm::vec4(1, 0, 0, 1));
}

}  // namespace
}  // namespace engine
