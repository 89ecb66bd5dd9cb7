#include "engine/scene/play_calls.h"

#include <algorithm>
#include <cmath>

#include "engine/audio/audio.h"
#include "engine/audio/mixer.h"
#include "engine/base/files.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/script/interpreter.h"

/// What the player hears, for play files: `record()` begins; `recorded("FILE.wav")` answers how loud it was and how
/// loud at most, in decibels below the loudest (-120: silence), and writes the file when one is named.
namespace engine {
namespace {
std::vector<float> taken;

std::string WaveFile(const std::vector<float>& samples) {
    std::string bytes;
    auto number = [&](uint32_t value, int size) {
        for (int i = 0; i < size; ++i) bytes += char(value >> (8 * i));
    };
    auto length = uint32_t(samples.size() * 2);
    bytes += "RIFF", number(36 + length, 4), bytes += "WAVEfmt ", number(16, 4);
    number(1, 2), number(2, 2), number(Mixer::rate, 4), number(Mixer::rate * 4, 4), number(4, 2), number(16, 2);
    bytes += "data", number(length, 4);
    for (float sample : samples) number(uint16_t(int16_t(std::clamp(sample, -1.0f, 1.0f) * 32767)), 2);
    return bytes;
}
int Record(lua_State* L) {
    return detail::Guarded(L, [] {
        taken.clear();
        World::Current().Get<Audio>().Listen(
            [](const float* samples, size_t frames) { taken.insert(taken.end(), samples, samples + 2 * frames); });
        return 0;
    });
}
int Recorded(lua_State* L) {
    return detail::Guarded(L, [L] {
        World::Current().Get<Audio>().Listen(nullptr);
        if (auto file = Read<std::string>(L, 1); !file.empty() && !WriteFile(file, WaveFile(taken)))
            throw ScriptError("can't write " + file);
        double sum = 1e-12, peak = 1e-6;
        for (float sample : taken)
            sum += double(sample) * double(sample), peak = std::max(peak, double(std::abs(sample)));
        lua_pushnumber(L, 10 * std::log10(sum / double(std::max<size_t>(1, taken.size()))));
        lua_pushnumber(L, 20 * std::log10(peak));
        return 2;
    });
}
}  // namespace

PLAY_CALLS(lua, world) {
    lua_pushcfunction(lua.State(), &Record);
    lua_setglobal(lua.State(), "record");
    lua_pushcfunction(lua.State(), &Recorded);
    lua_setglobal(lua.State(), "recorded");
}
}  // namespace engine
