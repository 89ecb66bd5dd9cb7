/*
 * Times two ways of moving a hundred labelled bars, then a camera rig among houses, and prints the
 * best round of each. The lambda `measure` builds the plates under a fresh root, times moving them
 * together with one update of the UI, and destroys the root again, so the two runs do not weigh on
 * each other. The rig's part uses the same world afterwards, with a player that walks on each
 * round and boxes for the casts to meet.
 */
#include <cstdio>
#include <string>

#include "camera/camera_view.h"
#include "core/app_facade.h"
#include "engine/content/asset_kinds.h"
#include "engine/graphics/graphics.h"
#include "engine/physics/collider.h"
#include "engine/scene/world.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "engine/ui/ui_system.h"
#include "measure.h"

/// Plates above a hundred heads that move, against the same texts and pictures moved on one canvas; and what the
/// camera's rig and its casts take of a frame. bench_plates [FONT]
using namespace engine;

/// A name over a bar.
static SceneObject* Plate(World& world, SceneObject* parent, Font* font, int i, bool ownCanvas) {
    SceneObject* plate = world.NewObject("plate", parent, true);
    if (ownCanvas) plate->AddComponent<Canvas>()->SetOverrideSorting(true);
    world.NewObject("bar", plate, true)->AddComponent<Image>();
    auto* name = world.NewObject("name", plate, true)->AddComponent<Text>();
    name->SetFont(font), name->SetFontSize(20), name->SetText("Anna " + std::to_string(i));
    return plate;
}

int main(int count, char** words) {
    World world;
    Font* font = Font::FromFile(count > 1 ? words[1] : "/usr/share/fonts/truetype/wqy/wqy-microhei.ttc");
    if (!font) return 1;
    auto* eye = world.NewObject("eye")->AddComponent<Camera>();
    auto measure = [&](bool plates) {
        SceneObject* root = world.NewObject("canvas", nullptr, true);
        auto* canvas = root->AddComponent<Canvas>();
        canvas->SetMode(plates ? RenderMode::World : RenderMode::Camera), canvas->SetWorldCamera(eye);
        std::vector<SceneObject*> all;
        for (int i = 0; i < 100; ++i) all.push_back(Plate(world, root, font, i, plates));
        world.Frame(0.02);
        int step = 0;
        double seconds = bench::Best(300, [&] {
            // Shifts the places by 0.01 a round, starting again after 50, so that each round gives
            // the UI something new to work out.
            ++step;
            for (int i = 0; i < 100; ++i) {
                Transform& place = all[size_t(i)]->GetTransform();
                vec3 at(float(i % 10) - 5 + 0.01f * float(step % 50), float(i / 10) - 5, 20 + float(i % 7));
                if (!plates) {
                    place.SetLocalPosition(at * 30.0f);
                    continue;
                }
                place.SetPosition(at);
                place.SetRotation(eye->GetTransform().Rotation());
                // Grows with the depth, 0.2 at 20 and 0.26 at 26, so a plate keeps its size on the
                // picture.
                place.SetLocalScale(vec3(at.z * 0.01f));
            }
            world.Get<UiSystem>().UpdateNow();
        });
        // A frame runs after it, so that what the destruction leaves to do is not timed with the
        // next set.
        Destroy(root);
        world.Frame(0.02);
        return seconds * 1e6;
    };
    double flat = measure(false), plates = measure(true);
    std::printf("100 plates: %.0f us a frame; the same on one canvas: %.0f us; %.2f x\n", plates, flat, plates / flat);

    SceneObject* player = world.NewObject("player");
    SceneObject* rigObject = world.NewObject("MainCamera", player);
    rigObject->AddComponent<ZQ::Utility::CameraData>();
    world.NewObject("camera", rigObject)->AddComponent<Camera>();
    auto* rig = rigObject->AddComponent<ZQ::FwGame::CameraView>();
    rig->Init(&player->GetTransform());
    for (int i = 0; i < 400; ++i) {
        SceneObject* house = world.NewObject("house");
        // Every fourth house, from number 0 on, goes to layer 12 and the rest to 10.
        house->SetLayer(i % 4 ? 10 : 12);
        house->GetTransform().SetPosition({float(i % 20) * 8 + 6, 0, float(i / 20) * 8 + 6});
        house->AddComponent<BoxCollider>()->SetSize({4, 6, 4});
    }
    world.Frame(0.02);
    float x = 0;
    double frame = bench::Best(2000, [&] {
        // The braces evaluate left to right, so z gets the raised x and the player walks the
        // diagonal.
        player->GetTransform().SetPosition({x += 0.05f, 0, x});
        rig->EachFrame(0.02f);
    });
    // The cast alone, from where the walk ended.
    double roofs = bench::Best(2000, [&] { rig->UseRayToDealMask(0.02f); });
    std::printf("the camera's rig: %.2f us a frame among 400 houses, %.2f of them the cast for roofs\n", frame * 1e6,
                roofs * 1e6);
}
