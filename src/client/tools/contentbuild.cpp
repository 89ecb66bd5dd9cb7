/*
 * Command line for three jobs of the bundle builder: making a package, making an update between
 * two packages, and publishing one to a server's folder. main gathers options and places in one
 * pass, checks how many places the job needs, and hands them on. Wrong usage ends with 2, a failed
 * job with 1.
 */
#include <unistd.h>

#include <cstdio>
#include <string>
#include <vector>

#include "engine/base/files.h"
#include "engine/base/text.h"
#include "engine/content/bundle_builder.h"

namespace {
constexpr auto usage = R"(contentbuild [BELOW...] CONTENT PACKAGE [--jobs N]
    makes a package from a folder of sources; only what changed since the last time. CONTENT lies over the folders
    BELOW: a file of its own replaces theirs with the same path, and an empty one takes it away
contentbuild --patch OLD NEW OUT [--build NAME --version N]
    makes the update server's tree that brings clients of the package OLD (or an older one) to the package NEW;
    OUT is what the server shows as MAIN-URL/VERSION-FOLDER/BUILD/. --build makes a whole patch for base packages too
contentbuild --publish PACKAGE NEW SERVER [--address URL]
    brings the update server's folder SERVER from the shipped PACKAGE to the newest one, under the next version.
    URL is where a plain web server shows that folder; without it the sample server puts its own address in
See src/engine/content/bundle_builder.h for bundles.json and for what is in a package.
)";
}

int main(int count, char** arguments) {
    std::vector<std::string> places;
    // Stays as it is when no --address is given, and goes into the update in this form.
    std::string address = "{server}";
    engine::BuildOptions options;
    engine::UpdateOptions update;
    bool patch = false, publish = false;
    for (int i = 1; i < count; ++i) {
        std::string argument = arguments[i];
        int32_t number = 0;
        // These take the next word as their value. An option added below that needs one must be
        // listed here, too, or its value counts as a place.
        bool valued =
            argument == "--jobs" || argument == "--build" || argument == "--version" || argument == "--address";
        if (valued && i + 1 == count) return std::fprintf(stderr, "%s needs a value\n%s", argument.c_str(), usage), 2;
        std::string value = valued ? arguments[++i] : "";
        // Refuses negative numbers before the cast to unsigned below, which would turn -1 into
        // 4294967295 jobs.
        if ((argument == "--jobs" || argument == "--version") && (!engine::Parse(value, number) || number < 0))
            return std::fprintf(stderr, "%s needs a number, not \"%s\"\n", argument.c_str(), value.c_str()), 2;
        if (argument == "--patch")
            patch = true;
        else if (argument == "--publish")
            publish = true;
        else if (argument == "--jobs")
            options.jobs = static_cast<unsigned>(number);
        else if (argument == "--build")
            update.build = value;
        else if (argument == "--version")
            update.version = number;
        else if (argument == "--address")
            address = value;
        else if (argument.starts_with("--"))
            return std::fprintf(stderr, "%s", usage), argument == "--help" ? 0 : 2;
        else
            places.push_back(argument);
    }
    // An update needs exactly three places; a package needs two or more, as any number of folders
    // may lie below.
    if (patch || publish ? places.size() != 3 : places.size() < 2) return std::fprintf(stderr, "%s", usage), 2;
    if (patch || publish) {
        std::string error;
        // With both flags, --publish wins. The address matters to publishing alone, --build and
        // --version to the patch alone.
        if (publish ? engine::PublishUpdate(places[0], places[1], places[2], address, error)
                    : engine::BuildUpdate(places[0], places[1], places[2], update, error))
            return 0;
        return std::fprintf(stderr, "%s\n", error.c_str()), 1;
    }

    // Progress rewrites one line with control codes, which would litter a file or pipe. The last
    // step wipes the line, so that the warnings start on a clean one.
    bool terminal = isatty(STDERR_FILENO);
    options.progress = [&](size_t done, size_t total, const std::string& bundle) {
        if (terminal)
            std::fprintf(stderr, "\r\033[K%zu of %zu  %s%s", done, total, bundle.c_str(),
                         done == total ? "\r\033[K" : "");
    };
    // The last two places are content and package, those before them lie below: "base extra game
    // out" builds "out" from "game" over "base" and "extra".
    const std::string package = places.back(), content = places[places.size() - 2];
    options.below.assign(places.begin(), places.end() - 2);
    options.firstScript = "main.lua";
    auto report = engine::BuildPackage(content, package, options);
    for (auto& warning : report.warnings) std::fprintf(stderr, "warning: %s\n", warning.c_str());
    // Written without warnings as well, so that those of an earlier build aren't told again.
    engine::WriteFile(package + "/.build/warnings", engine::Join(report.warnings, "\n"), false);  // for client --told
    for (auto& error : report.errors) std::fprintf(stderr, "error: %s\n", error.c_str());
    std::printf("%zu bundles, %zu made, %zu removed, %zu errors\n", report.bundles, report.made, report.removed,
                report.errors.size());
    // Warnings alone leave the exit code at 0.
    return report.errors.empty() ? 0 : 1;
}
