/*
 * Checks the script manual from two sides. One test takes the whole text from ScriptManual and
 * looks for fragments of it. The other writes small C++ sources into a temporary folder, hands
 * that folder to ParameterNames and compares signatures before and after the names are put in.
 * Those sources are text to be read and not compiled here, so they may mention types that nobody
 * defines, such as Rope.
 */
#include "engine/script/manual.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/files.h"
#include "engine/script/parameter_names.h"
#include "support/temporary_folder.h"

namespace engine {
// Each fragment is searched for by itself, so their order in the manual isn't checked. A miss
// doesn't end the loop, and one run reports whatever is absent.
TEST(Manual, ListsEveryMemberWithItsSignature) {
    std::string text = ScriptManual();
    for (const char* part : {"\n## ZQ.Core\n", "### engine.SceneObject\nA named node",
                             "- `:SendMessageCommand(text, any value?) -> boolean`", "- `position` vector3",
                             "- `active` boolean, read only", "- `actionNavigateChange` function(number, number)",
                             "- `onValueChanged` engine.Event of function(vector2)", "- `:AddAction(function())`",
                             "- `.New(text, engine.SceneObject?, boolean?) -> engine.SceneObject`"})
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
    void Paint(Color first, Color second);
    void Listen(engine::Callback<bool(float, std::string)> told);
    using OnHeard = engine::Callback<void(int times, engine::SceneObject* who)>;
    OnHeard onHeard, onMissed;
    engine::Callback<void(float)> onSwing;
    bool Heard(float distance) const;
};)"));
    // The script names stand in the DESCRIBE block, the parameter names in the functions bound
    // there: "Push" leads to Swing, whose parameter after the Bell is push. Checked has just a
    // pack called arguments, so the names for "Colour" have to come from Bell::Paint, its template
    // argument.
    ASSERT_TRUE(WriteFile(folder.path + "/bell.cpp", R"(
static void Swing(Bell& bell, const vec3& push) { bell.Ring(int(push.x)); }
static void PullRope(Bell& bell, Rope* rope, int times) { bell.Ring(times); }
static void PullHand(Bell& bell, engine::Hand* hand, int times) { bell.Ring(times); }
template <auto member, class... A>
static void Checked(Bell& bell, A... arguments) { (bell.*member)(arguments...); }
DESCRIBE(Bell) {
    type.Method<&Swing>("Push");
    type.Method<&PullRope>("Pull");
    type.Method<&PullHand>("Pull");
    type.Method<&Checked<&Bell::Paint>>("Colour");
    type.Static<&OfCurrent<&Bell::Heard>::Call>("IsHeard");
})"));
    const ParameterNames names(folder.path);
    // Where no known function fits, the signature must come back unchanged: nothing is called
    // Melt, and (text, integer) matches neither the Rope nor the Hand overload of Pull.
    const struct {
        const char *method, *signature, *named;
    } cases[] = {{"Bell", "(text, boolean)", "(name: text, loud: boolean)"},
                 {"Bell", "(text)", "(name: text)"},
                 {"Stop", "(boolean)", "(now: boolean)"},  // inherited, as far as one can see
                 {"Ring", "(integer, number?)", "(times: integer, pause: number?)"},
                 {"Ring2", "(integer)", "(times: integer)"},  // one of a family
                 {"Push", "(vector3)", "(push: vector3)"},
                 {"Pull", "(Rope, integer)", "(rope: Rope, times: integer)"},  // types tell overloads apart
                 {"Pull", "(engine.Hand, integer)", "(hand: engine.Hand, times: integer)"},
                 {"Pull", "(text, integer)", "(text, integer)"},
                 {"Colour", "(colour, colour)", "(first: colour, second: colour)"},
                 {"Listen", "(function(number, text) -> boolean)", "(told: function(number, text) -> boolean)"},
                 {"IsHeard", "(number) -> boolean", "(distance: number) -> boolean"},
                 {"Melt", "(number)", "(number)"}};
    for (auto& [method, signature, named] : cases) EXPECT_EQ(names.Named("ZQ.Bell", method, signature), named);
    // onMissed is the second member in its declaration and has its type through the alias OnHeard,
    // so the names must be found in the alias.
    EXPECT_EQ(names.NamedCallback("ZQ.Bell", "onMissed", "function(integer, engine.SceneObject)"),
              "function(times: integer, who: engine.SceneObject)");
    // The float of onSwing has no name in the header, so there is nothing to add.
    EXPECT_EQ(names.NamedCallback("ZQ.Bell", "onSwing", "function(number)"), "function(number)");
}
}  // namespace engine
