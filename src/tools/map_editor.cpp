/*
 * Helps to edit maps: a component saves the cropCamera's picture as a PNG, logs how much ground
 * the main camera's screen covers, and shows the navigation mesh as an ordinary mesh. The target
 * texture is made in WhenStarted and read back by Capture, which gives up without it. Apart from
 * the component, ServerTypeConverter turns a cell's flags into a server type by way of two tables.
 */
#include "tools/map_editor.h"

#include <chrono>
#include <glm/geometric.hpp>
#include <numeric>

#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/graphics/device/image.h"
#include "engine/graphics/graphics.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/input/input.h"
#include "engine/navigation/navigation.h"
#include "engine/scene/walked_collections.h"
#include "engine/scene/world.h"
#include "engine/script/describe.h"
#include "engine/script/limits.h"
#include "tools/containers.h"
#include "tools/curves/lua_data_file.h"
#include "tools/number_text.h"

using engine::vec3;
using tools::NumberText;

void mapEditor::WhenStarted() {
    auto& graphics = GetWorld().Get<engine::Graphics>();
    engine::gpu::TextureDesc size;
    size.width = graphics.Width(), size.height = graphics.Height(), size.format = engine::gpu::Format::SRGB8_A8;
    renderTexture = engine::Texture::MakeTarget(size);
    // Only a camera that is set by now gets the target here.
    if (cropCamera) cropCamera->target = renderTexture;
}
void mapEditor::EachFrame(float) {
    if (GetWorld().Get<engine::Input>().KeyDown("space")) Capture();
}
void mapEditor::WhenEnded() {
    engine::Destroy(renderTexture.Get());
    engine::Destroy(shown_.Get());
}
std::string mapEditor::Capture() {
    auto& graphics = GetWorld().Get<engine::Graphics>();
    engine::Camera* main = engine::Camera::Main();
    if (!renderTexture || !cropCamera || !main) {
        engine::Error("{} needs a cropCamera, and the scene one tagged \"MainCamera\"", Describe());
        return {};
    }
    engine::image::Picture picture{renderTexture->Width(), renderTexture->Height(),
                                   graphics.Device().ReadPixels(renderTexture->Gpu())};
    auto now = std::chrono::system_clock::now().time_since_epoch();
    // With "assets" the two steps back lead out of the project's folder, so the picture lands
    // beside it. The name is the clock's time in milliseconds.
    std::string file = tools::ProjectPath(tools::TheProject().dataPath + "/../../" +
                                          NumberText(std::chrono::duration<double, std::milli>(now).count()) + ".png");
    // The order counts: permission is asked before a folder is made, and the picture is noted as
    // written only once it is saved. Each failure returns an empty path.
    if (!engine::ScriptsMayUse(file, true) || !engine::MakeFolders(engine::FolderOf(file)) || !picture.Save(file))
        return {};
    tools::TheProject().written.push_back(file);
    engine::Log("{}", file);

    float z = cropCamera->GetTransform().Position().z, width = float(graphics.Width()),
          height = float(graphics.Height());
    // Drops the height, so the distances below are measured along the ground: from (0, 7, 0) to
    // (3, 2, 4) counts as 5.
    auto ground = [&](float x, float y) { return main->ScreenToWorld({x, y, z}) * vec3(1, 0, 1); };
    vec3 corner = ground(0, 0);
    engine::Log("图片大小{}X{}", graphics.Width(), graphics.Height());
    engine::Log("左下角位置x:{}  y:{}", NumberText(corner.x), NumberText(corner.z));
    engine::Log("地图的长宽：{}  X  {}", NumberText(glm::distance(ground(width, 0), corner)),
                NumberText(glm::distance(ground(0, height), corner)));
    return file;
}
void mapEditor::Test() {
    vertices = GetWorld().Get<engine::Navigation>().Triangles();
    indices.resize(vertices.size());
    // Corners aren't shared between triangles, so the indices just count up.
    std::iota(indices.begin(), indices.end(), 0);
    engine::Log("======={} {}", vertices.size(), indices.size());
    auto* renderer = Owner().GetComponent<engine::MeshRenderer>();
    // By now vertices and indices are filled, so they hold the new points even without a renderer.
    if (!renderer) return engine::Error("{} shows the mesh by a MeshRenderer: add one beside it", Describe());
    engine::Destroy(shown_.Get());
    engine::MeshData data;
    data.positions = vertices;
    data.indices.assign(indices.begin(), indices.end());
    shown_ = engine::Mesh::Make("NavMesh", std::move(data));
    shown_->RecalculateNormals();
    shown_->Changed();
    renderer->SetMesh(shown_.Get());
    GetTransform().SetPosition(vec3(0));  // where the mesh's points are counted from
    GetTransform().SetRotation(engine::identity);
}

// --- cells -----------------------------------------------------------------------------------------------------------

static constexpr struct {
    // Single bits, so that a cell can carry several; 0 stands for none of them.
    int flag;
    const char* name;
} cellFlags[] = {{0, "正常"}, {2, "空"}, {4, "阻挡"}, {8, "安全"}, {16, "出生"}};
// Whole combinations are compared, so 8 and 16 together need the row 24. A combination without a
// row, such as 6, has no type.
static constexpr struct { int flags, type; } serverTypes[] = {{0, 0}, {2, 1}, {4, 2}, {8, 3}, {16, 4}, {24, 32}};

int ServerTypeConverter::FilterServerUseType(int clientCode) {
    int known = 0;
    for (auto& each : cellFlags) known |= each.flag;
    // The mask is 2 + 4 + 8 + 16 = 30, so 35 becomes 2: other bits are dropped before the lookup.
    return clientCode & known;
}
bool ServerTypeConverter::Convert2ServerType(int clientCode, int& serverCode) {
    // 0 is also the type of a cell without flags, so only the returned bool tells a failure from
    // that.
    serverCode = 0;
    int flags = FilterServerUseType(clientCode);
    for (auto& each : serverTypes)
        if (each.flags == flags) return serverCode = each.type, true;
    engine::Error("未定义组合类型：{}", GetServerCombineNames(flags));
    return false;
}
std::string ServerTypeConverter::GetServerCombineNames(int serverType) {
    using Framework::CSStringBuilder;
    // The builder's text is shared by its static calls, so it is emptied before and after use.
    // Flag 0 never passes the test below, so a cell without flags gives no names.
    CSStringBuilder::Clear();
    for (auto& each : cellFlags)
        if (each.flag & serverType) CSStringBuilder::Append(each.name, "\t");
    std::string names = CSStringBuilder::ToString();
    CSStringBuilder::Clear();
    return names;
}

DESCRIBE(mapEditor) {
    type.Base<engine::Component>();
    type.Fields<&mapEditor::cropCamera, &mapEditor::m_NavMeshData>();
    type.Methods<&mapEditor::Capture, &mapEditor::Test>();
}

GROWS(mapEditor::vertices);
GROWS(mapEditor::indices);
