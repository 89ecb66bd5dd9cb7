#pragma once
#include "ui/world_text/sprite_damage_label.h"

/// A damage number to try styles out with: it flies straight up, and at the end it is only switched off, with its text.
/// Example: label->StartPlay(0, "128", {0, 1.6f, 0}, 1, 0);
class DamageLabelTest final : public CSSpriteDamageLabel {
public:
    static inline engine::Callback<void(engine::SceneObject*)>
        Recycle;  // gets the object in place of the switching off

    void StartPlay(int32_t type, const std::string& text, vec3 offset, float scaleRatio, float offsetTime) {
        CSSpriteDamageLabel::StartPlay(type, text, offset, scaleRatio, offsetTime, 1, 0);
    }
    void StartPlay(int32_t type, const std::string& text, float x, float y, float z, float scaleRatio,
                   float offsetTime) {
        StartPlay(type, text, vec3(x, y, z), scaleRatio, offsetTime);
    }

private:
    vec3 Way(const CSDamageStyle& now, float time) const override;
    void HandBack() override;
};
