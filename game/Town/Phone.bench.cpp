// What a phone would pay, counted on the real screens: nothing here depends on how fast this machine is.
#include <SDL.h>
#include <elf.h>
#include <epoxy/gl.h>
#include <unistd.h>
#include <zlib.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "MainGame/Common/Effects/ECGLineController.h"
#include "Town/Program.h"
#include "Town/Visitor.h"
#include "audio/Audio.h"
#include "audio/AudioOutput.h"
#include "boot/Assembly.h"
#include "core/Changes.h"
#include "graphics/Window.h"
#include "graphics/gpu/Renderer.h"
#include "graphics/gpu/Shader.h"
#include "testing/Bench.h"
#include "tour/FrameTimes.h"
#include "tour/ScratchFolder.h"
#include "tour/Sight.h"
#include "ui/widgets/FigureView.h"
#include "ui/widgets/Particles.h"

namespace Town {
namespace {

namespace fs = std::filesystem;

constexpr glm::ivec2 Screen{1080, 2400};
// A second is counted in frames, not by the clock, so a slow machine gets the same figures.
constexpr int SecondOfFrames = 60;
// A second: of a screen that rests, which are the beats and the tick of a countdown, and of one where nothing may move.
constexpr int CalmFrames = 16, StillFrames = 1;
// This and MostDraws fail nothing: they only decide which screens Report names besides the worst.
constexpr double MostLayers = 3;
constexpr int MostDraws = 60;
constexpr double Megabyte = 1e6;

// ---- The package

std::string Contents(const fs::path& file) {
    std::ifstream in(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
}

size_t Deflated(const std::string& bytes) {
    // Goes in as the room there is and comes out as the length that was written. The bound is
    // enough for bytes that do not shrink at all.
    uLongf size = compressBound(bytes.size());
    std::string packed(size, '\0');
    compress2(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(bytes.data()),
              bytes.size(), Z_BEST_COMPRESSION);
    return size;
}

// What is loaded of a program: without its symbols and debug information.
std::string Stripped(const std::string& program) {
    Elf64_Ehdr header;
    // Copied out instead of read in place, since the bytes of a string need not be aligned for the
    // header.
    std::memcpy(&header, program.data(), sizeof header);
    std::string loaded;
    for (int i = 0; i < header.e_phnum; ++i) {
        Elf64_Phdr part;
        std::memcpy(&part, program.data() + header.e_phoff + i * sizeof part, sizeof part);
        // The size in the file, not in memory: zeroed data takes no room in a package.
        if (part.p_type == PT_LOAD) loaded += program.substr(part.p_offset, part.p_filesz);
    }
    return loaded;
}

void WeighPackage() {
    std::map<std::string, double> parts;
    parts["program"] = static_cast<double>(Deflated(Stripped(Contents("build/play/packaged"))));
    const fs::path content = "build/content";
    for (const auto& file : fs::recursive_directory_iterator(content)) {
        const fs::path place = file.path().lexically_relative(content);
        // The first folder below the content names the part, so shaders/a/b counts for "shaders".
        // What lies in "remote" is not weighed. Each file is packed by itself, and likeness
        // between files saves nothing.
        if (file.is_regular_file() && *place.begin() != "remote")
            parts[*place.begin()] += static_cast<double>(Deflated(Contents(file)));
    }
    double all = 0;
    for (const auto& [name, size] : parts) {
        all += size;
        if (size > Megabyte / 10) fmt::print(stderr, "  {:.1f} MB {}\n", size / Megabyte, name);
    }
    bench::Report("phone.package_mb", all / Megabyte, "MB");
}

// ---- What the GPU is asked for

// The window of a desktop's GL, which can count the pixels that are shaded, unlike a phone's. Frames that nobody counts
// change what the renderer knows and leave the pixels out.
class CountingGpu {
public:
    CountingGpu() : window({.size = Screen, .offscreen = true, .waitsForDisplay = false, .packedPictures = true}) {
        // The attributes hold for contexts made after them, so they must precede
        // SDL_GL_CreateContext. That call also makes the new context current, and the query and
        // the renderer are then created in it.
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_COMPATIBILITY);
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 4);
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 5);
        context = SDL_GL_CreateContext(window.Handle());
        if (!context) throw std::runtime_error("this machine has no GL that counts pixels");
        glGenQueries(1, &query);
        renderer.emplace(window, shaders);
    }
    ~CountingGpu() {
        // The renderer's GL objects can only be released while their context lives, so it cannot
        // wait for the members to be destroyed.
        renderer.reset();
        SDL_GL_DeleteContext(context);
    }

