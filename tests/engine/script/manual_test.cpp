#include "engine/script/manual.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/files.h"
#include "engine/script/parameter_names.h"
#include "support/temporary_folder.h"

namespace engine {
TEST(Manual, ListsEveryMemberWithItsSignature) {
    std::string text = ScriptManual();
    for (const char* part :
         {"\n## ZQ.Core\n", "### engine.SceneObject\nA named node",
          "- `:SendMessageCommand(text, any value?) -> boolean`", "- `position` vector3",
          "- `active` boolean, read only", "- `.New(text, engine.SceneObject?, boolean?) -> engine.SceneObject`"})
        EXPECT_THAT(text, testing::HasSubstr(part));
}

TEST(Manual, NamesParametersAsTheSourcesDo) {
    TemporaryFolder folder;
    ASSERT_TRUE(
        WriteFile(folder.path + "/alarm.h", "class Alarm { void Ring(int32_t minutes); void Stop(bool now); };"));
    ASSERT_TRUE(WriteFile(folder.path + "/bell.h", R"(
class Bell : public NamedObject {
public:
    struct Clapper {
        float weight = 1;
    };
    explicit Bell(std::string name, bool loud = true) : name_(std::move(name)), loud_(loud) {}
    void Ring(int32_t times, std::optional<float> pause = {});
    bool Heard(float distance) const;
};)"));
    ASSERT_TRUE(WriteFile(folder.path + "/bell.cpp", R"(
static void Swing(Bell& bell, const vec3& push) { bell.Ring(int(push.x)); }
DESCRIBE(Bell) {
    type.Method<&Swing>("Push");
    type.Static<&OfCurrent<&Bell::Heard>::Call>("IsHeard");
})"));
    const ParameterNames names(folder.path);
    const struct {
        const char *method, *signature, *named;
    } cases[] = {{"Bell", "(text, boolean)", "(name: text, loud: boolean)"},
                 {"Bell", "(text)", "(name: text)"},
                 {"Stop", "(boolean)", "(now: boolean)"},  // inherited, as far as one can see
                 {"Ring", "(integer, number?)", "(times: integer, pause: number?)"},
                 {"Ring2", "(integer)", "(times: integer)"},  // one of a family
                 {"Push", "(vector3)", "(push: vector3)"},
                 {"IsHeard", "(number) -> boolean", "(distance: number) -> boolean"},
                 {"Melt", "(number)", "(number)"}};
    for (auto& [method, signature, named] : cases) EXPECT_EQ(names.Named("ZQ.Bell", method, signature), named);
}
}  // namespace engine
