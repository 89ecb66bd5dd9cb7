#pragma once
#include <vector>

#include "engine/graphics/camera.h"
#include "engine/graphics/command_buffer.h"

/// Command buffers of others, executed at fixed points of every camera's frame, or of one camera's. They stay their
/// owners', who take them away before they end.
/// Example: CameraCommandBufferEvent::SetInstancingAfterOpaqueCMD(&camera, &grass);
enum class CommandBufferEventType { MainShadow = 0, AfterOpaque = 1, BeforeUI = 2 };

class ScriptableRender;

class CameraCommandBufferEvent {
public:
    static std::vector<engine::CommandBuffer*>& Buffers(CommandBufferEventType event);
    static void ExecuteCommandBuffers(ScriptableRender& renderer, CommandBufferEventType event);

    /// None takes the camera's buffer away. A camera has one at a time.
    static void SetInstancingBeforeOpaqueCMD(engine::Camera* camera, engine::CommandBuffer* buffer);
    static void SetInstancingAfterOpaqueCMD(engine::Camera* camera, engine::CommandBuffer* buffer);
    static void ExecuteInstancingBeforeOpaqueCMD(ScriptableRender& renderer);
    static void ExecuteInstancingAfterOpaqueCMD(ScriptableRender& renderer);

    /// For one camera, when it has drawn what is opaque and its sky; it may have several. Only there `Picture` is what
    /// the camera has drawn so far: to be copied, and to be drawn into.
    static void AddBeforeTransparent(engine::Camera* camera, engine::CommandBuffer* buffer);
    static void RemoveBeforeTransparent(engine::CommandBuffer* buffer);
    static void ExecuteBeforeTransparent(ScriptableRender& renderer);
    static engine::TargetId Picture();
};
