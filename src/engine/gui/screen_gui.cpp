/*
 * Draws panels with Dear ImGui as a backend of its own, and lays out things itself instead of
 * using the library's flow. `Frame` refreshes the letter texture, feeds input, runs the caller's
 * drawing function between `NewFrame` and `Render`, then sends the triangles to the GPU. During
 * the drawing, scopes push onto stacks in `State` and `End` pops them, so they must close in
 * reverse order. The innermost `Area` hands out places through `Next`, in pixels of the window's
 * content, while callers give sizes in units that `scale` turns into pixels. Drags are claimed
 * through `dragTaken`, so that one thing moves at a time.
 */
#include "engine/gui/screen_gui.h"

#include <imgui.h>
#include <imgui_internal.h>
#include <imgui_stdlib.h>

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <unordered_map>

#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/base/text.h"
#include "engine/graphics/graphics.h"
#include "engine/input/input.h"
#include "engine/scene/world.h"

namespace engine {
namespace {

// Tells `End` what a closing scope has to undo. Rows, columns and boxes share its default branch,
// because their `Area` already says how to finish.
enum { ScaleEnd, WindowEnd, RowEnd, ColumnEnd, BoxEnd, ScrollEnd, TintEnd, TextColorEnd, MarkEnd, FontEnd };

// `gap` separates neighbours and `inset` keeps content off the border of a window or box. Both are
// multiplied by the scale where they are used.
constexpr float gap = 3, inset = 5;  // units

// Places come in pixels from the top left. `screen.xy` holds 2 / size, so in a width of 1280, x =
// 640 gives 640 * 2 / 1280 - 1 = 0, the middle; y is flipped because clip space points up. The
// power of 2.2 turns the colours into roughly linear values.
constexpr char vertexShader[] = R"(#version 320 es
layout(location = 0) in vec2 place;
layout(location = 3) in vec4 color;
layout(location = 4) in vec2 uv;
uniform vec4 screen;
out vec4 tint;
out vec2 at;
void main() {
    tint = vec4(pow(color.rgb, vec3(2.2)), color.a);
    at = uv;
    gl_Position = vec4(place.x * screen.x - 1.0, 1.0 - place.y * screen.y, 0.0, 1.0);
}
)";
// The letter texture has one channel, the coverage, which scales alpha. Filled shapes go through
// the same shader, since Dear ImGui points them at a white pixel in the atlas.
constexpr char fragmentShader[] = R"(#version 320 es
precision highp float;
uniform sampler2D letters;
in vec4 tint;
in vec2 at;
out vec4 result;
void main() { result = vec4(tint.rgb, tint.a * texture(letters, at).r); }
)";

/// The keys that editing a text needs, as the input and Dear ImGui call them.
constexpr std::pair<const char*, int> editKeys[] = {{"tab", ImGuiKey_Tab},
                                                    {"left", ImGuiKey_LeftArrow},
                                                    {"right", ImGuiKey_RightArrow},
                                                    {"up", ImGuiKey_UpArrow},
                                                    {"down", ImGuiKey_DownArrow},
                                                    {"home", ImGuiKey_Home},
                                                    {"end", ImGuiKey_End},
                                                    {"delete", ImGuiKey_Delete},
                                                    {"backspace", ImGuiKey_Backspace},
                                                    {"return", ImGuiKey_Enter},
                                                    {"escape", ImGuiKey_Escape},
                                                    {"a", ImGuiKey_A},
                                                    {"c", ImGuiKey_C},
                                                    {"v", ImGuiKey_V},
                                                    {"x", ImGuiKey_X},
                                                    {"y", ImGuiKey_Y},
                                                    {"z", ImGuiKey_Z}};

/// Where the next things go, in pixels of the window's content.
struct Area {
    // `left` and `width` bound the content, and `y` is where the next thing begins. In a row `y`
    // stays at the top while `x` moves.
    float left = 0, y = 0, width = 0;
    // `Scroll` reads this to fill what is left of a window.
    float bottom = 0;  // below 0: it grows as needed
    // Widths in pixels; `Row` has already resolved the shares.
    std::vector<float> cells;
    size_t cell = 0;
    float x = 0, height = 0;  // of a row: where the next cell begins, and the highest one so far
    bool row = false, box = false;
    // The outer upper edge, before `inset` moved `y` down. The outline of a box starts here, and
    // an empty area ends no higher.
    float top = 0;
};
}  // namespace

// Everything kept between frames, together with the stacks of the frame being drawn. The helpers
// here work in pixels, the public methods in units.
struct ScreenGui::State {
    explicit State(World& world) : world(world) {}
    World& world;
    ImGuiContext* context = nullptr;

    // --- the device's side ---
    gpu::Owned<gpu::ProgramId> program;
    gpu::Owned<gpu::TextureId> letters;
    gpu::Owned<gpu::BufferId> vertices, indices;
    gpu::Owned<gpu::GeometryId> geometry;
    // Sizes of the two buffers in bytes, not in elements.
    size_t vertexRoom = 0, indexRoom = 0;
    // The bytes of the font file. The atlas reads them without owning them, so they must stay here
    // while it can be rebuilt.
    std::string font;
    std::vector<bool> known = std::vector<bool>(0x10000);  // characters that are drawn
    // Kept across rebuilds, because each rebuild starts from an empty atlas and needs the whole
    // list again.
    std::vector<ImWchar> added;
    // Height in pixels at which the letters are rasterised; other sizes are stretched from it.
    float letterSize = 0;
    bool stale = true;

