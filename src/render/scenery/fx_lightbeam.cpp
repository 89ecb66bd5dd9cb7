#include "render/scenery/fx_lightbeam.h"

#include <algorithm>
#include <cmath>
#include <glm/gtc/constants.hpp>

#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "scene/scene_records.h"

using engine::vec3;

namespace engine {
/// Written out, or an asset of such settings: the beam gets a copy for itself.
template <>
struct Convert<KESTROLUX::FXLightbeamSettings> {
    using Settings = KESTROLUX::FXLightbeamSettings;
    static const Type& Mine() { return TypeFor<Settings>(); }
    static Settings CopyOf(const ::FXLightbeamSettings& asset) {
        return {asset.RadiusTop, asset.RadiusBottom, asset.Length, asset.Subdivisions, asset.SubdivisionsHeight};
    }
    static const char* Name() { return Mine().name.c_str(); }
    static void Push(lua_State* L, const Settings& value) { PushRecord(L, Mine(), &value); }
    static Settings Read(lua_State* L, int index) {
        if (auto* asset = lua_isuserdata(L, index) ? Convert<::FXLightbeamSettings*>::Read(L, index) : nullptr)
            return CopyOf(*asset);
        Settings value;
        ReadRecord(L, index, Mine(), &value);
        return value;
    }
    static bool Matches(lua_State* L, int index) {
        return lua_istable(L, index) || Convert<::FXLightbeamSettings*>::Matches(L, index);
    }
    static Json ToJson(const Settings& value, References& references) {
        return FieldsToJson(Mine(), &value, references);
    }
    static void FromJson(const Json& json, Settings& value, References& references) {
        if (!json.IsText()) return FieldsFromJson(Mine(), json, &value, references);
        Ref<::FXLightbeamSettings> asset;
        Convert<Ref<::FXLightbeamSettings>>::FromJson(json, asset, references);
        if (asset) value = CopyOf(*asset);
    }
};
}  // namespace engine

namespace KESTROLUX {

engine::MeshData FXLightbeam::Cone(bool outward) const {
    engine::MeshData data;
    int columns = std::clamp(Settings.Subdivisions, 3, 512), rows = std::clamp(Settings.SubdivisionsHeight, 1, 512);
    for (int i = 0; i <= columns; ++i) {
        float angle = 2 * glm::pi<float>() * float(i) / float(columns);
        vec3 out(std::cos(angle), 0, std::sin(angle));
        vec3 top = out * Settings.RadiusTop, bottom = out * Settings.RadiusBottom - vec3(0, Settings.Length, 0);
        vec3 slope = engine::Normalized(bottom - top);
        for (int j = 0; j <= rows; ++j) {
            float down = float(j) / float(rows), radius = engine::Lerp(Settings.RadiusTop, Settings.RadiusBottom, down);
            data.positions.push_back(out * radius - vec3(0, Settings.Length * down, 0));
            data.uv0.push_back({float(i) / float(columns), 1 - down});
            vec3 across = glm::cross(slope, out);
            data.normals.push_back(engine::Normalized(outward ? glm::cross(across, slope) : glm::cross(slope, across)));
        }
    }
    for (int i = 0; i < columns; ++i)
        for (int j = 0; j < rows; ++j) {
            auto p = uint32_t(i * (rows + 1) + j), q = p + uint32_t(rows + 1);
            if (outward)
                data.indices.insert(data.indices.end(), {p + 1, p, q, p + 1, q, q + 1});
            else
                data.indices.insert(data.indices.end(), {p, p + 1, q, p + 1, q + 1, q});
        }
    return data;
}

void FXLightbeam::GenerateBeam() {
    auto* renderer = Owner().GetComponent<engine::MeshRenderer>();
    if (!renderer) renderer = Owner().AddComponent<engine::MeshRenderer>();
    if (!renderer->GetMesh()) renderer->SetMesh((made_ = engine::Mesh::Make("light beam")).Get());
    engine::Mesh& mesh = *renderer->GetMesh();
    mesh.data = Cone(true);
    engine::Ref<engine::Mesh> inside = engine::Mesh::Make("inside", Cone(false));
    mesh.Append(*inside);
    engine::Destroy(inside.Get());
    mesh.RecalculateTangents();
    mesh.Changed();
}
void FXLightbeam::WhenStarted() {
    auto* renderer = Owner().GetComponent<engine::MeshRenderer>();
    if (!renderer || !renderer->GetMesh()) GenerateBeam();
}
void FXLightbeam::WhenDestroyed() {
    if (made_) engine::Destroy(made_.Get());
}

DESCRIBE(FXLightbeamSettings) {
    using Self = FXLightbeamSettings;
    type.Fields<&Self::RadiusTop, &Self::RadiusBottom, &Self::Length, &Self::Subdivisions, &Self::SubdivisionsHeight>();
}
template <auto member>
static auto GetSetting(const FXLightbeam& beam) {
    return beam.Settings.*member;
}
template <auto member, class T>
static void SetSetting(FXLightbeam& beam, const T& value) {
    beam.Settings.*member = value;
}
/// Each setting is a member of the beam, too.
template <auto... members>
static void DescribeSettings(engine::Describer<FXLightbeam>& type) {
    (type.Property<&GetSetting<members>,
                   &SetSetting<members, std::remove_cvref_t<decltype(std::declval<FXLightbeamSettings>().*members)>>>(
         std::string(engine::MemberName<members>())),
     ...);
}
DESCRIBE(FXLightbeam) {
    using Of = FXLightbeamSettings;
    type.Base<engine::Component>();
    type.Summary("The shape of a beam of light.");
    type.Fields<&FXLightbeam::IsModifyingMesh, &FXLightbeam::DefaultMaterial, &FXLightbeam::Settings>();
    DescribeSettings<&Of::RadiusTop, &Of::RadiusBottom, &Of::Length, &Of::Subdivisions, &Of::SubdivisionsHeight>(type);
    type.Methods<&FXLightbeam::GenerateBeam>();
}
}  // namespace KESTROLUX
