#pragma once
#include <string>
#include <vector>

#include "engine/graphics/camera.h"
#include "engine/graphics/mesh.h"
#include "engine/navigation/nav_mesh.h"

/// Photographs a map from above, for the server's cell grid, and tells what the picture covers. Main thread.
class mapEditor final : public engine::Component {
public:
    engine::Ref<engine::Camera> cropCamera;  // looks down on the map
    engine::Ref<engine::NavMesh> m_NavMeshData;
    engine::Ref<engine::Texture> renderTexture;
    std::vector<engine::vec3> vertices;
    std::vector<int> indices;

    void WhenStarted() override;
    /// Takes the picture when the space key goes down.
    void EachFrame(float seconds) override;
    void WhenEnded() override;
    /// Saves it two folders above the project's data and answers where; an empty text when that failed.
    std::string Capture();
    /// Shows the navigation mesh by the object's mesh renderer.
    void Test();

private:
    engine::Ref<engine::Mesh> shown_;
};

/// From the flags that designers paint cells with to the server's types of cells.
struct ServerTypeConverter {
    /// The flags that are known, without all others.
    static int FilterServerUseType(int clientCode);
    /// False, with an error that names them, for flags that don't go together.
    static bool Convert2ServerType(int clientCode, int& serverCode);
    static std::string GetServerCombineNames(int serverType);
};
