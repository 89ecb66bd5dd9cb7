/*
 * Passes the engine's notice of a rebuilt font texture on to registered callbacks, if it concerns
 * the one watched font. Creation publishes the instance and attaches the engine listener, and
 * destruction detaches it.
 */
#include "ui/world_text/font_watch.h"

#include "core/game_log.h"
#include "core/utility/format.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"
#include "ui/world_text/outline_label.h"

using ZQ::Utility::GameLog;

void CSTempMgr::RegFontRebuild(const OnTextureRebuildCallback& callback) {
    GameLog::Log("RegFontRebuild--------------------------------------------------------------------");
    fontRebuildCallBackList.push_back(callback);
}
void CSTempMgr::UnRegFontRebuild(const OnTextureRebuildCallback& callback) {
    // Removes the first equal entry only, so a callback that was registered twice needs two calls;
    // an unknown one is ignored.
    auto found = std::find(fontRebuildCallBackList.begin(), fontRebuildCallBackList.end(), callback);
    if (found != fontRebuildCallBackList.end()) fontRebuildCallBackList.erase(found);
}
void CSTempMgr::OnFontRebuildCallBack(engine::Font* rebuilt) {
    if (!rebuilt || font != rebuilt) return;
    GameLog::Log(ZQ::Utility::Format(
        "{0}2 OnFontRebuildCallBack-------------------------------------------------------------------- Count = {1}",
        rebuilt->name, fontRebuildCallBackList.size()));
    // Walks a copy, so a callback may register or unregister during the round. One removed
    // meanwhile is still called this time.
    for (auto& callback : std::vector(fontRebuildCallBackList)) callback();
}
void CSTempMgr::Clear() {
    CSOutlineLabel::Clear();
}

void CSTempMgr::WhenCreated() {
    GameLog::LogError("RegForRebuild0Awake");
    mInstance = this;
    Owner().KeepAcrossScenes();
    // The font must be set by now for listening to start; otherwise listener_ stays 0 and nothing
    // is detached later.
    if (font)
        listener_ =
            engine::Font::AddRebuiltListener([this](engine::Font& rebuilt) { OnFontRebuildCallBack(&rebuilt); });
}
void CSTempMgr::WhenDestroyed() {
    // The listener captures this object and must not outlive it.
    if (listener_) engine::Font::RemoveRebuiltListener(listener_);
}

DESCRIBE(CSTempMgr) {
    type.Base<engine::Component>();
    type.Summary("Tells when a font's texture was made anew.");
    type.Fields<&CSTempMgr::font>();
    type.StaticProperty<&CSTempMgr::Instance>("Instance");
    type.Methods<&CSTempMgr::RegFontRebuild, &CSTempMgr::UnRegFontRebuild, &CSTempMgr::OnFontRebuildCallBack>();
    type.Statics<&CSTempMgr::Clear>();
}

GROWS(CSTempMgr::fontRebuildCallBackList);