    // --- this frame ---
    float scale = 1, fontSize = 16;
    float lineHeight = 24;  // units
    std::vector<float> scales, fontSizes;
    std::vector<Color> tints, textColors;
    Color tint, textColor;
    // A depth rather than a flag, so that an inner marked scope can end without unmarking the
    // outer one.
    int marked = 0;
    std::vector<Area> areas;
    // Points at the caller's rectangle, which therefore must outlive the window's scope. The scale
    // is the one the window was opened with, whatever is set inside it later.
    struct OpenWindow {
        Rect* place;
        float scale;
    };
    std::vector<OpenWindow> windows;
    std::vector<vec2*> scrolls;
    std::unordered_map<ImGuiID, int> seen;  // captions of this frame, to tell equal ones apart
    bool dragTaken = false;                 // by something that is dragged itself
    // The field being edited as seen in this frame, the one from the frame before, and the one
    // that `Focus` asked for but that has not been drawn yet.
    std::string focused, lastFocused, wanted;

    float Letter() const { return std::max(1.0f, fontSize * scale); }
    // The tint multiplies each channel: a colour with alpha 0.5 under a tint with alpha 0.5 comes
    // out at 0.25.
    ImU32 Paint(Color color) const {
        return ImGui::ColorConvertFloat4ToU32({color.r * tint.r, color.g * tint.g, color.b * tint.b, color.a * tint.a});
    }

    /// Marks characters that were never drawn; the next frame has them.
    void Need(std::string_view text) {
        for (size_t i = 0; i < text.size();) {
            // ASCII is in the atlas's default ranges, so it needs no bookkeeping.
            if (static_cast<unsigned char>(text[i]) < 0x80) {
                ++i;
                continue;
            }
            char32_t c = NextCodePoint(text, i);
            // Code points from 0x10000 up have no slot in `known` and are passed over.
            if (c >= known.size() || known[c]) continue;
            known[c] = true;
            added.push_back(ImWchar(c));
            stale = true;
        }
    }
    // Rebuilds the atlas and its texture from scratch. It has to run outside `NewFrame` and
    // `Render`, as Dear ImGui locks the atlas between them; `Frame` calls it just before.
    void MakeLetters(gpu::Device& device) {
        ImGuiIO& io = ImGui::GetIO();
        io.Fonts->Clear();
        // Read once. When the file is missing, a single space is stored: it is not empty, so the
        // read isn't repeated, and its size of 1 selects the built-in font below.
        if (font.empty())
            font = ReadFile(TheFolders().package + "/resources/Fonts/default.ttc").value_or(std::string(1, ' '));
        ImFontGlyphRangesBuilder builder;
        builder.AddRanges(io.Fonts->GetGlyphRangesDefault());
        for (ImWchar c : added) builder.AddChar(c);
        ImVector<ImWchar> ranges;
        builder.BuildRanges(&ranges);
        ImFontConfig config;
        // Otherwise the atlas would free memory that belongs to the string `font`.
        config.FontDataOwnedByAtlas = false;
        config.OversampleH = config.OversampleV = 1;
        config.PixelSnapH = true;
        if (font.size() > 1)
            io.Fonts->AddFontFromMemoryTTF(font.data(), int(font.size()), letterSize, &config, ranges.Data);
        else
            io.Fonts->AddFontDefault();
        io.Fonts->TexDesiredWidth = 1024;
        unsigned char* pixels = nullptr;
        int width = 0, height = 0;
        // This call builds the atlas, so `ranges` and `config` have to live until here; the atlas
        // keeps just a pointer to the ranges.
        io.Fonts->GetTexDataAsAlpha8(&pixels, &width, &height);
        letters = {device,
                   device.CreateTexture(
                       {.width = width, .height = height, .format = gpu::Format::R8, .name = "panel letters"}, pixels)};
        // The value is not looked at when drawing, because `Render` binds `letters` for every
        // command.
        io.Fonts->SetTexID(reinterpret_cast<ImTextureID>(1));
        stale = false;
    }

    // The input counts y from the bottom and Dear ImGui from the top, hence `height - y`. A touch
    // takes precedence over the mouse.
    void ReadInput(float height) {
        ImGuiIO& io = ImGui::GetIO();
        Input& input = world.Get<Input>();
        bool down = false;  // also when a frame has lifted and pressed it again: the release comes first
        if (!input.Touches().empty()) {
            const Touch& touch = input.Touches().front();
            io.MousePos = {touch.position.x, height - touch.position.y};
            // If a touch begins while the button still counts as held, this frame reports it as
            // up. The next frame, when the touch has left `Began`, reports it as down, so both the
            // release and the new press are noticed.
            down = touch.phase < TouchPhase::Ended && !(touch.phase == TouchPhase::Began && io.MouseDown[0]);
        } else if (input.HasMouse()) {
            io.MousePos = {input.MousePosition().x, height - input.MousePosition().y};
            down = input.Button(0) && !(input.ButtonDown(0) && io.MouseDown[0]);
        } else {
            io.MousePos = {-FLT_MAX, -FLT_MAX};  // no finger is over anything
        }
        // Makes the movement of this frame zero. Without it the jump from the old position to the
        // new finger would count as a drag and could scroll a list.
        if (down && !io.MouseDown[0]) io.MousePosPrev = io.MousePos;  // another finger, or one that came from afar
        io.MouseDown[0] = down;
        io.MouseWheel = input.Wheel().y;
        // Indexing by `ImGuiKey` works because the constructor maps each key to itself.
        for (auto& [name, key] : editKeys) io.KeysDown[key] = input.Key(name);
        io.KeyCtrl = input.Key("left ctrl") || input.Key("right ctrl");
        io.KeyShift = input.Key("left shift") || input.Key("right shift");
        // With ctrl held, letters are shortcuts such as copy and paste and must not be typed as
        // text as well.
        if (!io.KeyCtrl && !input.Text().empty()) {
            Need(input.Text());
            io.AddInputCharactersUTF8(input.Text().c_str());
        }
    }

