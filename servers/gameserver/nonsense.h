#pragma once
#include <random>
#include <string>
#include <utility>
#include <vector>

#include "world.pb.h"

/// What a server says that has lost its mind: messages of all sorts that world.proto has for players, whose fields have
/// nothing to do with each other, of beings that are there, that never were, and of nobody; some are cut off.
class Nonsense {
public:
    Nonsense();
    std::pair<world::Code, std::string> Next(const std::vector<uint64_t>& beings);

private:
    void Fill(google::protobuf::Message& message, const std::vector<uint64_t>& beings);
    size_t Chance(size_t count) { return random_() % count; }
    std::mt19937 random_{1};
    std::vector<std::pair<world::Code, const google::protobuf::Message*>> kinds_;
};
