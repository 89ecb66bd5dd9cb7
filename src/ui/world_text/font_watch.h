#pragma once
#include "engine/script/callback.h"
#include "engine/ui/text.h"

/// Tells who registered when one font's texture was made anew, across scenes. Labels watch their fonts by themselves.
/// Example: CSTempMgr::mInstance->RegFontRebuild([this] { Redraw(); });
class CSTempMgr : public engine::Component {
public:
    using OnTextureRebuildCallback = engine::Callback<void()>;
    static inline engine::Ref<CSTempMgr> mInstance;
    static CSTempMgr* Instance() { return mInstance.Get(); }

    std::vector<OnTextureRebuildCallback> fontRebuildCallBackList;
    engine::Ref<engine::Font> font;

    void RegFontRebuild(const OnTextureRebuildCallback& callback);
    void UnRegFontRebuild(const OnTextureRebuildCallback& callback);
    void OnFontRebuildCallBack(engine::Font* rebuilt);
    /// Ends the materials that the labels share; they make new ones.
    static void Clear();

    void WhenCreated() override;
    void WhenDestroyed() override;

private:
    int listener_ = 0;
};