    // --- layout ---
    /// The place of the next thing. In a row its cell, else the whole width.
    Rect Next(float height) {
        Area& area = areas.back();
        if (!area.row) {
            // `height` is already in pixels. With a scale of 2, a line of 24 units comes in as 48,
            // and `y` moves on by 48 + 3 * 2 = 54.
            Rect place{area.left, area.y, area.width, height};
            area.y += height + gap * scale;
            return place;
        }
        // After the listed cells, a further thing gets whatever width remains, which may be 0.
        float width =
            area.cell < area.cells.size() ? area.cells[area.cell] : std::max(0.0f, area.left + area.width - area.x);
        ++area.cell;
        Rect place{area.x, area.y, width, height};
        area.x += width + gap * scale;
        // `End` needs the tallest cell to know where the row stops.
        area.height = std::max(area.height, height);
        return place;
    }
    /// Something whose height is only known at its end; `Leave` tells it.
    Area Enter() {
        // `Next(0)` takes a cell in a row, but elsewhere it also adds a gap below a thing of no
        // height. That step is undone here, since `Leave` sets `y` from the real bottom.
        Area& area = areas.back();
        Rect place = Next(0);
        if (!area.row) area.y = place.y;
        Area inner;
        inner.left = place.x, inner.top = inner.y = place.y, inner.width = place.width, inner.bottom = area.bottom;
        return inner;
    }
    // Must run when the parent is on top of `areas` again. In a row the bottom becomes a height,
    // measured from the row's top; elsewhere the next thing goes a gap below it.
    void Leave(float bottom) {
        Area& area = areas.back();
        if (area.row)
            area.height = std::max(area.height, bottom - area.y);
        else
            area.y = bottom + gap * scale;
    }
    /// From a window's content to the screen.
    static ImVec2 OnScreen(float x, float y) {
        // Content moves up as the window scrolls, so the scroll offset is subtracted.
        ImGuiWindow* window = ImGui::GetCurrentWindow();
        return {window->Pos.x - window->Scroll.x + x, window->Pos.y - window->Scroll.y + y};
    }
    void Fill(const Rect& place, Color color, bool line = false) {
        ImVec2 from = OnScreen(place.x, place.y), to = OnScreen(place.x + place.width, place.y + place.height);
        auto* list = ImGui::GetWindowDrawList();
        if (line)
            list->AddRect(from, to, Paint(color), 3 * scale);
        else
            list->AddRectFilled(from, to, Paint(color), 3 * scale);
    }

    // --- texts ---
    /// Draws, or only measures when there is no place. Lines that are too long go on below when `wrap` is set.
    vec2 Write(std::string_view text, const ImVec2* at, float wrap, const ImVec4* clip) {
        // Even a pure measurement announces its characters, so they are in the atlas by the next
        // frame.
        Need(text);
        ImFont* letter = ImGui::GetFont();
        float size = Letter(), x = 0, y = 0, width = 0;
        for (const GuiSpan& span : SplitTags(text)) {
            std::string_view left = span.text;
            while (true) {
                std::string_view line = left.substr(0, left.find('\n'));
                const char *from = line.data(), *to = from + line.size();
                // Wrapping applies to a piece that starts a line. One that follows another on the
                // same line is written without it, because wrapped lines would go back to that
                // piece's own left edge.
                float wrapped = x == 0 ? wrap : 0;
                ImVec2 extent = letter->CalcTextSizeA(size, 3e38f, wrapped, from, to);
                if (at && !line.empty()) {
                    ImU32 color = Paint(span.colored ? span.color : textColor);
                    auto* list = ImGui::GetWindowDrawList();
                    list->AddText(letter, size, {at->x + x, at->y + y}, color, from, to, wrapped, clip);
                    // Bold is the same text drawn twice, shifted by 1/24 of its size: about 0.7
                    // pixels at 16.
                    if (span.bold)
                        list->AddText(letter, size, {at->x + x + size / 24, at->y + y}, color, from, to, wrapped, clip);
                }
                x += extent.x;
                width = std::max(width, x);
                // The height tells whether the piece was wrapped. At size 16, three lines measure
                // 48, so `y` moves by 32 and stays on the last one. The margin of 1.5 keeps a
                // single line from counting.
                if (extent.y > size * 1.5f) y += extent.y - size;
                // No line break was left, so the next span goes on at the current `x`. For "a\nb"
                // the first turn takes "a", drops two characters and returns `x` to 0; the second
                // takes "b" and stops here.
                if (line.size() == left.size()) break;
                left.remove_prefix(line.size() + 1);
                x = 0, y += size;
            }
        }
        // The last line is added here, so an empty text is still one line high.
        return {width, y + size};
    }
    /// Inside a place, in its middle when `centered`, cut where it ends.
    void WriteIn(const Rect& place, std::string_view text, bool centered, float wrap = 0) {
        ImVec2 from = OnScreen(place.x, place.y);
        // Text that begins below the window or ends above the screen is skipped before the costly
        // measuring.
        if (from.y > ImGui::GetWindowPos().y + ImGui::GetWindowSize().y || from.y + place.height < 0) return;
        vec2 extent = Write(text, nullptr, wrap, nullptr);
        ImVec2 at = from;
        // A text larger than its place starts at the edge, so that its beginning stays visible.
        if (centered) at.x += std::max(0.0f, (place.width - extent.x) / 2);
        at.y += std::max(0.0f, (place.height - extent.y) / 2);
        // Whole pixels keep the letters sharp.
        at = {std::floor(at.x), std::floor(at.y)};
        ImVec4 clip(from.x, from.y, from.x + place.width, from.y + place.height);
        Write(text, &at, wrap, &clip);
    }

