#include "engine/script/manual.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace engine {
TEST(Manual, ListsEveryMemberWithItsSignature) {
    std::string text = ScriptManual();
    for (const char* part :
         {"\n## ZQ.Core\n", "### engine.SceneObject\nA named node",
          "- `:SendMessageCommand(text, any value?) -> boolean`", "- `position` vector3",
          "- `active` boolean, read only", "- `.New(text, engine.SceneObject?, boolean?) -> engine.SceneObject`"})
        EXPECT_THAT(text, testing::HasSubstr(part));
}
}  // namespace engine
