/*
 * Draws the grass cells around the player as one instanced draw attached to a camera. EachFrame
 * moves the component to the player, and EachLateFrame rebuilds the draw once the player has gone
 * some way. DrawGrass records an indirect draw, which SendSeen fills at the layout stage with the
 * cells in view and their count; DrawGrass2 is the other path and records matrices instead. Show
 * and ClearCmdbuffer attach and detach the command buffer. GpuGrass::GrassData stands apart and
 * answers where painted passes want grass, how high and how wide.
 */
#include "scene/grass.h"

#include <algorithm>
#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <utility>

#include "engine/base/random.h"
#include "engine/base/shapes.h"
#include "engine/graphics/graphics.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "entities/entity_main_player.h"
#include "render/pipeline/command_buffer_event.h"

using engine::vec4;

void GPUInstancingGrass::WhenCreated() {
    auto& globals = engine::Graphics::Current().globals;
    if (LightMapTex) globals.SetTexture("_LightMap", LightMapTex->Gpu());
    globals.SetFloat("_GlobalLightMaptIntensity", LightMapIntensity);
}

// The callback holds a bare this, so WhenDisabled must take it off again through stage_.
void GPUInstancingGrass::WhenEnabled() {
    // After the camera's last move of the frame.
    stage_ = GetWorld().At(
        engine::Stage::Layout, [this] { SendSeen(); }, 1000);
}
void GPUInstancingGrass::WhenDisabled() {
    GetWorld().RemoveAt(stage_);
    ClearCmdbuffer();
}

void GPUInstancingGrass::EachFrame(float) {
    if (!mainCamera || !mainCamera->Active()) mainCamera = GetWorld().FindTagged("MainCamera");
    // The transform found last is not reset here when the player is gone. The search from the
    // camera runs only while there is none: two parents up is the rig, whose PlayerBody is
    // preferred to the rig itself.
    auto* player = ZQ::Entites::EntityMainPlayer::p.Get();
    if (player && player->positionAgent) {
        mainPlayerTran = &player->positionAgent->GetTransform();
    } else if (mainCamera && !mainPlayerTran) {  // a scene that is tried out without the game's player
        engine::SceneObject* parent = mainCamera->Parent();
        if (engine::SceneObject* rig = parent ? parent->Parent() : nullptr) {
            engine::SceneObject* body = rig->Find("PlayerBody");
            mainPlayerTran = &(body ? body : rig)->GetTransform();
        }
    }
    if (mainPlayerTran) GetTransform().SetPosition(mainPlayerTran->LocalPosition());
}

/// The player's camera takes over from the scene's own.
void GPUInstancingGrass::SetCulling() {
    if (!cullingCamera || !cullingCamera->ActiveAndEnabled()) cullingCamera = engine::Camera::Main();
}

void GPUInstancingGrass::EachLateFrame(float) {
    SetCulling();
    if (IsIndirect != _IsIndirect) {
        // Lets go of the old path's buffers. If blades were shown, cleared_ makes the check below
        // draw anew although the player stands still.
        ClearCmdbuffer();
        _IsIndirect = IsIndirect;
    }
    if (!grassData || !grassData->GrassMat || !grassData->GrassMesh) return;
    grassData->Complete();
    if (grassData->grassList.empty() || !engine::Graphics::Current().Device().capabilities().instancing) return;
    engine::vec3 at = GetTransform().Position();
    const bool gone = cleared_ || (count_ > 0 && shownTo_ != cullingCamera);  // another camera may have taken over
    // The distance is the sum of both axes: 1.5 + 1.4 keeps the draw, 2 + 1 rebuilds it.
    if (!gone && std::abs(at.x - pos.x) + std::abs(at.z - pos.z) < 3) return;
    // If blades were shown, cleared_ stays set, so the grass returns with the next camera even
    // without a step.
    if (!cullingCamera || !cullingCamera->ActiveAndEnabled()) return ClearCmdbuffer();
    pos = at, cleared_ = false;
    if (_IsIndirect && engine::Graphics::Current().Device().capabilities().vertexStorage)
        DrawGrass();
    else
        DrawGrass2();
}

