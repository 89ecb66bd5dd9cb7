#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/script/callback.h"
#include "engine/ui/event_data.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"

/// A text with pictures, links and underlines in it:
///     <#emoji/10:3^30^1.5>            a picture: atlas, first sprite and number of frames, size, width as a part of it
///     <a=item_1001>[Sword]</a>        a link; a click tells its key, a click beside all links an empty one
///     <uline color=#00FF00>text</uline>
/// The scripts find the sprites. Each picture is an image below the text; images that are not needed wait at scale 0.
/// Example:
///     chat->customGetSprite = [](std::string name, std::optional<std::string> atlas) { return Find(atlas, name); };
///     chat->onHrefClick.Add([](std::string key) { ... });
///     chat->SetText("你好 <#smile>");
class RichText : public engine::Text,
                 public engine::IPointerDown,
                 public engine::IPointerUp,
                 public engine::IPointerClick {
public:
    using Atlas = std::optional<std::string>;  // none: the markup named none
    using CustomAddAtlas = engine::Callback<void(Atlas atlas)>;
    using CustomGetSprite = engine::Callback<engine::Sprite*(std::string name, Atlas atlas)>;
    using CustomClearAtlas = engine::Callback<void(Atlas)>;

    CustomAddAtlas customAddAtlas;  // once for each atlas, before the first sprite is taken from it
    CustomGetSprite customGetSprite;
    CustomClearAtlas customClearAtlas;     // for each of them at the end
    float offsetPosX = 0, offsetPosY = 0;  // of all pictures
    float textOffsetPosY = 0;              // of the text beside them
    bool isUseFontSizeHeight = false;      // pictures stand half a font size above the line, whatever their own is
    engine::Event<std::string> onHrefClick;

    std::vector<engine::Image*> GetImagesPool() const;
    /// Rewrites the markup at once; the mesh follows before drawing.
    void SetVerticesDirty() override;

    void OnPointerDown(engine::PointerEventData&) override {}
    void OnPointerUp(engine::PointerEventData&) override {}
    void OnPointerClick(engine::PointerEventData& data) override;
    void EachFrame(float seconds) override;
    void WhenDestroyed() override;

    static std::optional<glm::u8vec4> HexToColor(const std::string& text);

protected:
    const std::string& DrawnText() const override { return m_OutputText; }
    void FillMesh(engine::UiMesh& mesh) override;

private:
    struct Piece {                         // of the text, with where it lies
        int startIndex = 0, endIndex = 0;  // vertices: 4 x the first character, 4 x the one behind the last - 1
        std::vector<engine::Rect> boxes;
    };
    struct HrefInfo : Piece {
        std::string name;
    };
    struct UnderlineInfo : Piece {
        std::optional<glm::u8vec4> color;
    };
    struct Animation {
        std::vector<engine::Ref<engine::Sprite>> frames;
        int index = 0;
    };

    std::string GetOutputText(const std::string& text);
    void UpdateQuadImage();
    engine::Image* ImageAt(size_t number);
    engine::Sprite* GetSprite(const std::string& name, const Atlas& atlas);
    std::vector<engine::Ref<engine::Sprite>> GetSpritesList(const std::string& name, int frames, const Atlas& atlas);
    void PlaceImages(engine::UiMesh& mesh);
    template <class F>
    void Measure(const engine::UiMesh& mesh, Piece& piece, bool all, F&& breaks) const;
    void AddUnderlineQuad(engine::UiMesh& mesh, const engine::UiVertex* sample, engine::vec2 start, engine::vec2 end,
                          const std::optional<glm::u8vec4>& color) const;

    std::vector<engine::Ref<engine::Image>> m_ImagesPool;  // in the order of the text
    std::vector<int> m_ImagesVertexIndex;                  // the last vertex of each picture's placeholder
    std::vector<bool> imagesCut_;                          // those whose line is not shown
    std::map<int, Animation> m_ImageSprites;
    std::vector<HrefInfo> m_HrefInfos;
    std::vector<UnderlineInfo> m_UnderlineInfos;
    std::string m_OutputText;
    std::vector<Atlas> initFlags;  // atlases that were announced
    float fTime = 0;
    int rewrites_ = 0;  // tells whether a callback changed the text meanwhile
};
