#include "diagnostics/debug_tool.h"

#include <cmath>

#include "core/utility/format.h"
#include "diagnostics/debug_console_panel.h"
#include "diagnostics/debug_tool_util.h"
#include "diagnostics/object_size.h"
#include "engine/graphics/graphics.h"
#include "engine/gui/gui_layer.h"
#include "engine/scene/walked_collections.h"
#include "engine/script/describe.h"

using engine::Gui;
using engine::Rect;
using ZQ::Utility::Format;

void FPSCounter::Update(float seconds) {
    ++m_Count;
    m_MaxTime = std::max(m_MaxTime, seconds);
    m_Time += seconds;
    if (m_Time <= m_Interval) return;
    m_MinFPS = 1 / m_MaxTime;
    m_FPS = float(m_Count) / m_Time;
    m_Time = m_MaxTime = 0;
    m_Count = 0;
}

/// Which lines the icon has.
class DebugSettingPanel final : public DebugScrollPanel {
    void DrawContent(Gui& gui) override {
        DebugTool::Settings& settings = *DebugTool::instance()->settings();
        gui.Label("<b>Minimize</b>");
        auto box = gui.Box();
        for (auto [title, value] : {std::pair("ShowFPS", &settings.showFPS),
                                    {"ShowManaged", &settings.showManaged},
                                    {"ShowNative", &settings.showNative},
                                    {"ShowLua", &settings.showLua}})
            value->Set(DrawToggle(gui, title, *value));
    }
};
static const DebugPanelClass<DebugSettingPanel> settingPanel("DebugSettingPanel");
static const DebugPanelClass<DebugPanelGroup> panelGroup("DebugPanelGroup");

// --- its life --------------------------------------------------------------------------------------------------------

DebugTool::DebugTool() = default;
DebugTool::~DebugTool() = default;

void DebugTool::WhenCreated() {
    ComponentSingleton::WhenCreated();
#ifdef NDEBUG
    constexpr bool debugBuild = false;
#else
    constexpr bool debugBuild = true;
#endif
    if (show == ShowType::Hide || (show == ShowType::Auto && !debugBuild)) SetEnabled(false);
}
void DebugTool::WhenEnabled() {
    if (!m_Inited) Init();
    RefreshInput();
    m_Root->OnPanelEnable();
    drawing_ = GetWorld().Get<engine::GuiLayer>().Add([self = engine::Ref<DebugTool>(this)](Gui& gui) {
        if (self) self->Draw(gui);
    });
}
void DebugTool::WhenDisabled() {
    RefreshInput();
    GetWorld().Get<engine::GuiLayer>().Remove(drawing_);
    if (m_Root) m_Root->OnPanelDisable();
}
void DebugTool::EachFrame(float) {
    if (isOpen()) RefreshInput();  // another scene may have brought an event system
    m_FPSConter.Update(GetWorld().clock.realDelta);
}

