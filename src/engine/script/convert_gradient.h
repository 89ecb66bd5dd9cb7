#pragma once
#include "engine/base/curve.h"
#include "engine/script/convert.h"

/// Gradients as fields. Files hold them as curve.h tells; scripts see a list of {time, r, g, b, a}.
namespace engine {

template <>
struct Convert<Gradient> {
    static const char* Name() { return "gradient"; }
    static void Push(lua_State* L, const Gradient& value) {
        std::vector<std::vector<float>> list;
        for (auto& key : value.colors) {
            Color c = value.Evaluate(key.time);
            list.push_back({key.time, c.r, c.g, c.b, c.a});
        }
        Convert<std::vector<std::vector<float>>>::Push(L, list);
    }
    static Gradient Read(lua_State* L, int index) {
        Gradient gradient;
        for (auto& key : Convert<std::vector<std::vector<float>>>::Read(L, index)) {
            auto part = [&](size_t i) { return i < key.size() ? key[i] : i ? 1.0f : 0.0f; };
            gradient.colors.push_back({part(0), {part(1), part(2), part(3)}});
            gradient.alphas.push_back({part(0), part(4)});
        }
        return gradient;
    }
    static bool Matches(lua_State* L, int index) { return lua_istable(L, index); }
    static Json ToJson(const Gradient& value, References&) { return value.Write(); }
    static void FromJson(const Json& json, Gradient& value, References&) { value = Gradient::Read(json); }
};
}  // namespace engine
