#include "engine/input/sdl_input.h"

#include <SDL2/SDL.h>

#include <cctype>

#include "engine/input/input.h"

namespace engine {

static vec2 FromWindow(uint32_t windowId, float x, float y, PictureSize picture) {
    int width = picture.width, height = picture.height;
    if (SDL_Window* window = SDL_GetWindowFromID(windowId)) SDL_GetWindowSize(window, &width, &height);
    if (width < 1 || height < 1) return vec2(0);
    return {(x + 0.5f) * float(picture.width) / float(width),
            (float(height) - y - 0.5f) * float(picture.height) / float(height)};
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
            return true;
        }
        case SDL_TEXTINPUT:
            input.FeedText(event.text.text);
            return true;
        default:
            return false;
    }
}

void UseWindowClipboard(Input& input) {
    input.readClipboard = [] {
        char* text = SDL_GetClipboardText();
        std::string copy = text ? text : "";
        SDL_free(text);
        return copy;
    };
    input.writeClipboard = [](const std::string& text) { SDL_SetClipboardText(text.c_str()); };
}
}  // namespace engine