void DebugTool::Init() {
    m_Inited = true;
    settings_ = std::make_unique<Settings>();
    m_Root = std::make_unique<DebugPanelRoot>();
    InitPanels();
    Rect icon = iconRect(), screen = windowRect();
    bool outside = icon.x > screen.width - 10 || icon.x + icon.width < 10 || icon.y > screen.height - 10 ||
                   icon.y + icon.height < 10;
    if (outside) SetIconRect({DEFAULT_ICON_X, DEFAULT_ICON_Y});
}
void DebugTool::InitPanels() {
    // A group comes before what it holds.
    static constexpr const char* panels[][2] = {
        {"Console", "DebugConsolePanel"},
        {"Hierarchy", "DebugHierarchyPanel"},
        {"Infomation", "DebugPanelGroup"},
        {"Infomation/System", "DebugSystemInfomationPanel"},
        {"Infomation/Environment", "DebugEnvironmentInfomationPanel"},
        {"Infomation/Screen", "DebugScreenInfomationPanel"},
        {"Infomation/Graphics", "DebugGraphicsInfomationPanel"},
        {"Infomation/Quality", "DebugQualityInfomationPanel"},
        {"Infomation/Input", "DebugPanelGroup"},
        {"Infomation/Input/Summary", "DebugSummaryInputInfomationPanel"},
        {"Infomation/Input/Touch", "DebugTouchInputInfomationPanel"},
        {"Infomation/Input/Location", "DebugLocationInputInfomationPanel"},
        {"Infomation/Input/Acceleration", "DebugAccelerationInputInfomationPanel"},
        {"Infomation/Input/Gyroscope", "DebugGyroscopeInputInfomationPanel"},
        {"Infomation/Input/Compass", "DebugCompassInputInfomationPanel"},
        {"Infomation/Other", "DebugPanelGroup"},
        {"Infomation/Other/Scene", "DebugSceneInfomationPanel"},
        {"Infomation/Other/Path", "DebugPathInfomationPanel"},
        {"Infomation/Other/Time", "DebugTimeInfomationPanel"},
        {"Profiler", "DebugPanelGroup"},
        {"Profiler/Summary", "DebugSummaryProfilerPanel"},
        {"Profiler/Memory", "DebugPanelGroup"},
        {"Profiler/Memory/All", "DebugMemoryProfilerPanel<Object>"},
        {"Profiler/Memory/Texture", "DebugMemoryProfilerPanel<Texture>"},
        {"Profiler/Memory/Mesh", "DebugMemoryProfilerPanel<Mesh>"},
        {"Profiler/Memory/Material", "DebugMemoryProfilerPanel<Material>"},
        {"Profiler/Memory/Shader", "DebugMemoryProfilerPanel<Shader>"},
        {"Profiler/Memory/AnimationClip", "DebugMemoryProfilerPanel<AnimationClip>"},
        {"Profiler/Memory/AudioClip", "DebugMemoryProfilerPanel<AudioClip>"},
        {"Profiler/Memory/Font", "DebugMemoryProfilerPanel<Font>"},
        {"Profiler/Memory/SceneObject", "DebugMemoryProfilerPanel<SceneObject>"},
        {"Profiler/Memory/Component", "DebugMemoryProfilerPanel<Component>"},
        {"Profiler/Object", "DebugObjectProfilerPanel"},
        {"Profiler/Asset", "DebugAssetPanel"},
        {"Profiler/Bundle", "DebugBundlePanel"},
        {"Profiler/Pool", "DebugPoolPanel"},
        {"Profiler/Collection", "DebugCollectionPanel"},
        {"Profiler/ObjectTransfer", "DebugObjectTransferPanel"},
        {"Profiler/Function", "DebugFunctionProfilerPanel"},
        {"Profiler/Counter", "DebugCounterPanel"},
        {"Setting", "DebugSettingPanel"},
    };
    for (auto& [path, type] : panels) AddPanel(path, MakeDebugPanel(type));
    m_Console = dynamic_cast<DebugConsolePanel*>(m_Root->GetPanel("Console"));
}
DebugPanel* DebugTool::AddPanel(const std::string& path, std::unique_ptr<DebugPanel> panel) {
    if (!m_Inited) Init();
    return m_Root->AddPanel(path, std::move(panel));
}

// --- what is seen ----------------------------------------------------------------------------------------------------

bool DebugTool::visible() {
    return hasInstance() && m_Instance->Enabled();
}
void DebugTool::SetVisible(bool wanted) {
    if (wanted && hasInstance()) m_Instance->Owner().SetActive(true);  // its own Hierarchy may have switched it off
    if (wanted == visible()) return;
    DebugTool* tool = instance();
    tool->SetEnabled(wanted);
    tool->RefreshInput();
    if (tool->m_Minimize || !tool->m_Root) return;
    wanted ? tool->m_Root->OnEnter() : tool->m_Root->OnLeave();
}
bool DebugTool::isOpen() {
    return visible() && !m_Instance->m_Minimize;
}
void DebugTool::SetMinimize(bool wanted) {
    if (wanted == m_Minimize) return;
    m_Minimize = wanted;
    RefreshInput();
    if (!visible() || !m_Root) return;
    wanted ? m_Root->OnLeave() : m_Root->OnEnter();
}
/// Open, it gets the fingers alone.
void DebugTool::RefreshInput() {
    if (isOpen() && ActiveAndEnabled()) {
        while (auto* system = engine::EventSystem::Current()) system->SetEnabled(false), silenced_.push_back(system);
        return;
    }
    for (auto& system : std::exchange(silenced_, {}))
        if (system) system->SetEnabled(true);
}

