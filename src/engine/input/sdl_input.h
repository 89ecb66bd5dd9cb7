#pragma once
#include <functional>
#include <string>
#include <vector>

/// Hands the window's events on to the input. The window's pixels are scaled to those of the picture shown in it.
/// Example: while (SDL_PollEvent(&event)) FeedWindowEvent(input, event, {graphics.Width(), graphics.Height()});
union SDL_Event;

namespace engine {
class Input;
struct PictureSize {
    int width = 0, height = 0;
};
/// What keys are called, "space" and "left shift", beside those that are called by the letter on them.
const std::vector<std::string>& KeyNames();
/// False when it was no input.
bool FeedWindowEvent(Input& input, const SDL_Event& event, PictureSize picture);
/// Text goes to and comes from the system's clipboard. The input method is on while a text is written, and opens its
/// list beside it; otherwise keys are keys. `picture` answers the size of what the window shows.
void UseWindowText(Input& input, std::function<PictureSize()> picture);
}  // namespace engine