    // --- what is pressed ---
    /// Whether it was pressed and let go without a drag.
    bool Hit(const Rect& place, ImGuiID id) {
        // Dear ImGui doesn't accept an invisible button of size zero.
        if (place.width < 1 || place.height < 1) return false;
        ImGui::SetCursorPos({place.x, place.y});
        ImGui::PushID(int(id));
        bool pressed = ImGui::InvisibleButton("b", {place.width, place.height});
        ImGui::PopID();
        // Half a line is the allowance for a shaky finger. With 34 units at scale 1 that is 17
        // pixels, compared squared as 289. `End` starts to scroll beyond the same distance, so one
        // gesture doesn't both scroll and press.
        float reach = lineHeight / 2 * scale;
        return pressed && ImGui::GetIO().MouseDragMaxDistanceSqr[0] < reach * reach;
    }
    /// By place: captions of buttons change.
    static ImGuiID PlaceId(const Rect& place) {
        // Whole pixels of the window's content, so scrolling leaves the id alone while a shift in
        // the layout changes it.
        int at[2] = {int(place.x), int(place.y)};
        return ImHashData(at, sizeof(at), 1);
    }
    /// By text without numbers: rows move and count.
    ImGuiID TextId(std::string_view text) {
        ImGuiID id = 2;
        for (char c : text)
            if (c < '0' || c > '9') id = id * 31 + ImGuiID(static_cast<unsigned char>(c));
        // "Item 1" and "Item 2" hash alike once the digits are gone; the count then adds 7919 to
        // the first and 15838 to the second. It restarts each frame, so equal captions are told
        // apart by their order.
        return id + ImGuiID(++seen[id]) * 7919;
    }
    bool Press(const Rect& place, std::string_view text, bool on = false) {
        // Must come first: the questions about active and hovered below refer to the item
        // submitted last.
        bool pressed = Hit(place, PlaceId(place));
        Color ground = ImGui::IsItemActive()    ? Color{0.16f, 0.42f, 0.7f, 1}
                       : on                     ? Color{0.2f, 0.45f, 0.72f, 1}
                       : ImGui::IsItemHovered() ? Color{0.36f, 0.4f, 0.46f, 1}
                                                : Color{0.27f, 0.3f, 0.35f, 1};
        Fill(place, ground);
        WriteIn(place, text, true);
        return pressed;
    }
    /// Sliders and fields, which Dear ImGui draws itself.
    void BeginWidget(const Rect& place, std::string_view id) {
        ImGui::SetCursorPos({place.x, place.y});
        ImGui::SetNextItemWidth(std::max(1.0f, place.width));
        // The widgets themselves use fixed labels such as "##field", so the pushed id is what
        // tells them apart. `EndWidget` has to follow to balance both stacks.
        ImGui::PushID(id.data(), id.data() + id.size());
        // The padding makes the widget as tall as a line: with 24 units, scale 1 and letters of
        // 16, it is (24 - 16) / 2 = 4 above and below.
        ImGui::PushStyleVar(ImGuiStyleVar_FramePadding,
                            {4 * scale, std::max(0.0f, (lineHeight * scale - ImGui::GetFontSize()) / 2)});
    }
    static void EndWidget() {
        ImGui::PopStyleVar();
        ImGui::PopID();
    }

    void Render(gpu::Device& device, gpu::TextureId screen, int width, int height);
};

ScreenGui::ScreenGui(World& world) : state_(std::make_unique<State>(world)) {
    IMGUI_CHECKVERSION();
    state_->context = ImGui::CreateContext();
    ImGui::SetCurrentContext(state_->context);
    ImGuiIO& io = ImGui::GetIO();
    // Without names Dear ImGui writes neither a settings file nor a log.
    io.IniFilename = io.LogFilename = nullptr;
    // Permits draw lists with more vertices than 16-bit indices can reach. `Render` keeps the
    // promise by adding `VtxOffset` to the base vertex.
    io.BackendFlags |= ImGuiBackendFlags_RendererHasVtxOffset;
    for (int key = 0; key < ImGuiKey_COUNT; ++key) io.KeyMap[key] = key;
    // The clipboard functions get this pointer back, so the object must stay at its address as
    // long as the context lives.
    io.ClipboardUserData = this;
    io.SetClipboardTextFn = [](void* self, const char* text) { static_cast<ScreenGui*>(self)->Copy(text); };
    io.GetClipboardTextFn = [](void* self) {
        // Dear ImGui receives a bare pointer, so the text has to survive the return.
        static std::string kept;
        kept = static_cast<ScreenGui*>(self)->state_->world.Get<Input>().Clipboard();
        return kept.c_str();
    };
    ImGui::StyleColorsDark();
}
ScreenGui::~ScreenGui() {
    ImGui::DestroyContext(state_->context);
}

void ScreenGui::Frame(const std::function<void()>& draw) {
    State& s = *state_;
    Graphics& graphics = s.world.Get<Graphics>();
    int width = graphics.Width(), height = graphics.Height();
    // Without a surface the drawing function isn't called at all.
    if (width < 1 || height < 1) return;
    ImGui::SetCurrentContext(s.context);
    ImGuiIO& io = ImGui::GetIO();
    // 16 pixels on a screen 720 high, growing with it: 1080 gives 24. A change of size makes the
    // atlas stale.
    float letter = std::max(8.0f, std::round(16 * float(height) / 720));
    if (letter != s.letterSize) s.letterSize = letter, s.stale = true;
    gpu::Device& device = graphics.Device();
    if (s.stale || !s.letters) s.MakeLetters(device);
    io.DisplaySize = {float(width), float(height)};
    // Dear ImGui requires a positive time step, also while the clock stands still.
    io.DeltaTime = std::max(0.0001f, s.world.clock.realDelta);
    s.ReadInput(float(height));
    s.lineHeight = s.world.Get<Input>().HasMouse() ? 24 : 34;  // a finger needs more room
    s.seen.clear();
    s.dragTaken = false;
    // Starts empty; a field that is still being edited enters its id again when it is drawn.
    s.lastFocused = std::exchange(s.focused, {});
    s.scale = 1, s.fontSize = 16, s.tint = s.textColor = Color();
    ImGui::NewFrame();
    draw();
    ImGui::Render();
    // Tells the input when editing starts or stops. Going from one field straight to another
    // changes nothing here.
    if (s.focused.empty() != s.lastFocused.empty()) {
        Rect place{0, 0, float(width), float(height) / 2};
        s.world.Get<Input>().EditText(s.focused.empty() ? nullptr : &place);
    }
    s.Render(device, graphics.Screen(), width, height);
}

