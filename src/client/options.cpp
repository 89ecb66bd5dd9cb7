/*
 * Turns the command line into the fields of Options, from left to right, so the last of two equal
 * options wins. Fields that no word names keep the defaults of the struct. The first wrong word
 * ends the reading with a message, and what was read before it stays set.
 */
#include "client/options.h"

#include "engine/base/text.h"

// The defaults in brackets repeat those in the struct Options and have to change with them.
static const char* help =
    "client [--package DIR] [--data DIR] [--phone FILE] [--size WxH] [--headless] [--develop] [--told FILE]\n"
    "       [--log FILE] [--scene NAME] [--play FILE.lua]\n"
    "  --package DIR   the shipped, read-only package (run-data/package)\n"
    "  --data DIR      what the client keeps (run-data/device); its cache lies beside it\n"
    "  --phone FILE    JSON: what the simulated phone answers, see src/engine/phone/phone.h\n"
    "  --size WxH      size of the picture (1334x750)\n"
    "  --headless      no window\n"
    "  --develop       mistakes are told again at the end; a script's loop that never ends is stopped and told,\n"
    "                  for which all loops take longer\n"
    "  --told FILE     mistakes that the build has told, a line each: they are told again, too\n"
    "  --log FILE      gets all that is said; the terminal keeps warnings, errors, and what scripts print\n"
    "  --scene NAME    begins elsewhere: \"free_walk\" is a sandbox without a server\n"
    "  --play FILE     a Lua file drives the client with a stepped clock, see docs/play.md";

bool Options::Read(int count, char** words, std::string& message) {
    for (int i = 1; i < count; ++i) {
        std::string word = words[i];
        // Points to the field for options that take plain text; null stands for the flags, --size
        // and unknown words.
        std::string* text = word == "--package" ? &package
                            : word == "--data"  ? &data
                            : word == "--phone" ? &phone
                            : word == "--told"  ? &told
                            : word == "--log"   ? &log
                            : word == "--scene" ? &scene
                            : word == "--play"  ? &play
                                                : nullptr;
        if (word == "--headless") {
            headless = true;
        } else if (word == "--develop") {
            develop = true;
        } else if (text || word == "--size") {
            // Steps on to the value, whatever it looks like: "--log --headless" logs to a file
            // called "--headless".
            if (++i == count) return message = engine::Print("{} wants a value\n{}", word, help), false;
            if (text) *text = words[i];
            auto parts = engine::Split(words[i], 'x');
            // "1334x750" splits into two numbers and passes; "1334" has one part, and "10x750" is
            // too narrow, so both are refused.
            if (!text && (parts.size() != 2 || !engine::Parse(parts[0], width) || !engine::Parse(parts[1], height) ||
                          width < 16 || height < 16 || width > 8192 || height > 8192))
                return message = engine::Print("--size wants something like 1334x750, not \"{}\"", words[i]), false;
        } else {
            // Help takes the way of an error: false, with the help text alone as the message.
            return message = word == "--help" ? help : engine::Print("there is no option {}\n{}", word, help), false;
        }
    }
    return true;
}
