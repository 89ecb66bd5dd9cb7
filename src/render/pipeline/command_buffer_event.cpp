#include "render/pipeline/command_buffer_event.h"

#include <unordered_map>

#include "engine/base/log.h"
#include "render/pipeline/scriptable_render.h"

using InstancingMap = std::unordered_map<int64_t, engine::CommandBuffer*>;  // by the camera's id
static InstancingMap instancingBeforeOpaque, instancingAfterOpaque;

static void SetInstancing(InstancingMap& map, engine::Camera* camera, engine::CommandBuffer* buffer) {
    if (!camera) return;
    if (buffer)
        map[camera->Id()] = buffer;
    else
        map.erase(camera->Id());
}
static void ExecuteInstancing(InstancingMap& map, ScriptableRender& renderer) {
    auto found = renderer.camera ? map.find(renderer.camera->Id()) : map.end();
    if (found != map.end()) renderer.context->Execute(*found->second);
}

std::vector<engine::CommandBuffer*>& CameraCommandBufferEvent::Buffers(CommandBufferEventType event) {
    static std::vector<engine::CommandBuffer*> lists[3], none;
    if (int(event) < 0 || int(event) > 2) {
        engine::Error("No such CommandBufferEvent!");
        none.clear();
        return none;
    }
    return lists[int(event)];
}
void CameraCommandBufferEvent::ExecuteCommandBuffers(ScriptableRender& renderer, CommandBufferEventType event) {
    auto& buffers = Buffers(event);
    for (size_t i = 0; i < buffers.size(); ++i) renderer.context->Execute(*buffers[i]);
}
void CameraCommandBufferEvent::SetInstancingBeforeOpaqueCMD(engine::Camera* camera, engine::CommandBuffer* buffer) {
    SetInstancing(instancingBeforeOpaque, camera, buffer);
}
void CameraCommandBufferEvent::SetInstancingAfterOpaqueCMD(engine::Camera* camera, engine::CommandBuffer* buffer) {
    SetInstancing(instancingAfterOpaque, camera, buffer);
}
void CameraCommandBufferEvent::ExecuteInstancingBeforeOpaqueCMD(ScriptableRender& renderer) {
    ExecuteInstancing(instancingBeforeOpaque, renderer);
}
void CameraCommandBufferEvent::ExecuteInstancingAfterOpaqueCMD(ScriptableRender& renderer) {
    ExecuteInstancing(instancingAfterOpaque, renderer);
}
