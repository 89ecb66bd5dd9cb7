/*
 * Reaches classes and members by their names at run time, through the engine's type descriptions:
 * it calls methods, reads and sets fields as texts, and adds components. A missing object, class
 * or member is answered with false, null or an empty text, except in `SetFieldValue`, which
 * throws. The functions work on `engine::Instance`; `MembersOf` wraps them once for each kind of
 * object that scripts hand over, and the description at the end registers both sets.
 */
#include "update/hot_fix.h"

#include "core/utility/putil_files.h"
#include "engine/scene/convert_routine.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"

namespace ZQ::Utility {
using engine::Value;

bool HotFix::InvokeComponent(engine::Instance* object, const std::string& methodName,
                             const std::vector<Value>& arguments) {
    // Looked up first, so that an unknown name gives false. Exceptions from the call itself aren't
    // caught and reach the caller.
    if (!object || TypeOf(*object).FindMethods(methodName).empty()) return false;
    engine::CallByName(*object, methodName, arguments);
    return true;
}

bool HotFix::Invoke(const std::string& className, const std::string& methodName, const std::string& text,
                    engine::vec3 position) {
    const engine::Type* type = engine::FindType(className);
    if (!type) return false;
    // The answer tells only whether the class exists: one without this method gives true as well,
    // and nothing is called.
    if (!type->FindMethods(methodName).empty()) engine::CallStaticByName(className, methodName, {text, position});
    return true;
}

engine::Component* HotFix::LoadType(engine::SceneObject& object, const std::string& typeName) {
    const engine::Type* type = engine::FindType(typeName);
    // A class that exists but is no component gives null, like an unknown name.
    return type && type->IsA(engine::TypeFor<engine::Component>()) ? object.AddComponent(*type) : nullptr;
}

std::string HotFix::GetPropertyValue(const std::string& propertyName, engine::Instance* object) {
    const engine::Field* field = object ? TypeOf(*object).FindField(propertyName) : nullptr;
    if (!field) return {};
    engine::References references;
    const engine::Json value = field->ToJson(object, references);
    // A text is returned bare, as run and not "run" in quotes. Null becomes empty, and other
    // values are given as compact JSON.
    return value.IsText() ? value.Text() : value.IsNull() ? "" : value.Compact();
}

bool HotFix::SetPropertyValue(const std::string& propertyName, const std::string& value, engine::Instance* object) {
    const engine::Field* field = object ? TypeOf(*object).FindField(propertyName) : nullptr;
    if (!field || field->readOnly) return false;
    // A conversion that fails says so through `Complain`, not by a return value. This override
    // merely notes that it happened, so the caller can try another reading.
    struct Strict : engine::References {
        bool fits = true;
        void Complain(int, const std::string&) override { fits = false; }
    } references;
    double number;
    // The text is first read as what it looks like: "true" as a boolean, "12" as a number, the
    // rest as text. For a text field the number 12 may not fit, and the second try below then sets
    // "12" as it stands.
    engine::Json json = value == "True" || value == "true"     ? engine::Json(true)
                        : value == "False" || value == "false" ? engine::Json(false)
                        : engine::Parse(value, number)         ? engine::Json(number)
                                                               : engine::Json(value);
    field->FromJson(json, object, references);
    if (references.fits) return true;
    // Without this, the complaint of the first try would count against the second.
    references.fits = true;
    field->FromJson(value, object, references);  // a text that only looks like something else
    return references.fits;
}
bool HotFix::SetFieldValue(const std::string& fieldName, const std::string& value, engine::Instance* object) {
    // So this returns true or throws; it never gives false.
    if (!SetPropertyValue(fieldName, value, object))
        throw engine::ScriptError(fieldName + " can't be set to \"" + value + "\"");
    return true;
}

void HotFix::WriteABToLocal(const std::string& path, const std::string& bytes) {
    PUtilFiles::SaveBytesToFile(path, bytes, true);
}
std::optional<std::string> HotFix::LoadStringFromFile(const std::string& path) {
    return PUtilFiles::LoadStringFromFile(path);
}

/// What scripts hand over: objects of the engine, or counted ones.
template <class T>
struct MembersOf {
    static bool Invoke(T* object, const std::string& methodName, const engine::Rest& arguments) {
        return HotFix::InvokeComponent(object, methodName, arguments.values);
    }
    static std::string Get(const std::string& name, T* object) { return HotFix::GetPropertyValue(name, object); }
    static bool SetField(const std::string& name, const std::string& value, T* object) {
        return HotFix::SetFieldValue(name, value, object);
    }
    static bool SetProperty(const std::string& name, const std::string& value, T* object) {
        return HotFix::SetPropertyValue(name, value, object);
    }
    static void Describe(engine::Describer<HotFix>& type) {
        type.Static<&Invoke>("InvokeComponent");
        type.Static<&Get>("GetPropertyValue");
        type.Static<&SetField>("SetFieldValue");
        type.Static<&SetProperty>("SetPropertyValue");
    }
};
DESCRIBE(HotFix) {
    using H = HotFix;
    type.Base<engine::Counted>();
    type.Summary("Members of objects by their names, and the older start of the game.");
    type.StaticProperty<&H::Instance>();
    // Scripts can reach these members, so paths and switches may differ from what the constructor
    // set by the time the start reads them.
    type.States<&H::mLocalABRootPath, &H::mServerABRootPath, &H::mStreamingAssetsPath, &H::updateConfigUrl,
                &H::updateConfigBase, &H::abName, &H::flags, &H::isUseQuillet, &H::isCheckUpdate, &H::isRemote,
                &H::haveFile, &H::isNeedWrite, &H::isWhiteIp, &H::isShowCheatFlagArea, &H::maxWaitTime>();
    type.Methods<&H::OnExtractResource, &H::TrySwitchTmpFlagStage, &H::Timer, &H::JudgeIsInside, &H::IsUseQuillet,
                 &H::MergeDll, &H::DownloadFile, &H::CheckCanSwitchFlag, &H::OnClickCheatBtn, &H::ShowCheatFlagArea,
                 &H::ShowMessageBox>();
    // The same four names are registered twice, once for each kind of object.
    MembersOf<engine::Object>::Describe(type);
    MembersOf<engine::Counted>::Describe(type);
    type.Statics<&HotFix::Invoke, &HotFix::LoadType, &HotFix::WriteABToLocal, &HotFix::LoadStringFromFile>();
}
}  // namespace ZQ::Utility
