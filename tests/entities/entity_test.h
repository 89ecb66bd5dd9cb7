#pragma once
#include <gtest/gtest.h>

#include "engine/scene/world.h"
#include "engine/script/interpreter.h"
#include "entities/entity_main_player.h"
#include "entities/entity_monster.h"
#include "support/game_test.h"

/// Entities without templates and content: an object with an agent, bound to a table of the scripts, whose calls land
/// in the text `said`.
///     EntityTest test;
///     auto* wolf = test.Make<EntityMonster>("{ id = 7, onSkillEnd = note('end') }");
///     wolf->ChangeState(...); EXPECT_EQ(test.Said(), "end(true)");
struct EntityTest {
    GameTest game;
    EntityTest() {
        game.StartScripts(R"(
            zq, said = {}, ''
            local function show(value) return type(value) == 'number' and ('%g'):format(value) or tostring(value) end
            function note(name, result)
                return function(self, ...)
                    local words = {}
                    for i = 1, select('#', ...) do words[i] = show((select(i, ...))) end
                    said = said .. (said == '' and '' or ' ') .. name .. '(' .. table.concat(words, ', ') .. ')'
                    return result
                end
            end)");
    }
    engine::Interpreter& Lua() { return *game.Lua().lua(); }
    engine::LuaTable Table(const std::string& text) { return Lua().DoString("return " + text).at(0).Table(); }
    std::string Said() {
        std::string text = Lua().Find("said").Text();
        Lua().Globals().Set("said", std::string());
        return text;
    }
    template <class T>
    T* Object(const std::string& name = "entity") {
        engine::SceneObject* object = game.world.NewObject(name);
        game.world.NewObject("Agent", object);
        return object->AddComponent<T>();
    }
    template <class T>
    T* Make(const std::string& table) {
        T* entity = Object<T>();
        entity->OnCreateEntity(Table(table));
        return entity;
    }
};