/// The window's cells that have grass.
template <class F>
void GPUInstancingGrass::EachCell(bool all, F&& visit) const {
    // The clamp keeps the conversion to int in range. At x = 100.7 with xnum = 40 the window runs
    // from 80 to 119.
    int x0 = int(std::clamp(pos.x, -1e6f, 1e6f)) - xnum / 2, z0 = int(std::clamp(pos.z, -1e6f, 1e6f)) - ynum / 2;
    int x1 = std::min(x0 + xnum, cells), z1 = std::min(z0 + ynum, cells);
    const auto& list = grassData->grassList;
    for (int x = std::max(x0, 0); x < x1; ++x) {
        for (int z = std::max(z0, 0); z < z1; ++z) {
            size_t index = size_t(x * cells + z);
            // Indices only rise in this scan, so after the first one past the list no other can
            // fit.
            if (index >= list.size()) return;
            // An id of 0 is a cell without grass. Without all, every third index is left out,
            // which thins the grass by about a third.
            if (list[index].id && (all || index % 3 != 0)) visit(list[index]);
        }
    }
}

void GPUInstancingGrass::DrawGrass() {
    if (!grassData || !grassData->GrassMat || !grassData->GrassMesh || xnum <= 0 || ynum <= 0) return;
    // Three vectors for each cell: position with the scale in w, colour, attribute. No cell is
    // visited twice, so the smaller of window and list is room enough for next. Entries past
    // count_ may be left from an earlier window.
    renderPos.resize(3 * std::min(size_t(xnum) * size_t(ynum), grassData->grassList.size()));
    vec4* next = renderPos.data();
    EachCell(true, [&](const GrassConfig& cell) {
        const engine::Color& color = cell.color;
        next[0] = cell.pos, next[1] = {color.r, color.g, color.b, color.a}, next[2] = cell.Attribute;
        next += 3;
    });
    count_ = int((next - renderPos.data()) / 3);

    engine::gpu::Device& device = engine::Graphics::Current().Device();
    size_t size = renderPos.size() * sizeof(vec4);
    // The size depends on window and list, not on how many cells had grass, so walking about
    // reuses the buffer.
    if (!mPositionBuffer || room_ != size) {
        room_ = size;
        mPositionBuffer = {device, device.CreateBuffer({engine::gpu::BufferKind::Storage, size, true, "grass"})};
    }
    if (!mArgsBuffer)
        mArgsBuffer = {device, device.CreateBuffer({engine::gpu::BufferKind::Indirect,
                                                    sizeof(engine::gpu::IndirectDraw), true, "grass draw"})};
    // No real view is all zeros, so SendSeen takes the next one as new and fills both buffers for
    // the new cells.
    seenFrom_ = engine::mat4(0);
    propertyBlock.Clear();
    propertyBlock.SetBuffer("_GrassPointBuffer", mPositionBuffer);
    cmdBuffer.Clear();
    cmdBuffer.DrawIndirect(*grassData->GrassMesh, 0, grassData->GrassMat.Get(), 0, mArgsBuffer, 0, &propertyBlock);
    Show(&cmdBuffer);
}