    bool WantsFrame() { return Boot::NeedsDrawing(*renderer); }

    int Draw() {
        // Primitives are dropped before they become pixels: the calls are made and counted, but
        // nothing is filled. Left on, it would make Layers count nothing.
        glEnable(GL_RASTERIZER_DISCARD);
        Boot::DrawGame(*renderer);
        const FrameStatistics& frame = renderer->EndFrame();
        glDisable(GL_RASTERIZER_DISCARD);
        return static_cast<int>(frame.drawCalls);
    }

    // Pixels shaded for each of the screen's.
    double Layers() {
        shaded = 0;
        // Behind glDrawElements epoxy keeps a pointer to a function, and exchanging it sends each
        // such call of the renderer through DrawCounted. The real one is kept in draw and put back
        // afterwards, so that ordinary frames do without queries. With 1080 × 2400 = 2,592,000
        // pixels on the screen, 7,776,000 shaded ones make 3 layers.
        draw = std::exchange(epoxy_glDrawElements, &DrawCounted);
        Boot::DrawGame(*renderer);
        renderer->EndFrame();
        epoxy_glDrawElements = draw;
        return static_cast<double>(shaded) / (Screen.x * Screen.y);
    }

    // Of all pictures and letters that the GPU holds.
    static double PictureBytes() {
        constexpr GLuint Names = 4096;  // names are given out from 1 on, and again
        double bytes = 0;
        GLint bound = 0;  // the renderer relies on it
        glGetIntegerv(GL_TEXTURE_BINDING_2D, &bound);
        for (GLuint name = 1; name < Names; ++name) {
            // A name that was never bound, or was deleted, is no texture and is passed over.
            if (!glIsTexture(name)) continue;
            glBindTexture(GL_TEXTURE_2D, name);
            const auto ask = [](GLenum what) {
                GLint answer = 0;
                // Asks for level 0 only, so smaller mipmap levels are not in the sum.
                glGetTexLevelParameteriv(GL_TEXTURE_2D, 0, what, &answer);
                return static_cast<double>(answer);
            };
            const double pixels = ask(GL_TEXTURE_WIDTH) * ask(GL_TEXTURE_HEIGHT);
            // More than 8 bits of red means a target for calculations rather than a picture; it is
            // left out unless it is compressed.
            const bool isPicture = ask(GL_TEXTURE_RED_SIZE) <= 8;
            if (ask(GL_TEXTURE_COMPRESSED) != 0)
                bytes += ask(GL_TEXTURE_COMPRESSED_IMAGE_SIZE);
            else if (isPicture)
                bytes += pixels * (ask(GL_TEXTURE_GREEN_SIZE) > 0 ? 4 : 1);
        }
        glBindTexture(GL_TEXTURE_2D, static_cast<GLuint>(bound));
        return bytes;
    }

private:
    // What leaves nothing but its depth on the screen has no shader to run.
    static void DrawCounted(GLenum mode, GLsizei count, GLenum type, const void* indices) {
        GLint target = 0;
        std::array<GLboolean, 4> colors{};
        GLboolean depth = GL_FALSE;
        glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &target);
        glGetBooleanv(GL_COLOR_WRITEMASK, colors.data());
        glGetBooleanv(GL_DEPTH_WRITEMASK, &depth);
        // Passes uncounted only when drawing to the window itself with red masked and depth
        // written. Into any other framebuffer everything is counted.
        if (target == 0 && !colors[0] && depth) return draw(mode, count, type, indices);
        glBeginQuery(GL_SAMPLES_PASSED, query);
        draw(mode, count, type, indices);
        glEndQuery(GL_SAMPLES_PASSED);
        GLuint64 pixels = 0;
        // Waits until the GPU has finished this draw. That is slow, but pixels are counted here
        // and not time.
        glGetQueryObjectui64v(query, GL_QUERY_RESULT, &pixels);
        shaded += pixels;
    }
    // Static, because epoxy's pointer takes a plain function without an object. Two CountingGpus
    // would share these three.
    static inline PFNGLDRAWELEMENTSPROC draw = nullptr;
    static inline GLuint query = 0;
    static inline GLuint64 shaded = 0;

    Window window;
    SDL_GLContext context = nullptr;
    // Stands before the renderer, which is given it, and so is destroyed after it.
    ShaderLibrary shaders{std::string("build/content/shaders")};
    std::optional<Renderer> renderer;
};

