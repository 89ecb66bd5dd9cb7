// What an update costs: finding what changed in a list of 100,000 files, beside reading that text alone; and 2,000
// scripts from a server that thinks for a tenth of a second each time, beside a bare libcurl loop. Prints one run.
// Needs the program `updateserver` beside it.
#include <curl/curl.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <thread>

#include "assets/async_request_manager.h"
#include "core/app_facade.h"
#include "core/utility/putil_state.h"
#include "engine/base/codec.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/http/http.h"
#include "engine/scene/world.h"
#include "measure.h"
#include "update/lua_updater.h"

using ZQ::Mgr::FileList;

// Times parsing the server's list and looking up each entry in the local one, beside parsing the
// same text as plain JSON. The hashes differ where i is a multiple of 100, so 1,000 of the 100,000
// entries should count as changed.
static void Lists() {
    FileList server, local;
    for (int i = 0; i < 100000; ++i) {
        const std::string name = engine::Print("character/{}/prefabs/{}.prefab.bundle", i / 40, i);
        server.Set(name, {engine::Md5Hex(name), i});
        local.Set(name, {engine::Md5Hex(i % 100 ? name : "old"), i});
    }
    const std::string text = server.Text();
    size_t changed = 0;
    auto [ours, plain] = bench::Best(
        15,
        [&] {
            // The work is repeated, so the count starts anew each round; otherwise it would add up
            // over the rounds.
            changed = 0;
            FileList::Parse(text, "list").Each([&](const FileList::View& entry) {
                changed += !local.Has(entry.name, entry.md5.value_or(""));
            });
        },
        [&] { engine::Json::Parse(text, "list"); });
    std::printf("a list of 100,000 files: %.1f ms, %zu changed; its JSON alone %.1f ms\n", ours * 1000, changed,
                plain * 1000);
    bench::Verdict("reading it and finding what changed", ours / plain, 1.5);
}

/// The same files with as many connections, and nothing else to do.
static double BareLoop(const std::vector<std::string>& addresses, size_t connections) {
    // Keeps up to `connections` transfers open and starts the next address as soon as one ends.
    // The loop stops when as many have ended as there are addresses, so an empty list returns at
    // once.
    return bench::Seconds([&] {
        CURLM* multi = curl_multi_init();
        size_t next = 0, running = 0, done = 0;
        // One string serves all transfers, since they run on this thread and each piece of data
        // overwrites the last. Nobody reads it.
        std::string sink;
        while (done < addresses.size()) {
            for (; running < connections && next < addresses.size(); ++running, ++next) {
                CURL* easy = curl_easy_init();
                curl_easy_setopt(easy, CURLOPT_URL, addresses[next].c_str());
                curl_easy_setopt(easy, CURLOPT_WRITEDATA, &sink);
                // The plus turns the lambda into a plain function pointer, which curl needs
                // because its option call takes variable arguments. Returning the full size says
                // that all data was taken; any other number would make curl end the transfer with
                // an error.
                curl_easy_setopt(
                    easy, CURLOPT_WRITEFUNCTION, +[](char* data, size_t size, size_t count, void* to) {
                        static_cast<std::string*>(to)->assign(data, size * count);
                        return size * count;
                    });
                curl_multi_add_handle(multi, easy);
            }
            int open = 0, left = 0;
            curl_multi_perform(multi, &open);
            while (CURLMsg* message = curl_multi_info_read(multi, &left)) {
                // The handle is taken out first, because the message is no longer valid once its
                // handle is removed from the multi handle.
                CURL* easy = message->easy_handle;
                curl_multi_remove_handle(multi, easy);
                curl_easy_cleanup(easy);
                --running, ++done;
            }
            // Sleeps until a transfer has something to do, 100 ms at most, instead of spinning
            // through the loop.
            curl_multi_poll(multi, nullptr, 0, 100, nullptr);
        }
        curl_multi_cleanup(multi);
    });
}

