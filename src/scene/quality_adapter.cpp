/*
 * Shows or hides lists of scene objects according to a stored performance level. SetQuality turns
 * the level into a queue, operateDic, and the routine Switch works through it over several frames;
 * a new call stops the running routine and builds the queue afresh. WhenEnabled starts this from
 * the preference, and RefreshAllImmediatelyAdapter repeats it for the adapters that registered at
 * creation. LoginSceneQuality has no queue and switches its objects directly in the call.
 */
#include "scene/quality_adapter.h"

#include <algorithm>

#include "core/utility/prefs_util.h"
#include "engine/base/log.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

int GraphicQualityAdapter::graphicQuality() {
    // Without a stored preference the level is 1, which SetQuality treats as show everything.
    return ZQ::Utility::PrefsUtil::GetInt("performanceLevel", 1);
}
void GraphicQualityAdapter::RefreshAllImmediatelyAdapter() {
    int level = graphicQuality();
    for (auto* adapter : std::vector(immediatelyAdapterSet)) adapter->SetQuality(level);
}

void GraphicQualityAdapter::SetQuality(int level) {
    // The old routine has to stop before the queue is cleared, as it walks operateDic by index
    // across frames.
    if (switching_) switching_->Stop();
    switching_ = nullptr;
    operateDic.clear();
    switch (level) {
        case 3:
            EnableObjectList(middleHideGoList, false);
            EnableObjectList(lowHideGoList, true);
            EnableObjectList(lowestHideGoList, true);
            break;
        case 4:
            EnableObjectList(lowestHideGoList, true);
            EnableObjectList(lowHideGoList, false);
            EnableObjectList(middleHideGoList, false);
            break;
        default:
            // Level 5 hides all three lists and the other levels here show them; the conditions on
            // the lists change only the order, which counts because the first list to queue an
            // object decides.
            EnableObjectList(level == 5 ? lowestHideGoList : lowHideGoList, level != 5);
            EnableObjectList(level == 5 ? lowHideGoList : middleHideGoList, level != 5);
            EnableObjectList(level == 5 ? middleHideGoList : lowestHideGoList, level != 5);
    }
    // While the owner is inactive the queue just waits; WhenEnabled later resumes it or builds a
    // new one.
    if (Owner().Active()) switching_ = StartRoutine(Switch());
}
void GraphicQualityAdapter::EnableObjectList(const List& list, bool show) {
    for (auto& object : list) {
        if (!object) continue;
        // The first entry for an object wins. At level 3, one that is in both middleHideGoList and
        // lowHideGoList is queued as hidden, and its second entry is only logged.
        bool known = std::ranges::any_of(operateDic, [&](auto& one) { return one.first == object; });
        if (known)
            engine::Error("{} hides {} more than once; take the repeated entry out of its lists", Owner().name,
                          object->name);
        else
            operateDic.push_back({object, show});
    }
}
engine::Routine GraphicQualityAdapter::Switch() {
    for (size_t i = 0; i < operateDic.size(); ++i) {
        if (operateDic[i].first) operateDic[i].first->SetActive(operateDic[i].second);
        co_await engine::NextFrame();
    }
    // An empty queue marks the pass as finished, which WhenEnabled relies on.
    operateDic.clear();
}

void GraphicQualityAdapter::RemoveRepeate() {
    // Spans all three lists, so an object stays only where it comes first, and repeats within one
    // list go too.
    List seen;
    for (List* list : {&lowestHideGoList, &lowHideGoList, &middleHideGoList}) {
        List kept;
        for (auto& object : *list) {
            if (std::ranges::find(seen, object) != seen.end()) continue;
            seen.push_back(object);
            kept.push_back(object);
        }
        *list = std::move(kept);
    }
}

void GraphicQualityAdapter::WhenCreated() {
    if (immediately) immediatelyAdapterSet.push_back(this);
}
void GraphicQualityAdapter::WhenEnabled() {
    if (isSetted && onlySetOnce) {  // hidden in the middle of that, it goes on
        if (!operateDic.empty()) switching_ = StartRoutine(Switch());
        return;
    }
    isSetted = true;
    SetQuality(graphicQuality());
}
void GraphicQualityAdapter::WhenDestroyed() {
    std::erase(immediatelyAdapterSet, this);
}

void LoginSceneQuality::SetQuality(int level) {
    // Level 3 keeps these three and hides middleGoList; from 4 on they go, along with
    // lowHideGoList.
    for (auto& special : {reflectCamera, particleRoot, plane})
        if (special) special->SetActive(level < 4);
    if (level < 3) return;
    for (auto& object : level >= 4 ? lowHideGoList : middleGoList)
        if (object) object->SetActive(false);
}
void LoginSceneQuality::WhenDestroyed() {
    // A newer instance may have taken the slot already, and the old one must not clear it.
    if (loginSceneQuality.Get() == this) loginSceneQuality = nullptr;
}

DESCRIBE(GraphicQualityAdapter) {
    type.Base<engine::Component>();
    type.Summary("Hides decoration on weak devices.");
    type.Fields<&GraphicQualityAdapter::lowestHideGoList, &GraphicQualityAdapter::lowHideGoList,
                &GraphicQualityAdapter::middleHideGoList, &GraphicQualityAdapter::onlySetOnce,
                &GraphicQualityAdapter::immediately>();
    type.States<&GraphicQualityAdapter::isSetted>();
    type.Methods<&GraphicQualityAdapter::SetQuality, &GraphicQualityAdapter::SetLowQuality,
                 &GraphicQualityAdapter::SetMiddleQuality, &GraphicQualityAdapter::SetHighQuality,
                 &GraphicQualityAdapter::RemoveRepeate>();
    type.StaticProperty<&GraphicQualityAdapter::graphicQuality>();
    type.Statics<&GraphicQualityAdapter::RefreshAllImmediatelyAdapter>();
}
DESCRIBE(LoginSceneQuality) {
    type.Base<engine::Component>();
    type.Summary("Hides what the login scene can do without on weak devices.");
    type.Fields<&LoginSceneQuality::reflectCamera, &LoginSceneQuality::plane, &LoginSceneQuality::particleRoot,
                &LoginSceneQuality::shadowMappingCamera, &LoginSceneQuality::lowHideGoList,
                &LoginSceneQuality::middleGoList>();
    type.Methods<&LoginSceneQuality::SetQuality>();
    type.Statics<&LoginSceneQuality::loginSceneQuality>();
}

GROWS(GraphicQualityAdapter::immediatelyAdapterSet);
GROWS(GraphicQualityAdapter::operateDic);