float DebugTool::windowScale() const {
    return float(GetWorld().Get<engine::Graphics>().Height()) / WINDOW_HEIGHT;
}
Rect DebugTool::windowRect() const {
    return {0, 0, float(GetWorld().Get<engine::Graphics>().Width()) / windowScale(), WINDOW_HEIGHT};
}
float DebugTool::iconButtonHeight() const {
    const Settings& s = *settings_;
    return ICON_LINE_HEIGHT * float(1 + s.showFPS + s.showManaged + s.showNative + s.showLua);
}
Rect DebugTool::iconRect() const {
    return {settings_->iconX, settings_->iconY, 150, iconButtonHeight() + 35};
}
void DebugTool::SetIconRect(const Rect& rect) {
    PlayerPrefsValue::BeginUpdate();
    settings_->iconX.Set(rect.x);
    settings_->iconY.Set(rect.y);
    PlayerPrefsValue::EndUpdate();
}

std::string DebugTool::IconText() const {
    std::string text;
    auto add = [&](const std::string& line) { text += (text.empty() ? "" : "\n") + line; };
    if (settings_->showFPS)
        add(Format("<b>FPS:{0:D2} MIN:{1:D2}</b>", int(std::lround(m_FPSConter.FPS())),
                   int(std::lround(m_FPSConter.minFPS()))));
    if (settings_->showManaged)
        add(Format("<b>Managed:{0:0.00}MB</b>", DebugToolUtil::ToMB(DebugToolUtil::HeapUsed())));
    if (settings_->showNative) {
        double now = GetWorld().clock.realTime;
        if (nativeTime_ < 0 || now - nativeTime_ > 1) native_ = ObjectSize::Total(), nativeTime_ = now;
        add(Format("<b>Native:{0:0.00}MB</b>", DebugToolUtil::ToMB(native_)));
    }
    if (settings_->showLua) add(Format("<b>Lua:{0:0.00MB}</b>", DebugToolUtil::GetLuaMemoryMB()));
    return text;
}
void DebugTool::DrawIcon(Gui& gui) {
    Rect place = iconRect();
    {
        auto window = gui.Window("DebugTool icon", place, "<b>DEBUG TOOL</b>");
        gui.DragStrip(DRAG_HEIGHT);
        gui.Space(5);
        using engine::Color;
        auto color = gui.TextColor(!m_Console                      ? Color()
                                   : m_Console->errorCount() > 0   ? Color{1, 0.35f, 0.3f, 1}
                                   : m_Console->warningCount() > 0 ? Color{1, 0.92f, 0.016f, 1}
                                                                   : Color());
        if (gui.Button(IconText(), iconButtonHeight())) SetMinimize(false);
    }
    SetIconRect(place);
}
void DebugTool::Draw(Gui& gui) {
    auto scale = gui.Scale(windowScale());
    if (m_Minimize) return DrawIcon(gui);
    Rect place = windowRect();
    auto window = gui.Window("DebugTool", place, "<b>DEBUG TOOL</b>");
    gui.DragStrip(DRAG_HEIGHT);
    gui.Space(5);
    m_Root->OnPanelGUI(gui);
}

DESCRIBE(DebugTool) {
    type.Base<engine::Component>();
    type.Field<&DebugTool::show>("show");
    type.StaticProperty<&DebugTool::visible, &DebugTool::SetVisible>("visible");
    type.StaticProperty<&DebugTool::isOpen>("isOpen");
    type.StaticProperty<&DebugTool::instance>("instance");
    type.Property<&DebugTool::minimize, &DebugTool::SetMinimize>("minimize");
}
DESCRIBE(DebugTool::ShowType) {
    type.Value("Auto", DebugTool::ShowType::Auto);
    type.Value("Show", DebugTool::ShowType::Show);
    type.Value("Hide", DebugTool::ShowType::Hide);
}

GROWS(DebugTool::silenced_);
