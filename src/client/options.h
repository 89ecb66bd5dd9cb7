#pragma once
#include <string>

/// What the command line says.
struct Options {
    std::string package = "run-data/package";  // shipped, read-only
    std::string data = "run-data/device";      // persistent; the cache lies beside it
    std::string phone;                         // JSON: what the phone answers
    std::string scene = "splash";              // the first one
    std::string play;                          // Lua file that drives the client
    std::string told;                          // mistakes that the build has told, a line each
    std::string log;                           // gets all that is said
    int width = 1334, height = 750;
    bool headless = false;
    bool develop = false;  // the scripts are being written: their endless loops are stopped and told

    /// False with a message when the words are off, or when only help was asked for.
    bool Read(int count, char** words, std::string& message);
};
