/*
 * Shares skinning matrices between renderers and packs them into texel buffers, each pose at most
 * once a frame unless it changes. `BeginFrame` empties the pages and places the poses that the
 * last frame used; `Find` places others on demand and tells page and row. `Bind` sends what a page
 * has gained since it was last sent, so it has to follow the `Find` of the poses to be drawn.
 */
#include "engine/graphics/skin_pose.h"

#include <algorithm>
#include <glm/matrix.hpp>

#include "engine/graphics/graphics.h"
#include "engine/graphics/skinned_mesh_renderer.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"

namespace engine {

Ptr<SkinPose> SkinPoses::Share(uint64_t key) {
    Ptr<SkinPose>& pose = shared_[key];
    if (!pose) pose = new SkinPose, pose->key_ = key;
    return pose;
}

void SkinPoses::BeginFrame() {
    if (renderers_.empty() && shared_.empty()) return;
    ++frame_;
    page_ = 0;
    for (Page& page : pages_) page.rows.clear(), page.sent = 0;
    // One holder means that only this map still knows the pose.
    if (frame_ % 64 == 0) std::erase_if(shared_, [](auto& known) { return known.second->Holders() == 1; });
    for (SkinnedMeshRenderer* renderer : renderers_)
        if (SkinPose* pose = renderer->GetPose(); pose && pose->frame_ == frame_ - 1) {
            renderer->UpdatePose();
            // `UpdatePose` may have switched to another shared pose, so it is asked for again.
            if (SkinPose* now = renderer->GetPose()) Find(*now);
        }
}

SkinPoses::Place SkinPoses::Find(SkinPose& pose) {
    // A pose that changed within the frame gets new rows; the old ones stay as they were for draws
    // that refer to them.
    if (pose.frame_ == frame_ && pose.placed_ == pose.version_) return {pose.page_, pose.row_};
    size_t rows = pose.bones.size() * 3, most = size_t(world_.Get<Graphics>().Device().capabilities().maxTexels);
    if (page_ < pages_.size() && pages_[page_].rows.size() + rows > most) ++page_;
    if (page_ >= pages_.size()) pages_.emplace_back();
    Page& page = pages_[page_];
    pose.frame_ = frame_, pose.placed_ = pose.version_;
    pose.page_ = uint32_t(page_), pose.row_ = uint32_t(page.rows.size());
    for (const mat4& bone : pose.bones) {
        // glm stores columns; transposed, the first three vectors are the rows that matter, and
        // the last, (0, 0, 0, 1) for an affine matrix, is left out.
        mat4 rowsOfBone = glm::transpose(bone);
        page.rows.insert(page.rows.end(), {rowsOfBone[0], rowsOfBone[1], rowsOfBone[2]});
    }
    return {pose.page_, pose.row_};
}

void SkinPoses::Bind(uint32_t which) {
    Page& page = pages_[which];
    gpu::Device& device = world_.Get<Graphics>().Device();
    if (page.sent != page.rows.size()) {
        size_t used = page.sent = page.rows.size();
        // Some spare room saves a new buffer for each small growth: 32000 rows get room for 34000
        // if the device allows it, and that buffer is kept until more are needed or fewer than
        // 14952 are used.
        if (!page.buffer || page.room < used || page.room > 2 * used + 4096) {
            const size_t most = size_t(device.capabilities().maxTexels);
            page.room = std::max(used, std::min(used + used / 16, most));  // all of it is sent each time
            page.buffer = {device,
                           device.CreateBuffer({gpu::BufferKind::Texel, page.room * sizeof(vec4), true, "poses"})};
        }
        // A full rewrite doesn't wait for draws under way.
        page.rows.resize(page.room);
        device.UpdateBuffer(page.buffer, 0, page.rows.data(), page.room * sizeof(vec4));
        // Back to the filled part, so that `Find` appends right behind it.
        page.rows.resize(used);
    }
    device.SetTexelBuffer(1, page.buffer);
}
}  // namespace engine

GROWS(engine::SkinPoses::shared_);
GROWS(engine::SkinPoses::renderers_);
GROWS(engine::SkinPoses::pages_);
