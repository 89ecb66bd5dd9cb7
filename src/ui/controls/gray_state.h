#pragma once
#include <vector>

#include "engine/scene/scene_object.h"
#include "engine/ui/graphic.h"

/// Greys the graphics of listed objects out and back. `ProcessChange` finds the graphics and takes their normal
/// colours; before it, switching changes no colour.
/// Example:
///     state->goColorList = {{background}, {icon}};
///     state->ProcessChange();
///     state->SetGray(true);
class SceneObjectGrayState : public engine::Component {
public:
    struct SceneObjectColor {
        engine::Ref<engine::SceneObject> go;  // none: an empty entry
        engine::Color color{1, 1, 1, 1}, grayColor{0.5f, 0.5f, 0.5f, 1};
        engine::Ref<engine::Graphic> graphic;
        bool mStart = false;  // the normal colour has been taken

        void ProcessGraphic(bool gray);
        void ChangeColor(bool gray);
        void Init();
        void Clear();
    };

    std::vector<SceneObjectColor> goColorList;
    bool isGray = false;

    void SetGray(bool gray);
    /// After a change of the list.
    void ProcessChange();
};
