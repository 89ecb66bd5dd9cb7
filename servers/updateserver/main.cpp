/// The update server of the sample game: a web server for one folder, which `contentbuild --publish` writes.
///
///     updateserver FOLDER [--port N] [--port-file FILE] [--client-address FILE] [--log FILE] [--switches FILE]
///
/// Port 0, or none, takes a free one. "{server}" in its JSON files is sent as its own address, which also goes into the
/// file for the client ("update.txt" of the package). "/ip" answers with the caller's address.
/// The log has a line for each request: how often its path was asked for, the path, the status.
/// The switches are for tests, and read again for each request. The first rule whose pattern fits the path counts:
///     [{"path": "/res/**.bundle", "times": 2, "status": 500, "delay": 0.1, "stallAfter": 100, "cutAfter": 100,
///       "noLength": true}]
#include <unistd.h>

#include <csignal>
#include <iostream>
#include <map>

#include "engine/base/files.h"
#include "engine/base/json.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/content/bundle_builder.h"
#include "support/http_server.h"

class UpdateServer {
public:
    UpdateServer(std::string folder, int port, std::string log, std::string switches)
        : folder(std::move(folder)), log(std::move(log)), switches(std::move(switches)), server(this->folder, port) {
        server.Handle("", [this](const HttpSeen& seen) { return Answer(seen); });
        server.Script("/ip", HttpAnswer{.body = "127.0.0.1"});
    }
    int Port() const { return server.Port(); }
    std::string Address() const { return server.Address(); }

private:
    HttpAnswer Answer(const HttpSeen& seen) {
        HttpAnswer answer = Misbehaviour(seen.path);
        const auto file = engine::SafeJoin(folder, seen.path.substr(std::min<size_t>(1, seen.path.size())));
        const bool there = file && engine::FileExists(*file);
        if (there && !answer.status && seen.path.ends_with(".json"))
            answer.body = engine::Replace(engine::ReadFile(*file).value_or(""), "{server}", server.Address());
        if (!log.empty()) {
            const int status = answer.status ? answer.status : there ? 200 : 404;
            engine::AppendFile(log, engine::Print("{} {} {}\n", server.Count(seen.path), seen.path, status));
        }
        return answer;
    }

    HttpAnswer Misbehaviour(const std::string& path) {
        const auto text = switches.empty() ? std::nullopt : engine::ReadFile(switches);
        if (!text || text->empty()) return {};
        try {
            for (auto& rule : engine::Json::Parse(*text, switches, engine::JsonRules::Written)) {
                const std::string pattern = rule["path"].Text();
                if (!engine::FitsPattern(path, pattern)) continue;
                std::lock_guard guard(lock);
                const auto times = rule["times"].Int(-1);
                if (times >= 0 && used[pattern]++ >= times) continue;
                return {.status = int(rule["status"].Int()),
                        .delay = rule["delay"].Number(),
                        .stallAfter = rule["stallAfter"].Int(-1),
                        .cutAfter = rule["cutAfter"].Int(-1),
                        .noLength = rule["noLength"].Bool()};
            }
        } catch (const engine::JsonError& error) {
            engine::Warn("{}", error.what());
        }
        return {};
    }

    const std::string folder, log, switches;
    std::mutex lock;
    std::map<std::string, int64_t> used;
    HttpServer server;  // last: its threads call the rest
};

int main(int count, char** arguments) {
    std::map<std::string, std::string> options{
        {"--port", "0"}, {"--port-file", ""}, {"--client-address", ""}, {"--log", ""}, {"--switches", ""}};
    std::string folder;
    for (int i = 1; i < count; ++i) {
        const auto option = options.find(arguments[i]);
        if (option == options.end() && folder.empty() && arguments[i][0] != '-') {
            folder = arguments[i];
        } else if (option != options.end() && i + 1 < count) {
            option->second = arguments[++i];
        } else {
            folder.clear();
            break;
        }
    }
    int32_t port = 0;
    if (folder.empty() || !engine::Parse(options["--port"], port) || port < 0 || port > 65535) {
        std::cerr << "updateserver FOLDER [--port N] [--port-file FILE] [--client-address FILE] [--log FILE] "
                     "[--switches FILE]\n";
        return 2;
    }
    std::signal(SIGPIPE, SIG_IGN);
    UpdateServer server(folder, port, options["--log"], options["--switches"]);
    if (!server.Port()) {
        std::cerr << "updateserver: port " << port << " is taken\n";
        return 1;
    }
    std::cout << "port " << server.Port() << std::endl;
    if (!options["--client-address"].empty())
        engine::WriteFile(options["--client-address"], server.Address() + "/cfg/", false);
    if (!options["--port-file"].empty())
        engine::WriteFile(options["--port-file"], std::to_string(server.Port()), false);
    for (;;) pause();
}