void ScreenGui::State::Render(gpu::Device& device, gpu::TextureId screen, int width, int height) {
    ImDrawData* data = ImGui::GetDrawData();
    if (!data || data->TotalIdxCount == 0) return;
    if (!program) {
        // A program that failed once is not tried again each frame.
        if (program.Tried()) return;
        std::string errors;
        program = {device, device.CreateProgram({"panels", vertexShader, fragmentShader, ""}, errors)};
        if (!errors.empty()) Error("the shader of the developers' panels: {}", errors);
        if (!program) return;
    }
    size_t vertexSize = size_t(data->TotalVtxCount) * sizeof(ImDrawVert);
    size_t indexSize = size_t(data->TotalIdxCount) * sizeof(ImDrawIdx);
    // Room for twice the need is made, so that slow growth doesn't recreate the buffers every
    // frame. The geometry refers to both buffers and is therefore made anew with them.
    if (!geometry || vertexSize > vertexRoom || indexSize > indexRoom) {
        vertexRoom = std::max(vertexRoom, vertexSize * 2), indexRoom = std::max(indexRoom, indexSize * 2);
        vertices = {device, device.CreateBuffer({gpu::BufferKind::Vertex, vertexRoom, true, "panels"})};
        indices = {device, device.CreateBuffer({gpu::BufferKind::Index, indexRoom, true, "panels"})};
        gpu::GeometryDesc desc;
        desc.attributes = {{gpu::Semantic::Position, 2, gpu::Scalar::Float, offsetof(ImDrawVert, pos)},
                           {gpu::Semantic::Uv0, 2, gpu::Scalar::Float, offsetof(ImDrawVert, uv)},
                           {gpu::Semantic::Color, 4, gpu::Scalar::ByteNormal, offsetof(ImDrawVert, col)}};
        desc.streams = {{vertices, sizeof(ImDrawVert)}};
        desc.indices = indices;
        desc.wideIndices = sizeof(ImDrawIdx) == 4;
        desc.name = "panels";
        geometry = {device, device.CreateGeometry(desc)};
    }
    // All lists are joined so that each buffer is updated once a frame.
    std::vector<ImDrawVert> allVertices;
    std::vector<ImDrawIdx> allIndices;
    for (int i = 0; i < data->CmdListsCount; ++i) {
        const ImDrawList& list = *data->CmdLists[i];
        allVertices.insert(allVertices.end(), list.VtxBuffer.begin(), list.VtxBuffer.end());
        allIndices.insert(allIndices.end(), list.IdxBuffer.begin(), list.IdxBuffer.end());
    }
    device.UpdateBuffer(vertices, 0, allVertices.data(), vertexSize);
    device.UpdateBuffer(indices, 0, allIndices.data(), indexSize);

    gpu::TargetKeeper keeper(device);
    device.SetTarget({screen});
    gpu::RenderState look;
    look.SetBlend(gpu::Blend::SourceAlpha, gpu::Blend::OneMinusSourceAlpha);
    // Alpha is added in full: 0.5 over an opaque screen gives 0.5 + 1 * 0.5 = 1. Weighted by
    // itself it would give 0.75 and leave the screen partly transparent.
    look.sourceAlpha = gpu::Blend::One;
    // The order of the commands alone decides what covers what.
    look.depth = gpu::Compare::Off, look.depthWrite = false, look.cull = gpu::Cull::Off;
    device.SetState(look);
    device.SetProgram(program);
    const float toClip[4] = {2 / float(width), 2 / float(height), 0, 0};
    if (const gpu::ProgramInfo* info = device.Describe(gpu::ProgramId(program)))
        for (const gpu::Uniform& uniform : info->uniforms) {
            if (uniform.name == "screen") device.SetUniform(program, uniform, toClip);
            if (uniform.name == "letters") device.SetTexture(uniform.unit, letters);
        }
    uint32_t firstIndex = 0;
    int32_t firstVertex = 0;
    for (int i = 0; i < data->CmdListsCount; ++i) {
        const ImDrawList& list = *data->CmdLists[i];
        for (const ImDrawCmd& command : list.CmdBuffer) {
            int left = std::clamp(int(command.ClipRect.x), 0, width),
                top = std::clamp(int(command.ClipRect.y), 0, height);
            int right = std::clamp(int(command.ClipRect.z), 0, width);
            int bottom = std::clamp(int(command.ClipRect.w), 0, height);
            if (right <= left || bottom <= top || command.ElemCount == 0) continue;
            // The scissor counts from the bottom: with a height of 720, a clip from 100 to 300
            // starts at 720 - 300 = 420 and is 200 high.
            device.SetScissor({left, height - bottom, right - left, bottom - top});
            device.Draw({.geometry = geometry,
                         .first = firstIndex + command.IdxOffset,
                         .count = command.ElemCount,
                         .baseVertex = firstVertex + int32_t(command.VtxOffset)});
        }
        // Indices count from the start of their own list, so both offsets move on by a whole list,
        // even if some of its commands were skipped.
        firstIndex += uint32_t(list.IdxBuffer.Size), firstVertex += list.VtxBuffer.Size;
    }
    device.DisableScissor();
}

