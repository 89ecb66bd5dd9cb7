/*
 * Starts the client and runs it until it quits, then may replace the process with a fresh start.
 * main reads the options, opens folders and preferences, makes the device, and wires a World for
 * input, arrivals and saving. Frames come from RunInRealTime or, with a play file, from Play::Run,
 * whose result becomes the exit code. The world has a block of its own, so it is gone before the
 * last save, the retold mistakes and a restart.
 */
#include <SDL.h>
#include <malloc.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <cstdio>
#include <filesystem>

#include "client/mistakes.h"
#include "client/options.h"
#include "client/play.h"
#include "core/lua_manager.h"
#include "diagnostics/device_facts.h"
#include "engine/audio/audio.h"
#include "engine/base/files.h"
#include "engine/base/log_terminal.h"
#include "engine/base/preferences.h"
#include "engine/content/bundle.h"
#include "engine/graphics/graphics.h"
#include "engine/http/http.h"
#include "engine/input/input.h"
#include "engine/input/sdl_input.h"
#include "engine/phone/phone.h"
#include "launch/start_scenes.h"

/// The program: options, the engine with a window or without one, the first scene, and frames until the game quits.
namespace {

void Open(const Options& options) {
    // Absolute paths keep their meaning if the working directory changes later. Dots are resolved
    // in the text alone: started in /srv, "run-data/device" becomes "/srv/run-data/device", and
    // its cache "/srv/run-data/device-cache".
    auto whole = [](const std::string& path) { return std::filesystem::absolute(path).lexically_normal().string(); };
    auto& folders = engine::TheFolders();
    folders.package = whole(options.package);
    folders.data = whole(options.data);
    folders.cache = folders.data + "-cache";
    for (auto& folder : {folders.data, folders.cache}) {
        if (!engine::MakeFolders(folder)) engine::Error("can't make the folder {}: nothing will be kept", folder);
    }
    engine::ThePreferences().Open(folders.data + "/preferences.json");
}

// A missing or malformed file is a warning, not a reason to stop; without a file name nothing is
// loaded or said.
void LoadPhone(engine::World& world, const std::string& file) {
    if (file.empty()) return;
    auto text = engine::ReadFile(file);
    if (!text) return engine::Warn("there is no phone file {}; the defaults answer", file);
    try {
        world.Get<engine::Phone>().Load(engine::Json::Parse(*text, file, engine::JsonRules::Written), file);
    } catch (const engine::JsonError& error) {
        engine::Warn("{}; the defaults answer", error.what());
    }
}

/// What the window has to say, at the start of each frame.
void ReadWindow(engine::World& world) {
    auto& graphics = world.Get<engine::Graphics>();
    auto& input = world.Get<engine::Input>();
    SDL_Event event;
    // Empties the whole queue in one frame. The picture's size is asked for anew with each input
    // event, so a resize earlier in the queue already counts for the events behind it.
    while (SDL_PollEvent(&event)) {
        if (event.type == SDL_QUIT)
            world.Quit();
        else if (event.type != SDL_WINDOWEVENT)
            engine::FeedWindowEvent(input, event, {graphics.Width(), graphics.Height()});
        else if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED)
            graphics.SetSize(event.window.data1, event.window.data2);
        else if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED)
            world.SetFocused(true);
        else if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST)
            world.SetFocused(false), input.LetGo();
        else if (event.window.event == SDL_WINDOWEVENT_MINIMIZED)
            world.SetPaused(true);
        else if (event.window.event == SDL_WINDOWEVENT_RESTORED)
            world.SetPaused(false);
    }
}

/// Frames in step with the display, until the player closes the window or the game quits.
void RunInRealTime(engine::World& world) {
    using Clock = std::chrono::steady_clock;
    auto last = Clock::now();
    while (!world.QuitAsked()) {
        auto now = Clock::now();
        // The time between the starts of two frames: a frame that took 50 ms gives the next one at
        // least 0.05. The first gets almost zero.
        world.Frame(std::chrono::duration<double>(now - last).count());
        last = now;
        // Without a window no display holds the loop back, and it would keep a processor core
        // busy.
        if (!world.Get<engine::Graphics>().Device().Window()) SDL_Delay(8);
    }
}
}  // namespace

