/*
 * Builds a canvas with a red strip at the top of the screen and writes warnings into its label.
 * The label in `shown` links the calls: while it is there, Show adds to its text, otherwise it
 * builds everything anew. A tap on the strip takes the whole tree down.
 */
#include "core/notice.h"

#include "engine/base/log.h"
#include "engine/content/bundle.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"

namespace ZQ::Core {

void Notice::Show(const std::string& text) {
    engine::World& world = engine::World::Current();
    static engine::Ref<engine::Text> shown;
    // A text that is part of what is shown isn't logged again either: after "Init.scene:7: a comma
    // is missing", a bare "a comma is missing" changes nothing.
    if (shown && shown->GetText().find(text) != std::string::npos) return;
    engine::Warn("{}", text);
    // New text goes on top, so the closing hint stays the last line.
    if (shown) return shown->SetText(text + "\n" + shown->GetText());
    engine::SceneObject* home = world.NewObject("Notice", nullptr, true);
    home->KeepAcrossScenes();
    home->AddComponent<engine::Canvas>()->SetSortingOrder(32000);
    home->AddComponent<engine::CanvasScaler>();

    engine::SceneObject* strip = world.NewObject("Strip", home, true);
    engine::RectTransform& place = *strip->Rectangle();
    place.SetAnchorMin({0, 1}), place.SetAnchorMax({1, 1}), place.SetPivot({0.5f, 1});
    place.SetAnchoredPosition({0, 0}), place.SetSizeDelta({0, 130});
    strip->AddComponent<engine::Image>()->SetColor({0.55f, 0.08f, 0.08f, 0.94f});
    strip->AddComponent<Notice>();

    engine::SceneObject* label = world.NewObject("Text", strip, true);
    label->Rectangle()->Stretch();
    label->Rectangle()->SetSizeDelta({-32, -12});
    shown = label->AddComponent<engine::Text>();
    if (!shown->GetFont())
        shown->SetFont(engine::Resources::Load<engine::Font>("Fonts/default"));  // none has been set yet
    shown->SetAlignment(engine::TextAnchor::MiddleCenter);
    shown->SetColor({1, 1, 1, 1});
    shown->SetBestFit(true), shown->SetMinSize(12), shown->SetMaxSize(24);
    shown->SetText(text + "\n(Tap to close)");
}

void Notice::OnPointerClick(engine::PointerEventData&) {
    // The parent is the canvas object; it is kept across scenes and would stay behind if only the
    // strip went.
    Destroy(Owner().Parent());
}

DESCRIBE(Notice) {
    type.Base<engine::Component>();
}
}  // namespace ZQ::Core