// Undoes what the opening method pushed. Each branch takes the top of its stack without checking
// it, so every call needs its matching opening.
void ScreenGui::End(int what) {
    State& s = *state_;
    auto back = [](auto& now, auto& before) { now = before.back(), before.pop_back(); };
    switch (what) {
        case ScaleEnd:
            return back(s.scale, s.scales);
        case FontEnd:
            return back(s.fontSize, s.fontSizes);
        case TintEnd:
            return back(s.tint, s.tints);
        case TextColorEnd:
            return back(s.textColor, s.textColors);
        case MarkEnd:
            --s.marked;
            return;
        case WindowEnd:
            s.areas.pop_back(), s.windows.pop_back();
            ImGui::End();
            // Matches the three style variables pushed in `Window`.
            ImGui::PopStyleVar(3);
            return;
        case ScrollEnd: {
            ImGuiWindow* window = ImGui::GetCurrentWindow();
            // Things are placed by hand, so a tiny item at the end tells Dear ImGui how tall the
            // content is and how far it can scroll.
            ImGui::SetCursorPos({0, s.areas.back().y});
            ImGui::Dummy({1, 1});
            s.areas.pop_back();
            ImGuiIO& io = ImGui::GetIO();
            float reach = s.lineHeight / 2 * s.scale;
            bool bar = ImGui::GetActiveID() == ImGui::GetWindowScrollbarID(window, ImGuiAxis_Y);
            // Scrolls by dragging the content if the press began inside this list, went beyond
            // half a line, and neither the scrollbar nor something else claimed it. Inner lists
            // end first and so get the first chance.
            if (io.MouseDown[0] && !s.dragTaken && !bar && io.MouseDelta.y != 0 &&
                window->InnerRect.Contains(io.MouseClickedPos[0]) && io.MouseDragMaxDistanceSqr[0] > reach * reach) {
                // Subtracting makes the content follow the finger: 10 pixels down lower the scroll
                // by 10.
                ImGui::SetScrollY(std::clamp(ImGui::GetScrollY() - io.MouseDelta.y, 0.0f, ImGui::GetScrollMaxY()));
                s.dragTaken = true;  // the innermost one moves
            }
            *s.scrolls.back() = {0, ImGui::GetScrollY() / s.scale};
            s.scrolls.pop_back();
            ImGui::EndChild();
            return;
        }
        default: {  // rows, columns, boxes
            Area area = std::move(s.areas.back());
            s.areas.pop_back();
            // `Next` left a gap after the last thing, which is taken off again. From a top of 10
            // at scale 1, two lines of 24 bring `y` to 64, so the bottom is 61. The maximum covers
            // an area without content.
            float bottom = area.row ? area.y + area.height : std::max(area.top, area.y - gap * s.scale);
            if (area.box) {
                float edge = inset * s.scale;
                bottom += edge;
                s.Fill({area.left - edge, area.top, area.width + edge * 2, bottom - area.top}, {1, 1, 1, 0.18f}, true);
            }
            // The area is already popped, so this reports to its parent.
            s.Leave(bottom);
        }
    }
}

// Replaces the outer scale rather than multiplying it. The lower limit keeps the divisions by it
// finite.
Gui::Scope ScreenGui::Scale(float pixels) {
    state_->scales.push_back(state_->scale);
    state_->scale = std::max(0.01f, pixels);
    return {*this, ScaleEnd};
}
vec2 ScreenGui::Size() const {
    ImVec2 size = ImGui::GetIO().DisplaySize;
    return {size.x / state_->scale, size.y / state_->scale};
}

// `place` is in units and is kept by address until the scope ends, because `DragStrip` may move
// it.
Gui::Scope ScreenGui::Window(std::string_view id, Rect& place, std::string_view title) {
    State& s = *state_;
    float scale = s.scale;
    ImGui::SetNextWindowPos({place.x * scale, place.y * scale});
    ImGui::SetNextWindowSize({std::max(1.0f, place.width * scale), std::max(1.0f, place.height * scale)});
    ImGui::PushStyleVar(ImGuiStyleVar_WindowPadding, {0, 0});
    ImGui::PushStyleVar(ImGuiStyleVar_WindowMinSize, {1, 1});
    ImGui::PushStyleVar(ImGuiStyleVar_ScrollbarSize, 14 * scale);
    ImGui::SetNextWindowBgAlpha(0.97f);
    ImGui::Begin(std::string(id).c_str(), nullptr,
                 ImGuiWindowFlags_NoDecoration | ImGuiWindowFlags_NoMove | ImGuiWindowFlags_NoSavedSettings |
                     ImGuiWindowFlags_NoScrollWithMouse | ImGuiWindowFlags_NoNav);
    // Brings the widgets that Dear ImGui draws to 16 units. At scale 1.5 with letters made at 24
    // pixels the factor is 16 * 1.5 / 24 = 1.
    ImGui::SetWindowFontScale(16 * scale / s.letterSize);
    s.windows.push_back({&place, scale});
    Area area;
    float edge = inset * scale;
    area.left = edge, area.width = place.width * scale - edge * 2, area.bottom = place.height * scale - edge;
    // The content starts below the title, which takes the top 25 units.
    area.y = 25 * scale;
    s.areas.push_back(area);
    s.WriteIn({0, 0, place.width * scale, 25 * scale}, title, true);
    return {*this, WindowEnd};
}
// Lets the top of the innermost window be dragged. `Begin` has already placed that window, so the
// new position shows in the next frame.
void ScreenGui::DragStrip(float height) {
    State& s = *state_;
    if (s.windows.empty()) return;
    auto [place, scale] = s.windows.back();
    ImGui::SetCursorPos({0, 0});
    ImGui::InvisibleButton("drag", {std::max(1.0f, place->width * scale), std::max(1.0f, height * scale)});
    if (!ImGui::IsItemActive()) return;
    place->x += ImGui::GetIO().MouseDelta.x / scale, place->y += ImGui::GetIO().MouseDelta.y / scale;
    s.dragTaken = true;
}

