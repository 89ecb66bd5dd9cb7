// 5,000 copies of props, culled and gathered each frame while the camera turns, beside a plain loop that tests their
// spheres and copies their matrices; and a rebuild of the grass beside a plain fill of its buffer. Prints ratios of one
// run, best of many rounds.
#include <glm/geometric.hpp>

#include "engine/base/random.h"
#include "engine/graphics/culling.h"
#include "engine/graphics/graphics.h"
#include "engine/scene/world.h"
#include "measure.h"
#include "scene/dynamic_terrain.h"
#include "scene/grass.h"
#include "scene/instanced_objects.h"

using namespace engine;

int main() {
    World world;
    Camera* camera = world.NewObject("Camera")->AddComponent<Camera>();
    camera->Owner().tag = "MainCamera";
    // A fixed seed, so each run scatters the props alike.
    Random random(3);
    auto* info = new InstanceObjInfo;
    Mesh* mesh = Mesh::Make("prop", DynamicTerrain::GridMesh(1, 1));
    for (int g = 0; g < 10; ++g) {
        InstanceObjInfo::Places places{mesh, Material::Make("Kalvo/Standard/SimplePBR"), {}};
        // Five numbers a prop, taken in the order of the braces: x, 0, z, a number from 0 to 360,
        // and 1. The list is flat, so 500 props make 2,500 of them.
        for (int i = 0; i < 500; ++i)
            for (float v : {random.Float(-60, 60), 0.0f, random.Float(-60, 60), random.Float(0, 360), 1.0f})
                places.places.push_back(v);
        info->groups.push_back(std::move(places));
    }
    auto* props = world.NewObject("Props")->AddComponent<InstanceObjSystem>();
    props->info = info, props->smallest = 0;
    // Called by hand, before the bounds and matrices in `objDatas` are copied for the plain loop.
    props->WhenStarted();

    std::vector<vec4> spheres;
    std::vector<mat4> places, seen;
    for (auto& group : info->objDatas) {
        spheres.insert(spheres.end(), group.objWorldBounds.begin(), group.objWorldBounds.end());
        places.insert(places.end(), group.objMatrix.begin(), group.objMatrix.end());
    }
    float yaw = 0;
    // Both sides share this yaw and turn by half a degree before each look, so they pay the same
    // for it and neither sees a view twice running.
    auto turn = [&] { camera->GetTransform().SetEuler({10, yaw += 0.5f, 0}); };
    size_t sum = 0;
    auto ours = [&] {
        turn();
        props->Look();
        ++sum;
    };
    auto plain = [&] {
        turn();
        Frustum frustum(camera->Projection() * camera->View());
        seen.clear();
        for (size_t i = 0; i < spheres.size(); ++i)
            if (frustum.Intersects(vec3(spheres[i]), spheres[i].w)) seen.push_back(places[i]);
        // Adds to a sum the exit code depends on, so the loop's work can't be optimised away.
        sum += seen.size();
    };
    ours();
    auto [prop, plainProp] = bench::Best(400, ours, plain);
    std::printf("%zu props, %d seen; %.0f us\n", places.size(), props->VisibleCount(), prop * 1e6);
    bench::Verdict("props against a plain loop", prop / plainProp, 1.5);

    auto* data = new MGrassData;
    data->GrassMat = Material::Make("KTVM/Scene/Grass_4"), data->GrassMesh = mesh;
    data->grassList.resize(256 * 256);
    for (auto& cell : data->grassList) cell.id = 1;
    auto* grass = world.NewObject("Grass")->AddComponent<GPUInstancingGrass>();
    grass->grassData = data, grass->cullingCamera = camera;
    // 44 cells a side around cell 128, which the plain fill below walks as 106 to 149.
    grass->xnum = grass->ynum = 44, grass->pos = {128, 0, 128};
    gpu::Device& device = Graphics::Current().Device();
    // Room for 8,192 points; 44 * 44 cells of three use 5,808, and the fill sets the other 2,384
    // to zero.
    std::vector<vec4> points(8192);
    auto buffer = device.CreateBuffer({gpu::BufferKind::Storage, points.size() * 16, true, "plain"}, points.data());
    auto fill = [&] {
        size_t next = 0;
        for (int x = 106; x < 150; ++x) {
            for (int z = 106; z < 150; ++z) {
                const GrassConfig& cell = data->grassList[size_t(x * 256 + z)];
                points[next++] = cell.pos;
                points[next++] = {cell.color.r, cell.color.g, cell.color.b, cell.color.a};
                points[next++] = cell.Attribute;
            }
        }
        std::fill(points.begin() + long(next), points.end(), vec4(0));
        device.UpdateBuffer(buffer, 0, points.data(), points.size() * 16);
    };
    // Once before the timing, so that first-time work stays out of it.
    grass->DrawGrass();
    auto [rebuild, plainFill] = bench::Best(
        400, [&] { grass->DrawGrass(); }, fill);
    // Turns the camera first, so each round has another view to deal with.
    double send = bench::Best(400, [&] { turn(), grass->SendSeen(); });
    std::printf("a list of grass %.1f us, a plain fill %.1f us; what is seen of it, each frame %.1f us\n",
                rebuild * 1e6, plainFill * 1e6, send * 1e6);
    bench::Verdict("grass against a plain fill of its buffer", rebuild / plainFill, 1.5);
    std::fflush(stdout);
    // Leaves without running destructors or flushing streams, hence the fflush before it. The
    // status is 0 as long as something was counted in `sum`.
    std::_Exit(sum == 0);
}