void GPUInstancingGrass::SendSeen() {
    if (!mPositionBuffer || !shownTo_ || !grassData || !grassData->GrassMesh) return;
    engine::mat4 view = shownTo_->Projection() * shownTo_->View();
    // While the view stays the same the buffers still hold the right cells; DrawGrass resets
    // seenFrom_ when the cells change.
    if (std::exchange(seenFrom_, view) == view) return;
    engine::Mesh& mesh = *grassData->GrassMesh;
    const engine::Bounds bounds = mesh.GetBounds();
    // Long enough to hold the mesh whichever way it is turned about its root: bounds from -1, 0,
    // -1 to 1, 2, 1 give about 2.45.
    float reach = glm::length(glm::max(glm::abs(bounds.min), glm::abs(bounds.max)));
    engine::Frustum frustum(view);
    seen_.resize(renderPos.size());
    size_t seen = 0;
    const size_t all = std::min(renderPos.size(), 3 * size_t(count_));
    for (const vec4 *root = renderPos.data(), *end = root + all; root != end; root += 3) {
        // A scale of 0 or less counts as 1, and an attribute below 1 does not shrink the sphere.
        float size = (root->w > 0 ? root->w : 1) * std::max(root[2].z, 1.0f);
        if (!frustum.Intersects(engine::vec3(*root), reach * size + 1)) continue;  // the wind bends it
        std::copy(root, root + 3, &seen_[3 * seen++]);
    }
    engine::gpu::Device& device = engine::Graphics::Current().Device();
    // With nothing in view the old contents stay, but the count of 0 below draws none of them.
    if (seen > 0) device.UpdateBuffer(mPositionBuffer, 0, seen_.data(), 3 * seen * sizeof(vec4));
    const engine::SubMesh& part = mesh.Part(0);
    engine::gpu::IndirectDraw args{part.indexCount, uint32_t(seen), part.firstIndex, 0, 0};
    device.UpdateBuffer(mArgsBuffer, 0, &args, sizeof args);
}

void GPUInstancingGrass::DrawGrass2() {
    if (!grassData || !grassData->GrassMesh) return;
    engine::Material* material = GameGrassMat ? GameGrassMat.Get() : grassData->GrassMat.Get();
    if (!material) return;
    Matrices.clear(), colors.clear(), Attribute.clear();
    EachCell(false, [&](const GrassConfig& cell) {
        engine::mat4 place(1);
        place[3] = vec4(engine::vec3(cell.pos), 1);
        Matrices.push_back(place);
        // The alpha carries the cell's scale, since the matrix only moves the blade; the colour's
        // own alpha is not passed on.
        colors.push_back({cell.color.r, cell.color.g, cell.color.b, cell.pos.w});
        Attribute.push_back(cell.Attribute);
    });
    count_ = int(Matrices.size());
    cmdBuffer.Clear();
    if (count_) {
        propertyBlock.Clear();
        propertyBlock.SetVectors("_Color", colors);
        propertyBlock.SetVectors("_Attribute", Attribute);
        cmdBuffer.DrawInstanced(*grassData->GrassMesh, 0, material, 0, Matrices, &propertyBlock);
    }
    Show(&cmdBuffer);
}

void GPUInstancingGrass::Show(engine::CommandBuffer* buffer) {
    // The former camera must lose the buffer before shownTo_ changes, or it would keep a draw that
    // nothing here can take back.
    if (shownTo_ && (!buffer || shownTo_ != cullingCamera))
        CameraCommandBufferEvent::SetInstancingAfterOpaqueCMD(shownTo_.Get(), nullptr);
    shownTo_ = buffer ? cullingCamera : nullptr;
    if (shownTo_) CameraCommandBufferEvent::SetInstancingAfterOpaqueCMD(shownTo_.Get(), buffer);
}
void GPUInstancingGrass::ClearCmdbuffer() {
    // Noted before count_ is zeroed, so that grass that was shown comes back without a step. The
    // camera then lets go of the commands before the buffers they use are released.
    cleared_ = cleared_ || count_ > 0;
    Show(nullptr);
    cmdBuffer.Clear();
    mPositionBuffer = {}, mArgsBuffer = {};
    count_ = 0;
}

// --- painted grass --------------------------------------------------------------------------------------------------