// ---- Screen by screen

struct Worst {
    double value = 0;
    std::string place;
    void Note(double next, const std::string& where) {
        // Of equal values the first place stays. If nothing exceeds zero, the place remains empty.
        if (next > value) value = next, place = where;
    }
    void Report(std::string_view name, std::string_view unit) const {
        bench::Report(name, value, fmt::format("{} ({})", unit, place));
    }
};

// Draws as the game would, and counts. A second that begins calm, with no finger down and the same screen before the
// player, tells whether that screen rests.
class Counter : public Guidebook {
public:
    void Follow(Player& player) {
        Guidebook::Follow(player);
        this->player = &player;
        // From here on AfterFrame runs with each measured frame, whoever drives the player.
        player.App().Service<Tour::FrameTimes>().measured.Add({this, [this](double) { AfterFrame(); }});
    }

    double PictureMegabytes() {
        gpu.Layers();  // what lost its owner goes first
        return CountingGpu::PictureBytes() / Megabyte;
    }

    void Report() const {
        draws.Report("phone.draws_worst", "draws");
        for (const auto& [place, count] : drawsOf)
            if (count > MostDraws) fmt::print(stderr, "  {} draws in {}\n", count, place);
        layers.Report("phone.layers_worst", "of the screen");
        for (const auto& [place, count] : layersOf)
            if (count > MostLayers) fmt::print(stderr, "  {:.1f} layers in {}\n", count, place);
        pictures.Report("phone.pictures_worst_mb", "MB");
        // Only screens that had a whole calm second can be listed. One that is still is restless
        // from 2 drawn frames on, another from 17.
        std::vector<std::string> restless;
        for (const auto& [place, calm] : calmest)
            if (calm.frames > (calm.isStill ? StillFrames : CalmFrames))
                restless.push_back(fmt::format("{} {}", place, calm.frames));
        bench::Report("phone.restless_screens", static_cast<double>(restless.size()),
                      fmt::format("of {}: {}", calmest.size(), fmt::join(restless, ", ")));
    }

private:
    struct Calm {
        // As many as a second can have, so the first calm second of a screen always replaces it.
        int frames = SecondOfFrames;  // drawn in its calmest second
        bool isStill = false;         // it covers a page, and has nothing of its own that moves
    };

    // What lies on top, with the scene.
    std::string TopScreen() const {
        const UIManager* panels = UIManager::Instance();
        std::string top;
        // From the uppermost layer down; the first that has anything open gives the name. With
        // nothing open the place is the scene and a slash.
        for (const auto layer : {UILayerType::Global, UILayerType::Window, UILayerType::Panel})
            if (const auto keys = panels ? panels->GetActiveKeys(layer) : std::vector<std::string>();
                top.empty() && !keys.empty())
                top = keys.front();
        return player->App().scenes.Active() + "/" + top;
    }
    static bool OnlyCoversAPage(const std::string& place) {
        const UIManager* panels = UIManager::Instance();
        const AbstractBasePanel* page = panels ? panels->Peek() : nullptr;
        // Takes the scene off again: the key of the panel is what follows the slash.
        const AbstractBasePanel* top = panels ? panels->GetPanel(place.substr(place.find('/') + 1)) : nullptr;
        if (!page || page->State() != PanelState::Paused || !top) return false;
        const Node& node = top->node;
        // Any of these within the panel may move by itself, and then the screen gets the allowance
        // of a calm one instead of a still one.
        return !node.InSubtree<Spin>() && !node.InSubtree<WaitingSign>() && !node.InSubtree<Drift>() &&
               !node.InSubtree<FigureView>() && !node.InSubtree<Particles>() && !node.InSubtree<ECGLineController>();
    }

