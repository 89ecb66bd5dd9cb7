#pragma once
#include <map>

#include "engine/base/curve.h"
#include "engine/graphics/material.h"
#include "engine/script/callback.h"
#include "ui/world_text/quad_mesh.h"

/// Numbers that fly up in the world where a blow lands. Their characters are sprites of one picture; a style says how
/// they move, grow and fade. At the end the label goes back to the pool that it came from.
///
///     local label = object:GetComponent(CSSpriteDamageLabel)
///     label:StartPlay(1, "128", 0, 1.6, 0, 1, 0, 1, 0)     -- style, text, offset, scale, seconds less, x and z rate
///
/// Styles are assets:
///     {"type": "CSDamageStyleConfig", "styles": [{"atlas": "pictures/fight/digits.asset", "DurationTime": 1,
///      "AlphaCurve": [[0, 1], [1, 0]], "ScaleCurve": 1, "MoveCurve": [[0, 0], [1, 100]]}]}
/// Threads: main thread.

/// Sprites of one texture, by name.
class CSSpriteAtlas : public engine::Asset {
public:
    using Sprite = engine::Sprite;
    std::vector<engine::Ref<Sprite>> spriteList;

    /// After a change of the list.
    void UpdateData();
    Sprite* GetSprite(const std::string& spriteName);
    virtual void UpdateDataChar() {}
    virtual Sprite* GetSpriteChar(char32_t character) { return nullptr; }
    virtual engine::Texture* MainTexture();

private:
    std::map<std::string, engine::Ref<Sprite>> spriteDic;
    bool known_ = false;
};

/// By the first character of each name. In place of the list it may have a picture with all characters side by side,
/// each in a cell as wide as the others: {"type": "CSSpriteAtlasChar", "picture": "digits.png", "characters": "0123"}
class CSSpriteAtlasChar : public CSSpriteAtlas {
public:
    engine::Ref<engine::Texture> picture;
    std::string characters;
    float pixelsPerUnit = 100;

    void UpdateDataChar() override;
    Sprite* GetSpriteChar(char32_t character) override;
    engine::Texture* MainTexture() override;

private:
    void CutPicture();
    std::map<char32_t, engine::Ref<Sprite>> spriteCharDic;
    bool knownChars_ = false;
};

/// Times in seconds; ways in hundredths of a metre.
struct CSDamageStyle {
    engine::Ref<CSSpriteAtlas> atlas;
    engine::Curve AlphaCurve, ScaleCurve, MoveCurve;  // up
    engine::Curve MoveCurveX, MoveCurveZ;             // only with keys
    float OffsetX = 0, OffsetY = 0, OffsetZ = 0, InitScale = 1.2f;
    float GapTime = 0;  // this and the next two are the scripts' own
    int32_t SpriteGap = 0, AlignType = 0;
    float DurationTime = 3;
};
class CSDamageStyleConfig : public engine::Asset {
public:
    std::vector<CSDamageStyle> styles;
};

class CSSpriteDamageLabel : public engine::Component {
public:
    using vec3 = engine::vec3;
    engine::Ref<engine::Material> mat;  // from the first number on a copy of its own
    bool isCanFill = false;             // waits for the next frame
    std::string mHeadText;              // the scripts' own
    engine::Ref<CSDamageStyleConfig> style;
    int32_t mType = 0;
    std::string mText;
    engine::Color mColor;
    int32_t mAnchor = 1;  // 0 its middle at the origin, 2 its right edge, else its left edge
    float spaceX = 0;
    float totalWidth = 0;
    bool playing = false, stop = false;
    float currentDurationTime = 0, currentRate = 1;
    engine::Ref<engine::SceneObject> root;  // goes back to the pool in the place of its own object
    float xDirectRate = 1, zDirectRate = 0;

    static inline engine::Callback<void(engine::SceneObject*)> Recycle;  // set at the start; none: they are destroyed
    static inline bool isReleaseOther = true;

    void StartPlay(int32_t type, const std::string& text, vec3 offset, float scaleRatio, float offsetTime, float xRate,
                   float zRate);
    void StartPlay(int32_t type, const std::string& text, float x, float y, float z, float scaleRatio, float offsetTime,
                   float xRate, float zRate) {
        StartPlay(type, text, vec3(x, y, z), scaleRatio, offsetTime, xRate, zRate);
    }
    void Fill();

    const std::string& HeadText() const { return mHeadText; }
    void SetHeadText(const std::string& text) { Change(mHeadText, text); }
    int32_t Type() const { return mType; }
    void SetType(int32_t type) { Change(mType, type); }
    const std::string& Text() const { return mText; }
    void SetText(const std::string& text) { Change(mText, text); }
    engine::Color GetColor() const { return mColor; }
    void SetColor(engine::Color color) { Change(mColor, color); }
    int32_t Anchor() const { return mAnchor; }
    void SetAnchor(int32_t anchor) { Change(mAnchor, anchor); }
    float SpaceX() const { return spaceX; }
    void SetSpaceX(float space) { Change(spaceX, space); }

    void WhenStarted() override { Fill(); }
    void EachFrame(float seconds) override;
    void WhenEnded() override;

protected:
    /// Where it is after so many seconds, in hundredths of a metre.
    virtual vec3 Way(const CSDamageStyle& now, float time) const;
    /// The end of its flight, in each frame from then on.
    virtual void HandBack();

private:
    template <class T>
    void Change(T& field, const T& value) {
        if (field != value) field = value, isCanFill = true;
    }
    const CSDamageStyle* StyleAt(int32_t type) const;
    void Move(const CSDamageStyle& now);

    engine::Ref<engine::MeshRenderer> mMeshDrawer;
    QuadMesh quads_;
    int32_t curStyle_ = -1;
    double m_fStartTime = 0;
    float _scaleRatio = 1, _offsetTime = 0;
    vec3 selfOffset{0};
    bool _inited = false, handedBack_ = false;
};