int main(int count, char** words) {
    Options options;
    std::string message;
    // Asking for help comes through here as well, so it prints to stderr and ends with 2.
    if (!options.Read(count, words, message)) {
        std::fprintf(stderr, "%s\n", message.c_str());
        return 2;
    }
    if (!engine::FolderExists(options.package)) {
        std::fprintf(stderr, "there is no package %s: ./run makes one, --package names another\n",
                     options.package.c_str());
        return 2;
    }
    std::signal(SIGPIPE, SIG_IGN);  // a peer that hangs up is a failed write, not the end
    // Where the processor draws, each draw takes and frees a large block: it need not come from the system each time.
    mallopt(M_MMAP_THRESHOLD, 32 << 20), mallopt(M_TRIM_THRESHOLD, 64 << 20);
    engine::MarkMainThread();
    // Comes before Open, so that a folder that can't be made is told in the log file, too.
    if (!options.log.empty() && !engine::LogToFile(options.log)) engine::Warn("can't write the log {}", options.log);
    Open(options);
    ZQ::Mgr::LuaManager::stopsEndlessLoops = options.develop;
    std::unique_ptr<Mistakes> mistakes;
    if (options.develop) mistakes = std::make_unique<Mistakes>();
    // The build's lines go in before the world exists: a mistake that the run repeats is then
    // already known and isn't listed twice. Without --develop, the file of --told isn't read.
    if (mistakes) mistakes->Read(options.told);
    auto device = options.headless
                      ? engine::gpu::CreateHeadlessDevice()
                      : engine::gpu::CreateWindowDevice(
                            {.title = DeviceFacts::ProductName(), .width = options.width, .height = options.height});
    // Headless runs go on even without a device; graphics then gets its size but is never opened.
    if (!device && !options.headless) return 1;  // nobody would see the game
    int code = 0;
    bool again = false;
    {
        engine::World world;
        auto& graphics = world.Get<engine::Graphics>();
        graphics.shaderFolder = engine::TheFolders().package + "/shader";
        if (device) graphics.Open(std::move(device), options.width, options.height);
        graphics.SetSize(options.width, options.height);
        if (!options.headless) world.Get<engine::Audio>().UseSoundCard();
        if (graphics.Device().Window()) {
            engine::UseWindowText(world.Get<engine::Input>(), [&graphics] {
                return engine::PictureSize{graphics.Width(), graphics.Height()};
            });
            world.At(
                engine::Stage::Input, [&world] { ReadWindow(world); }, -10);
        }
        world.At(
            engine::Stage::Arrivals, [] { engine::Http::Collect(); }, -1);
        world.At(engine::Stage::FrameEnd, [] { engine::ThePreferences().SaveChanges(); });
        // Play::Frame asks whether the world is busy, and gives open requests real time to get
        // through.
        world.AddBusy([] { return engine::Http::Open() > 0; });
        world.Get<engine::Bundles>();  // scenes name assets from the first one on
        world.Get<LevelClock>();
        world.AddSceneSource(std::make_shared<ZQ::StartScenes>(engine::TheFolders().package + "/scenes"));
        LoadPhone(world, options.phone);
        // Somebody is there to answer only with a window and no play file.
        world.Get<engine::Phone>().SetPerson(graphics.Device().Window() && options.play.empty());
        world.LoadScene(options.scene);
        if (options.play.empty())
            RunInRealTime(world);
        else
            code = Play(world, options.play).Run();
        // Must be read while the world still stands. A run from a play file never restarts, so its
        // exit code gets out.
        again = options.play.empty() && world.Get<engine::Phone>().restartAsked;
        world.Shutdown();
    }
    // After the world's end, to keep what its shutdown may still set, and before execv, which runs
    // no destructors.
    engine::ThePreferences().Save();
    if (mistakes) mistakes->Tell();
    if (again) {
        engine::LogToFile({});
        // Puts the same program with the same words in this process's place. It returns only when
        // that fails, so what follows is the failure's path.
        execv("/proc/self/exe", words);
        std::perror("the game can't start itself again");
        return 1;
    }
    return code;
}