    void AfterFrame() {
        const std::string place = TopScreen();
        const bool touched = !player->Ui().pointers.All().empty();
        // A finger or a new screen starts the count over, so a second that is completed had
        // neither.
        if (touched || Changes(lastPlace, place)) BeginSecond();
        // Frames that the game would not draw are not drawn here either; how many were wanted is
        // what tells rest from unrest.
        if (gpu.WantsFrame()) {
            ++drawn;
            const int count = gpu.Draw();
            draws.Note(count, place);
            drawsOf[place] = std::max(drawsOf[place], count);
        }
        if (++frames < SecondOfFrames) return;
        Calm& calm = calmest[place];
        // An equal count is taken too, so whether the screen is still comes from the latest of its
        // calmest seconds.
        if (drawn <= calm.frames) calm = {drawn, OnlyCoversAPage(place)};
        // Once in a calm second and not with each frame, for it waits on the GPU at every draw. It
        // does not add to drawn. A screen that never stays for a second has no layers on record.
        const double shaded = gpu.Layers();
        layers.Note(shaded, place);
        layersOf[place] = std::max(layersOf[place], shaded);
        pictures.Note(CountingGpu::PictureBytes() / Megabyte, place);
        BeginSecond();
    }
    void BeginSecond() { frames = drawn = 0; }

    CountingGpu gpu;
    Player* player = nullptr;
    std::string lastPlace;
    int frames = 0, drawn = 0;
    Worst draws, layers, pictures;
    std::map<std::string, Calm> calmest;
    std::map<std::string, double> layersOf;
    std::map<std::string, int> drawsOf;
};

void VisitScreens() {
    Player player({.screen = Screen});
    Counter counter;
    // Before the login, so that the way into the town is counted as well.
    counter.Follow(player);
    player.server.Change(Rich, DessertRoad::Flourishing);
    player.LogInAs(Rich).Run(1);
    // Taken before the visitor opens other screens, whose pictures would add to it.
    bench::Report("phone.pictures_town_mb", counter.PictureMegabytes(), "MB");
    constexpr double UntilItRests = 7;  // the longest arrival, that of new belongings, takes five
    Visitor(player, counter, UntilItRests).Round();
    counter.Report();
}

// ---- The start

// The main thread's own work in its longest frame until the login stands, without drawing.
void TimeFirstFrames() {
    // Declared before the player, so it is still there for the callback while the player is taken
    // down.
    double longest = 0;
    Player player({.screen = Screen});
    Object ear;
    player.App().Service<Tour::FrameTimes>().measured.Add(
        {&ear, [&](double time) { longest = std::max(longest, time); }});
    player.See("LoginPanel");
    bench::Report("phone.login_longest_frame_ms", longest, "ms of the processor");
}

// ---- At rest

using Threads = std::map<std::string, long>;  // how often each was woken, by its number

// A voluntary switch is a thread going to sleep by itself, so each stands for one waking. The
// numbers run from the start of the thread, and only the difference of two readings says anything.
Threads WakeUps() {
    Threads threads;
    for (const auto& task : fs::directory_iterator("/proc/self/task")) {
        std::ifstream status(task.path() / "status");
        for (std::string word; status >> word;)
            if (word == "voluntary_ctxt_switches:") status >> threads[task.path().filename()];
    }
    return threads;
}

