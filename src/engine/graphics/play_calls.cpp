/*
 * Gives play files Lua functions that report what rendering costs and shows. Each report is a C
 * function that fetches its part of the engine from the current World, builds a table row by row
 * and leaves it on the Lua stack as its one result. The cost functions are a pair that shares
 * device.costs: passesbegin creates it, passesend reads and deletes it, so they must be called in
 * that order.
 */
#include "engine/scene/play_calls.h"

#include <glm/geometric.hpp>
#include <map>

#include "engine/graphics/graphics.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/graphics/rendering.h"
#include "engine/graphics/skinned_mesh_renderer.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/script/interpreter.h"

/// `passes(n)` for play files: runs n frames and answers what the passes cost, `{{name=, milliseconds=, processor=,
/// fetched=, written=, read=, shadows=, draws=, triangles=}, ...}`, each for one frame; sizes are megabytes.
/// `meshes()`: what the scene's objects show, `{{name=, objects=, near=, small=, far=}, ...}`: the triangles of each, in
/// full, 100 pixels large, and 20.
/// `shaders()`: the programs that were compiled so far, `{{shader=, pass=, kind=, keywords=}, ...}`.
namespace engine {
namespace {
int BeginCosts(lua_State* L) {
    return detail::Guarded(L, [] {
        auto& device = World::Current().Get<Graphics>().Device();
        // A second call before passesend replaces the costs gathered so far, and the measurement
        // starts anew.
        device.costs = std::make_unique<gpu::PassCosts>(device);
        return 0;
    });
}
int EndCosts(lua_State* L) {
    return detail::Guarded(L, [L] {
        auto& device = World::Current().Get<Graphics>().Device();
        device.Mark("");
        double frames = Read<double>(L, 1);
        lua_newtable(L);
        int count = 0;
        for (auto& pass : device.costs->passes) {
            if (pass.name.empty()) continue;
            lua_createtable(L, 0, 8);
            lua_pushstring(L, pass.name.c_str()), lua_setfield(L, -2, "name");
            // Everything is divided by the number of frames, counts too: 300 draws over 2 frames
            // are reported as 150. lua_setfield takes the number off the stack, so the row lies on
            // top again for the next field.
            auto field = [&](const char* name, double value) {
                lua_pushnumber(L, value / frames), lua_setfield(L, -2, name);
            };
            field("milliseconds", pass.milliseconds), field("processor", pass.processor);
            field("fetched", double(pass.fetched) / 1e6), field("written", double(pass.written) / 1e6);
            field("read", double(pass.read) / 1e6), field("shadows", double(pass.shadows) / 1e6);
            field("draws", double(pass.draws)), field("triangles", double(pass.triangles));
            lua_rawseti(L, -2, ++count);
        }
        device.costs.reset();
        return 1;
    });
}
int ShownMeshes(lua_State* L) {
    return detail::Guarded(L, [L] {
        // Keyed by address, not by name: two meshes of the same name get two rows, and the rows
        // come in no order a reader could rely on.
        std::map<Mesh*, int> objects;
        for (Renderer* renderer : World::Current().Get<Rendering>().Renderers()) {
            if (auto* plain = dynamic_cast<MeshRenderer*>(renderer); plain && plain->GetMesh())
                ++objects[plain->GetMesh()];
            if (auto* figure = dynamic_cast<SkinnedMeshRenderer*>(renderer); figure && figure->GetMesh())
                ++objects[figure->GetMesh()];
        }
        lua_newtable(L);
        int count = 0;
        for (auto& [shownMesh, shown] : objects) {
            Mesh* mesh = shownMesh;  // clang's closures can't have it otherwise
            lua_createtable(L, 0, 5);
            lua_pushstring(L, mesh->name.c_str()), lua_setfield(L, -2, "name");
            lua_pushinteger(L, shown), lua_setfield(L, -2, "objects");
            // size / pixels is the length one pixel covers when the diagonal of the bounds spans
            // that many pixels. A diagonal of 2 gives 0.02 at 100 pixels and 0.1 at 20; 1e9 pixels
            // bring it so close to 0 that practically no error is allowed.
            const float size = glm::length(mesh->GetBounds().Size());
            auto triangles = [&](const char* field, float pixels) {
                uint32_t indices = 0;
                for (int part = 0; part < mesh->SubMeshCount(); ++part)
                    indices += mesh->Part(part, size / pixels).indexCount;
                lua_pushinteger(L, indices / 3), lua_setfield(L, -2, field);
            };
            triangles("near", 1e9f), triangles("small", 100), triangles("far", 20);
            lua_rawseti(L, -2, ++count);
        }
        return 1;
    });
}
int CompiledShaders(lua_State* L) {
    return detail::Guarded(L, [L] {
        auto& shaders = World::Current().Get<Graphics>().Shaders();
        lua_newtable(L);
        int count = 0;
        // One row for each compiled variant: a shader's name comes up as often as it has variants,
        // and a shader without any has no row.
        for (auto& name : shaders.Names())
            for (auto& variant : shaders.Find(name)->Compiled()) {
                lua_createtable(L, 0, 4);
                lua_pushstring(L, name.c_str()), lua_setfield(L, -2, "shader");
                lua_pushinteger(L, variant.pass), lua_setfield(L, -2, "pass");
                lua_pushinteger(L, variant.kind), lua_setfield(L, -2, "kind");
                lua_newtable(L);
                // Lua's lists begin at 1, hence the i + 1.
                for (size_t i = 0; i < variant.keywords.size(); ++i)
                    lua_pushstring(L, variant.keywords[i].text().c_str()), lua_rawseti(L, -2, int(i) + 1);
                lua_setfield(L, -2, "keywords");
                lua_rawseti(L, -2, ++count);
            }
        return 1;
    });
}
}  // namespace

PLAY_CALLS(lua, world) {
    lua_pushcfunction(lua.State(), &BeginCosts);
    lua_setglobal(lua.State(), "passesbegin");
    lua_pushcfunction(lua.State(), &EndCosts);
    lua_setglobal(lua.State(), "passesend");
    lua_pushcfunction(lua.State(), &ShownMeshes);
    lua_setglobal(lua.State(), "meshes");
    lua_pushcfunction(lua.State(), &CompiledShaders);
    lua_setglobal(lua.State(), "shaders");
    // Put together in Lua so that frames(n) runs between the two C functions. passesend must get
    // the same n that frames ran, or its division wouldn't give the cost of one frame.
    lua.DoString("function passes(n) passesbegin() frames(n) return passesend(n) end", "play");
}
}  // namespace engine
