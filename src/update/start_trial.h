#pragma once

/// Whether the last start brought its player into the game. One that didn't may have met damaged files on the device: the
/// next one compares digests, which takes time, and what is broken is unpacked or fetched again.
/// Threads: main thread.
/// Example: if (StartTrial::LastOneFailed() && AreDamaged()) ...
namespace ZQ::Mgr {

struct StartTrial {
    static void Begin();  // the scripts are about to start
    static void End();    // there is a game to see
    static void Fail();   // whatever comes: a damaged file was met
    static bool LastOneFailed();
};
}  // namespace ZQ::Mgr
