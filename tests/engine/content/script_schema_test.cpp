/*
 * Compiles a schema together with the file it imports into one module and sends a nested message
 * through pb in a script to prove that the module works. Then it breaks the schema and expects an
 * error that names the place and the unknown type.
 */
#include "engine/content/script_schema.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/files.h"
#include "engine/script/convert.h"
#include "engine/script/interpreter.h"
#include "engine/script/pb/pb.h"
#include "support/temporary_folder.h"

TEST(ScriptSchema, BecomesAModuleWithItsImportsOrSaysWhatIsWrong) {
    TemporaryFolder folder;
    const std::string path = folder.path + "/game.proto";
    engine::WriteFile(folder.path + "/common.proto",
                      "syntax = \"proto3\"; package game; message Place { int32 x = 1; }");
    engine::WriteFile(
        path,
        "syntax = \"proto3\"; package game; import \"common.proto\"; message Actor { Place at = 1; string name = 2; }");
    std::string module, error;
    ASSERT_TRUE(engine::CompileSchema(path, module, error)) << error;
    engine::Interpreter lua;
    engine::OpenPb(lua.State());
    lua_setglobal(lua.State(), "pb");
    // pb.load gets this one string only, so Place from common.proto must already be inside it.
    lua.Globals().Set("schema", lua.DoString(module)[0]);
    EXPECT_EQ(lua.DoString("assert(pb.load(schema)) return pb.decode('game.Actor', pb.encode('game.Actor', { at = { x "
                           "= 7 } })).at.x")[0]
                  .Int(),
              7);

    engine::WriteFile(path, "syntax = \"proto3\";\nmessage Actor { Nowhere at = 1; }");
    EXPECT_FALSE(engine::CompileSchema(path, module, error));
    EXPECT_THAT(error, testing::AllOf(testing::HasSubstr("game.proto:2:"), testing::HasSubstr("Nowhere")));
}