// The real program with its real clock, on the page with the friends.
class RestingProgram {
public:
    explicit RestingProgram(const std::string& server)
        : program({.size = Screen / 4, .offscreen = true, .data = data.path.string(), .server = server}) {
        // Must be set before the output is opened, so that SDL needs no sound device.
        SDL_setenv("SDL_AUDIODRIVER", "dummy", 1);
        program.application.Service<Audio>().SetOutput(SystemAudioOutput());
        program.Start();
        Tap("phone");
        program.ui.keyboard.Type(Rich);
        Tap("agree");
        Tap("login");
        // The login may end in the town or in a story that covers it; either will do.
        Await([] { return Tour::CanTouch("townTab") || Tour::CanTouch("StoryDialogPanel/continue"); });
        Wait(2);
        while (Panels::IsPresent(PanelType::StoryDialogPanel)) {
            // A choice is taken wherever there is one, and only otherwise is the story continued.
            const bool mustChoose = Tour::Find("StoryDialogPanel/choice");
            Tap(mustChoose ? "StoryDialogPanel/choice" : "StoryDialogPanel/continue");
            Wait(0.3);
        }
        Tap("friendsTab");
        Wait(4);
    }

    // A second, without those that were there before.
    double CountWakeUps(const Threads& older) {
        constexpr int Seconds = 5;
        Threads before, after;
        // This thread is busy in Run, so another one takes the readings. The first second is left
        // for the program to settle, and quitting is posted because it has to happen on the
        // program's own thread.
        std::thread watch([&] {
            std::this_thread::sleep_for(std::chrono::seconds(1));
            before = WakeUps();
            std::this_thread::sleep_for(std::chrono::seconds(Seconds));
            after = WakeUps();
            program.application.Post([this] { program.application.Quit(); });
        });
        const std::string own = std::to_string(gettid());
        program.Run();
        // Only after this may before and after be read, which the other thread writes.
        watch.join();
        double all = 0;
        for (const auto& [thread, count] : after) {
            // Skips threads such as the server's. The main thread is also older, but it is the
            // program's and counts.
            if (older.contains(thread) && thread != own) continue;
            // A thread born between the readings is missing from before and starts at 0. From 1000
            // to 1300 in five seconds makes 60.
            const double each = static_cast<double>(count - before[thread]) / Seconds;
            if (each >= 1) fmt::print(stderr, "  {:.0f} of thread {}\n", each, thread == own ? "main" : thread);
            all += each;
        }
        return all;
    }

private:
    void Await(const std::function<bool()>& holds) {
        const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
        // Frames must go on while waiting, or what is awaited would never come. After a minute it
        // gives up, so a program that hangs ends the bench with an error.
        while (!holds()) {
            if (std::chrono::steady_clock::now() > end) throw std::runtime_error("the program does not get there");
            program.Frame();
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
    }
    void Wait(double seconds) {
        const auto end = std::chrono::steady_clock::now() + std::chrono::duration<double>(seconds);
        Await([&] { return std::chrono::steady_clock::now() > end; });
    }
    void Tap(const std::string& name) {
        std::optional<glm::vec2> point;
        Await([&] {
            Node* node = Tour::Find(name);
            // Being there is not enough: it must also be open to touch. The assignment keeps the
            // point for the tap below.
            return node && (point = Tour::TouchPoint(*node));
        });
        program.ui.pointers.Down(0, *point);
        // A frame between down and up, so that the program sees the finger on the screen before it
        // leaves.
        program.Frame();
        program.ui.pointers.Up(0, *point);
        program.Frame();
    }

    // Before the program, which gets its path when it is built and must be gone before the folder
    // is.
    Tour::ScratchFolder data;
    Program program;
};

void CountWakeUpsAtRest() {
    const LogSink quiet([](Severity, std::string_view) {}, LogSink::Output::Replaced);
    localserver::LocalServer server({.files = "build/content/remote", .approveLogins = true});
    server.Start();
    // After the server has started and before the program is built, so that the server's threads
    // are known as older and the program's are not.
    const Threads older = WakeUps();
    bench::Report("phone.wakeups_at_rest", RestingProgram(server.Url()).CountWakeUps(older), "a second");
}

}  // namespace

BENCH(phone) {
    // The paths under build/ are relative, so the bench has to run from the folder that holds it,
    // with program and content already built.
    WeighPackage();
    TimeFirstFrames();
    CountWakeUpsAtRest();
    VisitScreens();
}

}  // namespace Town