// Cells above 0 are widths in units; the others share the rest equally. With {100, 0, 0} in 400
// pixels at scale 1, the gaps and the fixed cell take 106, so each share is 147.
Gui::Scope ScreenGui::Row(std::vector<float> cells, bool box) {
    State& s = *state_;
    Area area = s.Enter();
    float edge = box ? inset * s.scale : 0;
    area.left += edge, area.width -= edge * 2, area.y += edge;
    area.row = true, area.box = box, area.x = area.left;
    float fixed = gap * s.scale * float(cells.empty() ? 0 : cells.size() - 1);
    int shares = 0;
    for (float cell : cells) cell > 0 ? fixed += cell * s.scale : float(++shares);
    // The division is reached just for a cell that was counted as a share, so `shares` is at least
    // 1 there.
    for (float& cell : cells) cell = cell > 0 ? cell * s.scale : std::max(0.0f, (area.width - fixed) / float(shares));
    area.cells = std::move(cells);
    s.areas.push_back(std::move(area));
    return {*this, RowEnd};
}
// Inside a row this takes one cell and stacks its things in it.
Gui::Scope ScreenGui::Column() {
    state_->areas.push_back(state_->Enter());
    return {*this, ColumnEnd};
}
Gui::Scope ScreenGui::Box() {
    State& s = *state_;
    Area area = s.Enter();
    float edge = inset * s.scale;
    area.left += edge, area.width -= edge * 2, area.y += edge, area.box = true;
    s.areas.push_back(area);
    return {*this, BoxEnd};
}
// A positive height is in units. Otherwise the list fills its parent to the bottom, less the units
// given: from y = 100 to 700 with -40 it is 560 pixels at scale 1. A parent without a fixed bottom
// gives 300 units. `position` is written when the scope ends, so it must live until then.
Gui::Scope ScreenGui::Scroll(std::string_view id, vec2& position, float height, bool box) {
    State& s = *state_;
    float y = s.areas.back().y, bottom = s.areas.back().bottom;
    float pixels = height > 0 ? height * s.scale : bottom > 0 ? bottom - y + height * s.scale : 300 * s.scale;
    pixels = std::max(pixels, s.lineHeight * s.scale);
    Rect place = s.Next(pixels);
    ImGui::SetCursorPos({place.x, place.y});
    ImGui::BeginChild(ImGui::GetID(id.data(), id.data() + id.size()), {std::max(1.0f, place.width), pixels}, box,
                      ImGuiWindowFlags_AlwaysVerticalScrollbar | ImGuiWindowFlags_NoNav);
    Area area;
    float edge = box ? inset * s.scale : 0;
    // The content has no bottom, so a list inside this one that is meant to fill its parent falls
    // back to 300 units.
    area.left = edge, area.y = edge, area.bottom = -1;
    // Keeps the right side free for the scrollbar, which is 14 units wide.
    area.width = std::max(1.0f, place.width - 16 * s.scale - edge * 2);
    s.areas.push_back(area);
    s.scrolls.push_back(&position);
    return {*this, ScrollEnd};
}
void ScreenGui::Space(float height) {
    Area& area = state_->areas.back();
    (area.row ? area.x : area.y) += height * state_->scale;
}
// Draws just the rows in view, so long lists stay cheap. Each call of `draw` should fill one line
// of the standard height, as positions are computed from it.
void ScreenGui::Rows(size_t count, const std::function<void(size_t)>& draw) {
    State& s = *state_;
    float row = (s.lineHeight + gap) * s.scale, top = s.areas.back().y;
    float seen = ImGui::GetScrollY() - top;
    size_t first = std::min(count, size_t(std::max(0.0f, seen / row)));
    // With rows of 27 pixels, a scroll of 270 and a window of 270, rows 10 to 21 are drawn. The
    // two extra ones cover rows cut at the upper and lower edge.
    size_t last = std::min(count, first + size_t(ImGui::GetWindowHeight() / row) + 2);
    for (size_t i = first; i < last; ++i) {
        s.areas.back().y = top + float(i) * row;
        draw(i);
    }
    // Ends where the last row would, drawn or not, so that the scroll range fits all of them.
    s.areas.back().y = top + float(count) * row;
}
float ScreenGui::WidthOf(std::string_view text) {
    return state_->Write(text, nullptr, 0, nullptr).x / state_->scale;
}

Gui::Scope ScreenGui::Tint(Color color) {
    state_->tints.push_back(state_->tint);
    state_->tint = color;
    return {*this, TintEnd};
}
Gui::Scope ScreenGui::TextColor(Color color) {
    state_->textColors.push_back(state_->textColor);
    state_->textColor = color;
    return {*this, TextColorEnd};
}
Gui::Scope ScreenGui::Marked() {
    ++state_->marked;
    return {*this, MarkEnd};
}
// Affects texts that go through `Write`. Sliders and fields keep the size set by `Window`.
Gui::Scope ScreenGui::FontSize(float height) {
    state_->fontSizes.push_back(state_->fontSize);
    state_->fontSize = height;
    return {*this, FontEnd};
}

