/*
 * Draws one frame of the town square at 667 by 375 and saves it as a picture for someone to look
 * at.
 */
#include <gmock/gmock.h>

#include "engine/graphics/device/image.h"
#include "support/town_square.h"

namespace engine {
TEST(Square, Draws) {
    World world;
    world.Get<Graphics>().SetSize(667, 375);
    TownSquare town(world);
    world.Frame(0.03);
    auto& graphics = world.Get<Graphics>();
    image::Picture picture{graphics.Width(), graphics.Height(), graphics.ReadScreen()};
    picture.Save("build/square.png");
}
}  // namespace engine
