/*
 * Keeps other owners' command buffers in lists and maps that belong to the current world, and runs
 * them when the renderer reaches the matching point of a frame. One group is run for whichever
 * camera is drawn, by event; the other is looked up by camera id. Only pointers are held, so a
 * buffer must be taken out before it is destroyed, or the next execution follows a dangling
 * pointer. The buffers for the point before transparent things also get the camera's colour target
 * under a global texture name while they run.
 */
#include "render/pipeline/command_buffer_event.h"

#include <unordered_map>

#include "engine/base/log.h"
#include "engine/scene/world.h"
#include "render/pipeline/scriptable_render.h"

using InstancingMap = std::unordered_map<int64_t, engine::CommandBuffer*>;  // by the camera's id

namespace {
struct LentBuffers {
    explicit LentBuffers(engine::World&) {}
    static LentBuffers& Current() { return engine::World::Current().Get<LentBuffers>(); }
    // The three lists are indexed by the event's number, so a new event needs a larger array and a
    // wider range check in Buffers.
    std::vector<engine::CommandBuffer*> lists[3], none;
    InstancingMap beforeOpaque, afterOpaque;
    std::vector<std::pair<int64_t, engine::CommandBuffer*>> beforeTransparent;  // by the camera's id
};
}  // namespace

static void SetInstancing(InstancingMap& map, engine::Camera* camera, engine::CommandBuffer* buffer) {
    if (!camera) return;
    if (buffer)
        map[camera->Id()] = buffer;
    else
        map.erase(camera->Id());
}
static void ExecuteInstancing(InstancingMap& map, ScriptableRender& renderer) {
    // A renderer without a camera is treated like a camera without a buffer: nothing runs.
    auto found = renderer.camera ? map.find(renderer.camera->Id()) : map.end();
    if (found != map.end()) renderer.context->Execute(*found->second);
}

std::vector<engine::CommandBuffer*>& CameraCommandBufferEvent::Buffers(CommandBufferEventType event) {
    LentBuffers& lent = LentBuffers::Current();
    if (int(event) < 0 || int(event) > 2) {
        engine::Error("No such CommandBufferEvent!");
        // The spare list is shared by all wrong events, so it is emptied here: whatever a caller
        // put into it last time is gone.
        lent.none.clear();
        return lent.none;
    }
    return lent.lists[int(event)];
}
void CameraCommandBufferEvent::ExecuteCommandBuffers(ScriptableRender& renderer, CommandBufferEventType event) {
    auto& buffers = Buffers(event);
    for (size_t i = 0; i < buffers.size(); ++i) renderer.context->Execute(*buffers[i]);
}
void CameraCommandBufferEvent::SetInstancingBeforeOpaqueCMD(engine::Camera* camera, engine::CommandBuffer* buffer) {
    SetInstancing(LentBuffers::Current().beforeOpaque, camera, buffer);
}
void CameraCommandBufferEvent::SetInstancingAfterOpaqueCMD(engine::Camera* camera, engine::CommandBuffer* buffer) {
    SetInstancing(LentBuffers::Current().afterOpaque, camera, buffer);
}
void CameraCommandBufferEvent::ExecuteInstancingBeforeOpaqueCMD(ScriptableRender& renderer) {
    ExecuteInstancing(LentBuffers::Current().beforeOpaque, renderer);
}
void CameraCommandBufferEvent::ExecuteInstancingAfterOpaqueCMD(ScriptableRender& renderer) {
    ExecuteInstancing(LentBuffers::Current().afterOpaque, renderer);
}

engine::TargetId CameraCommandBufferEvent::Picture() {
    static const engine::gpu::Name name{"eng_Picture"};
    return name;
}
void CameraCommandBufferEvent::AddBeforeTransparent(engine::Camera* camera, engine::CommandBuffer* buffer) {
    if (camera) LentBuffers::Current().beforeTransparent.emplace_back(camera->Id(), buffer);
}
void CameraCommandBufferEvent::RemoveBeforeTransparent(engine::CommandBuffer* buffer) {
    // One call removes the buffer from every camera and also drops duplicates; a buffer added
    // twice would otherwise run twice.
    std::erase_if(LentBuffers::Current().beforeTransparent, [&](auto& lent) { return lent.second == buffer; });
}
void CameraCommandBufferEvent::ExecuteBeforeTransparent(ScriptableRender& renderer) {
    auto& buffers = LentBuffers::Current().beforeTransparent;
    for (size_t i = 0; i < buffers.size(); ++i) {
        if (buffers[i].first != renderer.camera->Id()) continue;
        // The texture name is set through the renderer's own buffer, which has to be committed
        // before the lent buffer runs, or that one would not find the picture.
        auto name = [&](const engine::TargetId& picture) {
            renderer.renderCmd->SetGlobalTexture(Picture().name, picture);
            renderer.CommitCommandBuffer(*renderer.renderCmd, true);
        };
        name(renderer.colorTargetIds[0]);
        renderer.context->Execute(*buffers[i].second);
        // An empty target takes the name away again, so the picture is bound only while the lent
        // buffer is executed.
        name({});
    }
}
