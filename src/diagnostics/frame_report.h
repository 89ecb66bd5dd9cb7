#pragma once
#include <string>

#include "engine/base/json.h"

/// Reads a file of samples (engine/base/frame_samples.h) and tells in plain lines which frames were the slowest and
/// what they were spent on: below each frame, what took a tenth of it or more, in the order in which it happened.
/// Threads: any.
/// Example: std::puts(FrameReport(engine::Json::Parse(text, file), 5).c_str());
std::string FrameReport(const engine::Json& trace, size_t frames);
