#include "engine/audio/sound_card.h"

#include <SDL.h>
#include <dlfcn.h>

#include <utility>

#include "engine/audio/mixer.h"
#include "engine/base/log_terminal.h"

namespace engine {

static void SayNothing(const char*, int, const char*, int, const char*, ...) {}

/// ALSA prints eight lines each time that it finds no card.
static void SilenceAlsa() {
    void* library = dlopen("libasound.so.2", RTLD_LAZY | RTLD_NOLOAD);  // SDL has loaded it, if it is there
    if (!library) return;
    if (auto set = reinterpret_cast<int (*)(decltype(&SayNothing))>(dlsym(library, "snd_lib_error_set_handler")))
        set(&SayNothing);
    dlclose(library);
}

SoundCard::~SoundCard() {
    Close();
}
void SoundCard::Close() {
    if (device_) SDL_CloseAudioDevice(device_);
    device_ = 0;
}

void SoundCard::Fill(void* card, uint8_t* out, int bytes) {
    auto& self = *static_cast<SoundCard*>(card);
    self.mixer_.Mix(reinterpret_cast<float*>(out), size_t(bytes) / sizeof(float) / 2, false);
    ++self.calls_;
}

bool SoundCard::Mixes(float seconds) {
    if (!wanted_) return false;
    if (device_) {
        int calls = calls_;
        silent_ = calls == seen_ ? silent_ + seconds : 0;
        seen_ = calls;
        // The library goes on asking for samples when the card has gone, and drops them.
        if (silent_ < 1 && SDL_GetAudioDeviceStatus(device_) == SDL_AUDIO_PLAYING) return true;
        Warn("the sound card doesn't answer any more; looking for another");
        Close();
        next_ = 0;
    }
    next_ -= seconds;
    if (next_ > 0) return false;
    next_ = 2;
    silent_ = 0;
    const bool ready = SDL_WasInit(SDL_INIT_AUDIO) || SDL_InitSubSystem(SDL_INIT_AUDIO) == 0;
    SilenceAlsa();
    SDL_AudioSpec spec{};
    spec.freq = Mixer::rate, spec.format = AUDIO_F32SYS, spec.channels = 2, spec.samples = 1024;
    spec.callback = &SoundCard::Fill, spec.userdata = this;
    device_ = ready ? SDL_OpenAudioDevice(nullptr, 0, &spec, nullptr, 0) : 0;
    if (device_) SDL_PauseAudioDevice(device_, 0);
    if (!device_ && !std::exchange(missed_, true))
        TellTerminal(LogLevel::Info, "There is no sound card: the game is silent until one is there.");
    return device_ != 0;
}
}  // namespace engine