namespace GpuGrass {

void GrassData::Init() {
    // Must run before RandomWidth, which draws its number from this sum.
    widthWeightSum = 0;
    for (auto& width : widthPool) widthWeightSum += width.weight;
    for (auto& pass : passConfigs)
        if (pass.mat) pass.mat->SetShader("KTVM/Scene/Grass_4");
}
bool GrassData::ShouldDrawGrass(int pass, int x, int y) const {
    if (pass < 0 || x < 0 || y < 0 || size_t(pass) >= passConfigs.size()) return false;
    const engine::Texture* map = passConfigs[size_t(pass)].passMap.Get();
    // Only cells painted with full red count; a half tone stays bare.
    return map && x < map->Width() && y < map->Height() && map->GetPixel(x, y).r >= 1;
}
float GrassData::GetHeight(int x, int y) const {
    return heightMapConfig ? heightMapConfig->GetHeight(x, y) : 0;
}
float GrassData::RandomUV() const {
    return UVoffset.empty() ? 0 : UVoffset[size_t(engine::TheRandom().Int(0, int(UVoffset.size())))];
}
// Picks a width by weight, then cuts it to the rect and to the paint. With weights 3 and 2 and
// left = 4, the first takes 3 off and the second covers the remaining 1, so the second is chosen.
// A bare cell at step i along the diagonal ends the run at i; the result is at least 1.
int GrassData::RandomWidth(int pass, engine::vec2 cell, engine::Rect rect) const {
    const int x = int(cell.x), y = int(cell.y);
    int left = engine::TheRandom().Int(0, std::max(widthWeightSum, 0)), width = 1;
    for (auto& one : widthPool) {
        if (one.weight >= left) {
            width = one.width;
            break;
        }
        left -= one.weight;
    }
    int longest = std::min({int(rect.x + rect.width) - x - 1, int(rect.y + rect.height) - y - 1, width});
    for (int i = 1; i < longest; ++i)
        if (!ShouldDrawGrass(pass, x + i, y + i)) return i;
    return std::max(longest - 1, 1);
}
std::vector<engine::Ref<engine::Material>> GrassData::GetGrassMaterials() const {
    std::vector<engine::Ref<engine::Material>> all;
    // A pass without a material keeps its empty entry, so an index here is still that of the pass.
    for (auto& pass : passConfigs) all.push_back(pass.mat);
    return all;
}

DESCRIBE(PassConfig) {
    type.Name("GpuGrass.GrassData.PassConfig");
    type.Fields<&PassConfig::mat, &PassConfig::passMap>();
}
DESCRIBE(WidthConfig) {
    type.Name("GpuGrass.GrassData.WidthConfig");
    type.Fields<&WidthConfig::width, &WidthConfig::weight>();
}
DESCRIBE(GrassData) {
    type.Base<engine::Asset>();
    type.Summary("Painted grass of a map, for authors.");
    type.Fields<&GrassData::mapSize, &GrassData::blockSize, &GrassData::rotation, &GrassData::YScale,
                &GrassData::heightMapConfig, &GrassData::UVoffset, &GrassData::passConfigs, &GrassData::widthPool>();
    type.Methods<&GrassData::Init, &GrassData::ShouldDrawGrass, &GrassData::GetHeight, &GrassData::RandomUV,
                 &GrassData::RandomWidth, &GrassData::GetGrassMaterials>();
}
}  // namespace GpuGrass

DESCRIBE(GPUInstancingGrass) {
    type.Base<engine::Component>();
    type.Summary("Grass round the main player, in one draw.");
    type.Fields<&GPUInstancingGrass::grassData, &GPUInstancingGrass::GameGrassMat, &GPUInstancingGrass::LightMapTex,
                &GPUInstancingGrass::LightMapIntensity, &GPUInstancingGrass::xnum, &GPUInstancingGrass::ynum,
                &GPUInstancingGrass::IsIndirect>();
    type.States<&GPUInstancingGrass::cullingCamera, &GPUInstancingGrass::mainCamera,
                &GPUInstancingGrass::mainPlayerTran, &GPUInstancingGrass::pos>();
    type.Properties<&GPUInstancingGrass::BladeCount>();
    // Scripts can reach these without the checks in EachLateFrame, so both draw methods test their
    // mesh and material themselves.
    type.Methods<&GPUInstancingGrass::SetCulling, &GPUInstancingGrass::DrawGrass, &GPUInstancingGrass::DrawGrass2,
                 &GPUInstancingGrass::ClearCmdbuffer>();
}

GROWS(GPUInstancingGrass::renderPos);
GROWS(GPUInstancingGrass::colors);
GROWS(GPUInstancingGrass::Attribute);
GROWS(GPUInstancingGrass::Matrices);
GROWS(GPUInstancingGrass::seen_);
