/*
 * Builds one small scene through Lua, writes not-a-number, minus infinity or a huge number into
 * one field of one component or transform, draws a frame and expects the device to have counted no
 * error. The scene is built anew for each value, so nothing odd is left over from the round
 * before, and a failure names the single field and value that caused it.
 */
#include <gtest/gtest.h>

#include "engine/base/log.h"
#include "engine/graphics/graphics.h"
#include "engine/graphics/rendering.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/script/interpreter.h"

namespace engine {

/// Scripts may set anything: each value that they can set on what is seen gets numbers that no picture has, and is
/// drawn.
TEST(OddValues, NeverReachTheDriver) {
    World world;
    auto& graphics = world.Get<Graphics>();
    graphics.Open(gpu::CreateHeadlessDevice(), 32, 32);
    Interpreter lua;
    lua.DoString(R"lua(
        function fresh()
            if root then engine.SceneObject.DestroyNow(root) end
            root = engine.SceneObject.New("root", nil)
            local function add(class)
                local object = engine.SceneObject.New("part", root)
                object.transform.localPosition = {x = 0, y = 0, z = 5}
                return object:AddComponent(class)
            end
            local camera = engine.SceneObject.New("camera", root):AddComponent(engine.Camera)
            local lamp, line, sprite = add(engine.Light), add(engine.LineRenderer), add(engine.SpriteRenderer)
            lamp.kind = engine.LightType.Point
            line.points = {{x = 0, y = 0, z = 5}, {x = 1, y = 0, z = 5}}
            sprite.sprite = engine.Sprite.Whole(engine.Texture.Make(4, 4))
            parts = {camera, add(engine.Light), lamp, line, add(engine.TrailRenderer), sprite, sprite.transform, camera.transform}
        end
        function set(object, name, v)
            for _, value in ipairs {v, {x = v, y = v, z = v, w = v}, {r = v, g = v, b = v, a = v}, {x = v, y = v, width = v, height = v}} do
                if pcall(function() object[name] = value end) then return end
            end
        end)lua",
                 "test");
    // The names stand in the order of `parts` in the script, whose entry 1 is index 0 here. Light
    // comes twice: once as it is made and once as a point lamp.
    const char* types[] = {"Camera",        "Light",          "Light",     "LineRenderer",
                           "TrailRenderer", "SpriteRenderer", "Transform", "Transform"};
    LogToConsole(false);
    for (int part = 0; part < 8; ++part)
        for (const Field* field : FindType(std::string("engine.") + types[part])->AllFields())
            for (const char* odd : {"0/0", "-1/0", "1e30"}) {
                if (field->readOnly) continue;
                // `set` tries the bare number, then a vector, a colour and a rectangle made of it,
                // and stops at the first that the field accepts. A field that takes none of them
                // stays as it was.
                lua.DoString(Print("fresh() set(parts[{}], '{}', {})", part + 1, field->name, odd), "test");
                world.Frame(0.02);
                ASSERT_EQ(graphics.Device().counters.errors, 0u) << types[part] << "." << field->name << " = " << odd;
            }
    LogToConsole(true);
}
}  // namespace engine
