#include "engine/input/sdl_input.h"

#include <SDL2/SDL.h>

#include <algorithm>
#include <cctype>

#include "engine/base/text.h"
#include "engine/input/input.h"

namespace engine {

static vec2 FromWindow(uint32_t windowId, float x, float y, PictureSize picture) {
    int width = picture.width, height = picture.height;
    if (SDL_Window* window = SDL_GetWindowFromID(windowId)) SDL_GetWindowSize(window, &width, &height);
    if (width < 1 || height < 1) return vec2(0);
    return {(x + 0.5f) * float(picture.width) / float(width),
            (float(height) - y - 0.5f) * float(picture.height) / float(height)};
}

const std::vector<std::string>& KeyNames() {
    static const std::vector<std::string> names = [] {
        std::vector<std::string> all;
        for (int code = 0; code < SDL_NUM_SCANCODES; ++code)
            if (std::string name = ToLower(SDL_GetScancodeName(SDL_Scancode(code))); !name.empty())
                all.push_back(std::move(name));
        return all;
    }();
    return names;
}

/// What a key writes while no text is edited: the window tells none then, but a field may be about to open.
static std::string LetterOf(const SDL_KeyboardEvent& event) {
    const SDL_Keycode letter = event.keysym.sym;
    const bool shift = event.keysym.mod & KMOD_SHIFT, ascii = letter >= 'a' && letter <= 'z';
    if (SDL_IsTextInputActive() || event.repeat || event.keysym.mod & (KMOD_CTRL | KMOD_ALT | KMOD_GUI) ||
        letter < ' ' || letter >= SDLK_SCANCODE_MASK || (shift && !ascii))  // other keys differ from country to country
        return "";
    std::string text;
    AppendCodePoint(text, char32_t(shift ? letter - 'a' + 'A' : letter));
    return text;
}

bool FeedWindowEvent(Input& input, const SDL_Event& event, PictureSize picture) {
    switch (event.type) {
        case SDL_MOUSEMOTION:
            if (event.motion.which == SDL_TOUCH_MOUSEID) return false;  // its touch comes, too
            input.FeedMouse(FromWindow(event.motion.windowID, float(event.motion.x), float(event.motion.y), picture));
            return true;
        case SDL_MOUSEBUTTONDOWN:
        case SDL_MOUSEBUTTONUP: {
            if (event.button.which == SDL_TOUCH_MOUSEID) return false;
            int button = event.button.button == SDL_BUTTON_LEFT     ? 0
                         : event.button.button == SDL_BUTTON_RIGHT  ? 1
                         : event.button.button == SDL_BUTTON_MIDDLE ? 2
                                                                    : event.button.button - 1;
            input.FeedMouse(FromWindow(event.button.windowID, float(event.button.x), float(event.button.y), picture));
            input.FeedButton(button, event.type == SDL_MOUSEBUTTONDOWN);
            return true;
        }
        case SDL_MOUSEWHEEL:
            input.FeedWheel({float(event.wheel.x), float(event.wheel.y)});
            return true;
        case SDL_FINGERDOWN:
        case SDL_FINGERMOTION:
        case SDL_FINGERUP: {
            vec2 position(event.tfinger.x * float(picture.width), (1 - event.tfinger.y) * float(picture.height));
            TouchPhase phase = event.type == SDL_FINGERDOWN ? TouchPhase::Began
                               : event.type == SDL_FINGERUP ? TouchPhase::Ended
                                                            : TouchPhase::Moved;
            input.FeedTouch(int(event.tfinger.fingerId), phase, position);
            return true;
        }
        case SDL_KEYDOWN:
        case SDL_KEYUP: {
            std::string key = SDL_GetKeyName(event.key.keysym.sym);
            for (char& c : key) c = char(std::tolower(static_cast<unsigned char>(c)));
            if (event.key.keysym.sym == SDLK_AC_BACK) key = "escape";  // a phone's back key
            if (!key.empty()) input.FeedKey(key, event.type == SDL_KEYDOWN);
            if (event.type == SDL_KEYDOWN) input.FeedText(LetterOf(event.key));
            return true;
        }
        case SDL_TEXTINPUT:
            input.FeedText(event.text.text);
            return true;
        default:
            return false;
    }
}

void UseWindowText(Input& input, std::function<PictureSize()> picture) {
    input.readClipboard = [] {
        char* text = SDL_GetClipboardText();
        std::string copy = text ? text : "";
        SDL_free(text);
        return copy;
    };
    input.writeClipboard = [](const std::string& text) { SDL_SetClipboardText(text.c_str()); };
    input.editText = [picture = std::move(picture)](const Rect* place) {
        if (!place) return SDL_StopTextInput();
        PictureSize size = picture();
        int width = size.width, height = size.height;
        if (SDL_Window* window = SDL_GetKeyboardFocus()) SDL_GetWindowSize(window, &width, &height);
        vec2 scale(float(width) / float(std::max(size.width, 1)), float(height) / float(std::max(size.height, 1)));
        SDL_Rect rect{int(place->x * scale.x), int(float(height) - (place->y + place->height) * scale.y),
                      int(place->width * scale.x), int(place->height * scale.y)};
        SDL_SetTextInputRect(&rect);
        SDL_StartTextInput();
    };
    SDL_StopTextInput();  // it is on when a window opens
}
}  // namespace engine