// Writes the scripts and their list, starts the server in a child process, times the bare loop and
// then the updater on the same files, and cleans up. The process number in the folder's name keeps
// runs at the same time apart.
static void Scripts(const std::string& program) {
    const std::string folder = std::filesystem::temp_directory_path() / engine::Print("update-bench-{}", getpid());
    engine::TheFolders() = {folder + "/package", folder + "/data", folder + "/cache"};
    FileList list;
    for (int i = 0; i < 2000; ++i) {
        const std::string name = engine::Print("features/{}.lua", i), text = engine::Print("return {}", i);
        engine::WriteFile(folder + "/web/lua64patch/" + name, text, false);
        list.Set(name, {engine::Md5Hex(text), int32_t(text.size())});
    }
    // The delay sets a floor that neither side can beat: with 20 connections, for example, 2,000
    // scripts take at least 2000 / 20 * 0.1 = 10 seconds.
    engine::WriteFile(folder + "/switches.json", R"([{"path": "/**.lua", "delay": 0.1}])");
    // Text still in the buffer would be copied into the child by fork and printed a second time
    // when the child reopens stdout.
    std::fflush(stdout);
    const pid_t server = fork();
    if (server == 0) {
        freopen("/dev/null", "w", stdout);
        execl(program.c_str(), program.c_str(), (folder + "/web").c_str(), "--port-file", (folder + "/port").c_str(),
              "--switches", (folder + "/switches.json").c_str(), nullptr);
        // Reached only if the program couldn't be started. _exit leaves without running the exit
        // handlers inherited from the parent.
        _exit(1);
    }
    while (!engine::FileExists(folder + "/port")) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    const std::string address = "http://127.0.0.1:" + *engine::ReadFile(folder + "/port") + "/";
    std::vector<std::string> addresses;
    for (auto& [name, info] : list.Snapshot()) addresses.push_back(address + "lua64patch/" + name);
    // Uses the updater's own limit of connections, so that the ratio shows its overhead and not a
    // different degree of parallelism.
    const double bare = BareLoop(addresses, ZQ::Mgr::LuaUpdater::MAX_DOWNLOAD_COUNT);

    double ours;
    {
        engine::LogToConsole(false);
        engine::World world;
        world.At(engine::Stage::Arrivals, [] { engine::Http::Collect(); });
        world.NewObject("GameManager")->KeepAcrossScenes();
        ZQ::AppFacade::instance()->AddManager(engine::FindType("ZQ.Mgr.AsyncRequestManager"));
        auto* updater = ZQ::Mgr::LuaUpdater::instance();
        auto handler = engine::Make<Orvane::Manager::UpdaterHandler>();
        handler->_enableUpdater = true;
        updater->updaterHandler = handler;
        updater->updaterModel = engine::Make<UpdaterUIModel>();
        updater->luaPatchList = list;
        ZQ::Utility::PUtilState::targetLuaInfoPath = address;
        auto run = ZQ::FrameworkFacade::asyncManager()->StartRoutine(updater->LuaUpdateRoutine());
        auto frame = std::chrono::steady_clock::now();
        ours = bench::Seconds([&] {
            while (!run->Done()) {
                // The next deadline is counted from the last one and not from now, so a late frame
                // is caught up and the average stays at 60 a second.
                frame += std::chrono::microseconds(16667);
                std::this_thread::sleep_until(frame);
                world.Frame(1 / 60.0);
            }
        });
        engine::LogToConsole(true);
        std::printf("2,000 scripts at 60 frames a second: %.1f s, %d arrived; a bare loop %.1f s\n", ours,
                    updater->downloadCount, bare);
    }
    // The server is stopped and waited for before its folder is deleted, so it can't be serving
    // from it any more.
    kill(server, SIGTERM);
    waitpid(server, nullptr, 0);
    engine::Delete(folder);
    // A rate is the inverse of a time: 10 s for the bare loop and 12.5 s for the updater give 0.8,
    // which passes. Falling short only prints a warning; the exit code stays the same.
    std::printf("%-64s %.2f x (at least 0.7)%s\n", "its rate against the bare loop", bare / ours,
                bare / ours >= 0.7 ? "" : "  TOO SLOW");
}

int main(int, char** arguments) {
    engine::MarkMainThread();
    Lists();
    Scripts(std::filesystem::path(arguments[0]).replace_filename("updateserver"));
}