void ScreenGui::Label(std::string_view text) {
    State& s = *state_;
    // The height depends on the wrapping and so on the width, which has to be known before `Next`
    // takes the place. This repeats the choice of width in `Next` without using up the cell.
    const Area& area = s.areas.back();
    float width = !area.row                       ? area.width
                  : area.cell < area.cells.size() ? area.cells[area.cell]
                                                  : area.left + area.width - area.x;
    // At least 1, since a wrap width of 0 means no wrapping.
    float height = std::max(s.lineHeight * s.scale, s.Write(text, nullptr, std::max(1.0f, width), nullptr).y);
    Rect place = s.Next(height);
    if (s.marked) s.Fill(place, {0.5f, 0.5f, 0.5f, 0.7f});
    s.WriteIn(place, text, false, std::max(1.0f, width));
}
bool ScreenGui::Button(std::string_view text, float height) {
    State& s = *state_;
    return s.Press(s.Next((height > 0 ? height : s.lineHeight) * s.scale), text);
}
bool ScreenGui::RowButton(std::string_view text) {
    State& s = *state_;
    Rect place = s.Next(s.lineHeight * s.scale);
    // The id comes from the whole text, though just its first line is shown; rows with the same
    // first line can still differ.
    bool pressed = s.Hit(place, s.TextId(text));
    if (s.marked)
        s.Fill(place, {0.5f, 0.5f, 0.5f, 0.7f});
    else if (ImGui::IsItemHovered())
        s.Fill(place, {1, 1, 1, 0.08f});
    s.WriteIn(place, text.substr(0, text.find('\n')), false);
    return pressed;
}
// Returns the new state: `on != pressed` flips it on a press and otherwise passes it through.
bool ScreenGui::Toggle(std::string_view text, bool on, bool asButton) {
    State& s = *state_;
    if (asButton) return on != s.Press(s.Next(30 * s.scale), text, on);
    Rect place = s.Next(s.lineHeight * s.scale);
    bool pressed = s.Hit(place, s.PlaceId(place));
    float side = 16 * s.scale, edge = (place.height - side) / 2;
    s.Fill({place.x, place.y + edge, side, side}, {0.27f, 0.3f, 0.35f, 1});
    if (on) s.Fill({place.x + side / 4, place.y + edge + side / 4, side / 2, side / 2}, {0.45f, 0.75f, 1, 1});
    float text0 = side + 6 * s.scale;
    s.WriteIn({place.x + text0, place.y, place.width - text0, place.height}, text, false);
    return on != pressed;
}
int ScreenGui::Toolbar(const std::vector<std::string>& texts, int selected, float height) {
    if (texts.empty()) return selected;
    State& s = *state_;
    int chosen = selected;
    // The row stays open while the buttons take their cells, one equal share for each text.
    auto row = Row(std::vector<float>(texts.size(), rest), false);
    for (size_t i = 0; i < texts.size(); ++i)
        if (s.Press(s.Next(height * s.scale), texts[i], int(i) == selected)) chosen = int(i);
    return chosen;
}
int ScreenGui::Grid(const std::vector<std::string>& texts, int selected, int inRow) {
    int chosen = selected;
    for (size_t i = 0; i < texts.size();) {
        // Opens a full set of cells even for the last line, so its entries align with those above.
        // Five texts at three in a row make lines of three and two.
        auto row = Row(std::vector<float>(size_t(std::max(1, inRow)), rest), false);
        // Pressing the selected entry chooses it again, so the selection can't be cleared here.
        for (int n = 0; n < std::max(1, inRow) && i < texts.size(); ++n, ++i)
            if (bool on = int(i) == selected; Toggle(texts[i], on, false) != on) chosen = int(i);
    }
    return chosen;
}
float ScreenGui::Slider(std::string_view id, float value, float least, float most) {
    State& s = *state_;
    Rect place = s.Next(s.lineHeight * s.scale);
    s.BeginWidget(place, id);
    float moved = value;
    bool changed = ImGui::SliderFloat("##slider", &moved, least, most, "%.2f", ImGuiSliderFlags_NoInput);
    // A held slider claims the drag, or the list around it would scroll along.
    s.dragTaken |= ImGui::IsItemActive();
    State::EndWidget();
    return changed ? moved : value;
}
bool ScreenGui::Field(std::string_view id, std::string& text, int lines) {
    State& s = *state_;
    // Dear ImGui draws this text itself, bypassing `Write`, so its characters have to be announced
    // here.
    s.Need(text);
    Rect place = s.Next((lines > 1 ? 8 + 16 * float(lines) : s.lineHeight) * s.scale);
    s.BeginWidget(place, id);
    // The request applies to the next item submitted, so it must come right before the field.
    if (s.wanted == id && !s.wanted.empty()) {
        ImGui::SetKeyboardFocusHere();
        s.wanted.clear();
    }
    bool changed = lines > 1 ? ImGui::InputTextMultiline("##field", &text, {place.width, place.height})
                             : ImGui::InputText("##field", &text);
    if (ImGui::IsItemActive()) s.focused = id, s.dragTaken = true;
    State::EndWidget();
    return changed;
}

// Before the field is reached in a frame, `focused` is still empty, and the answer of the last
// frame stands in.
std::string ScreenGui::Focused() const {
    return state_->focused.empty() ? state_->lastFocused : state_->focused;
}
// The wish waits until a field with this id is drawn. An empty id ends the editing at once.
void ScreenGui::Focus(std::string_view id) {
    state_->wanted = id;
    if (id.empty()) {
        ImGui::ClearActiveID();
        state_->focused.clear();
    }
}
bool ScreenGui::ReturnReleased() const {
    return ImGui::IsKeyReleased(ImGuiKey_Enter);
}
void ScreenGui::Copy(std::string_view text) {
    state_->world.Get<Input>().SetClipboard(std::string(text));
}
}  // namespace engine
