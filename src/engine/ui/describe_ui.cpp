/*
 * Publishes canvases, graphics, layout groups, events and the ground of all controls to scripts
 * and files. Bases are named type by type, so Image builds on Graphic, and Graphic on
 * InterfacePart. Where a plain member pointer isn't enough, a small function stands between: it
 * turns an output list into a result, fills in a missing argument, or marks a layout as changed.
 * Colours of graphics and controls share one altered ValueKind, which warns about values written
 * up to 255. Layout members go through one macro, so that a write from outside reaches the next
 * layout.
 */
#include <algorithm>

#include "engine/graphics/camera.h"
#include "engine/script/calling_line.h"
#include "engine/script/describe.h"
#include "engine/ui/canvas.h"
#include "engine/ui/event_system.h"
#include "engine/ui/image.h"
#include "engine/ui/layout.h"
#include "engine/ui/selectable.h"
#include "engine/ui/text.h"
#include "engine/ui/ui_system.h"

/// What scripts and template files see of the interface: table `engine`.
namespace engine {

DESCRIBE(InterfacePart) {
    type.Base<Component>();
}

DESCRIBE(RenderMode) {
    type.Value("Overlay", RenderMode::Overlay);
    type.Value("Camera", RenderMode::Camera);
    type.Value("World", RenderMode::World);
}
// A function with one fixed signature that the property below can take as its getter; the matching
// setter is given directly as a member.
static RenderMode CanvasModeOf(Canvas& canvas) {
    return canvas.Mode();
}
static float CanvasScaleOf(Canvas& canvas) {
    return canvas.ScaleFactor();
}
// Works on the whole interface system and not on one canvas, so it takes no canvas and is
// registered as a static. The system is asked for anew at each call.
static void UpdateCanvases() {
    UiSystem::Current().UpdateNow();
}
DESCRIBE(Canvas) {
    type.Base<InterfacePart>();
    type.Summary("Draws the graphics below it.");
    type.SavedProperty<&CanvasModeOf, &Canvas::SetMode>("renderMode");
    type.SavedProperty<&Canvas::WorldCamera, &Canvas::SetWorldCamera>("worldCamera");
    type.SavedProperty<&Canvas::OverrideSorting, &Canvas::SetOverrideSorting>("overrideSorting");
    type.SavedProperty<&Canvas::SortingOrder, &Canvas::SetSortingOrder>("sortingOrder");
    type.SavedProperty<&CanvasScaleOf, &Canvas::SetScaleFactor>("scaleFactor");
    type.Fields<&Canvas::planeDistance>();
    // Both follow from where the canvas stands in the tree, so there is no setter: a canvas
    // becomes a root or stops being one by being moved.
    type.Property<&Canvas::IsRoot>("isRoot");
    type.Property<&Canvas::Root>("root");
    type.Static<&UpdateCanvases>("UpdateNow");
}
DESCRIBE(ScaleMode) {
    type.Value("ConstantPixelSize", ScaleMode::ConstantPixelSize);
    type.Value("ScaleWithScreenSize", ScaleMode::ScaleWithScreenSize);
}
DESCRIBE(CanvasScaler) {
    type.Base<Component>();
    type.Summary("Sizes the outermost canvas with the screen.");
    type.Fields<&CanvasScaler::scaleMode, &CanvasScaler::referenceResolution, &CanvasScaler::matchWidthOrHeight,
                &CanvasScaler::scaleFactor>();
}
DESCRIBE(GraphicRaycaster) {
    type.Base<InterfacePart>();
}
DESCRIBE(CanvasGroup) {
    type.Base<InterfacePart>();
    type.Summary("Fades, blocks and switches off everything below it.");
    type.SavedProperty<&CanvasGroup::Alpha, &CanvasGroup::SetAlpha>("alpha");
    type.SavedProperty<&CanvasGroup::Interactable, &CanvasGroup::SetInteractable>("interactable");
    type.SavedProperty<&CanvasGroup::BlocksRaycasts, &CanvasGroup::SetBlocksRaycasts>("blocksRaycasts");
    type.SavedProperty<&CanvasGroup::IgnoreParentGroups, &CanvasGroup::SetIgnoreParentGroups>("ignoreParentGroups");
}
DESCRIBE(RectMask) {
    type.Base<InterfacePart>();
    type.Summary("Shows what lies below it only inside its rectangle.");
}
DESCRIBE(Mask) {
    type.Base<InterfacePart>();
    type.Summary("Shows what lies below it only where its own graphic has drawn something.");
    type.SavedProperty<&Mask::ShowGraphic, &Mask::SetShowGraphic>("showGraphic");
}

// --- graphics -------------------------------------------------------------------------------------------------------

/// Colours go from 0 to 1. Those written up to 255 are taken, with a word: they show as white. Materials may glow.
static const ValueKind& InterfaceColour() {
    // Built once, at the first call, and kept until the program ends. Fields store the address of
    // this object, so it must not become a local or a temporary.
    static const ValueKind kind = [] {
        // The text and the test are static, so the two hooks below can use them without capturing
        // anything.
        static constexpr const char* mistake = "a colour goes from 0 to 1, not to 255";
        // Takes an untyped pointer because the hooks hand one over. The largest of the four
        // channels decides: (255, 128, 0, 255) is noticed and (1.5, 1, 1, 1) is not. Exactly 2
        // still passes, and so does a dark colour such as (2, 1, 0, 1) even if it was meant on the
        // scale to 255.
        static constexpr auto isBeyond = [](const void* at) {
            const Color& colour = *static_cast<const Color*>(at);
            return std::max({colour.r, colour.g, colour.b, colour.a}) > 2;  // a tween may swing a little too far
        };
        // A copy of the general kind, of which only the two ways of reading are replaced.
        // KindOf<Color>() itself stays as it is, so colours elsewhere bring no warning.
        ValueKind made = KindOf<Color>();
        // Calls the general reader and not `made.read`, which would be this very function. The
        // value is stored first and looked at afterwards, so a colour out of range is reported but
        // neither changed nor refused.
        made.read = [](lua_State* L, int index, void* to) {
            KindOf<Color>().read(L, index, to);
            if (isBeyond(to)) WarnScript(mistake);
        };
        // The same for files. The complaint goes to `references` with the line of the value, so it
        // points to the place in the file and not to a line of a script.
        made.fromJson = [](const Json& json, void* to, References& references) {
            KindOf<Color>().fromJson(json, to, references);
            if (isBeyond(to)) references.Complain(json.line, "wants a colour from 0 to 1, not to 255");
        };
        return made;
    }();
    return kind;
}

DESCRIBE(UiMesh) {
    type.Base<Counted>();
    type.Summary("The triangles of a graphic, as its effects change them.");
    // Lets scripts make an empty mesh of their own, for instance to hand it to ModifyMesh of an
    // effect.
    type.Constructor<>();
    type.Property<&UiMesh::Count>("count");
    type.Methods<&UiMesh::Clear>();
}
DESCRIBE(MeshEffect) {
    type.Base<Component>();
    type.Methods<&MeshEffect::ModifyMesh>();
}
DESCRIBE(Graphic) {
    type.Base<InterfacePart>();
    type.Summary("Something that a canvas shows.");
    // SavedProperty returns the field it has just made, and its kind is replaced on the spot. Only
    // this property gets the check for values up to 255; the type Color is not touched.
    type.SavedProperty<&Graphic::GetColor, &Graphic::SetColor>("color").kind = &InterfaceColour();
    type.SavedProperty<&Graphic::GivenMaterial, &Graphic::SetMaterial>("material");
    // A bare member: a write from a script changes it and runs no other code, whereas colour,
    // material and maskable go through setters.
    type.Fields<&Graphic::raycastTarget>();
    type.SavedProperty<&Graphic::Maskable, &Graphic::SetMaskable>("maskable");
    type.Property<&Graphic::MainTexture>("mainTexture");
    type.Property<&Graphic::GetCanvas>("canvas");
    type.Property<&Graphic::Rectangle>("rectangle");
    type.Methods<&Graphic::SetAllDirty, &Graphic::SetVerticesDirty, &Graphic::SetMaterialDirty,
                 &Graphic::SetLayoutDirty, &Graphic::SetNativeSize>();
}
DESCRIBE(ImageType) {
    type.Value("Simple", ImageType::Simple);
    type.Value("Sliced", ImageType::Sliced);
    type.Value("Tiled", ImageType::Tiled);
    type.Value("Filled", ImageType::Filled);
}
DESCRIBE(FillMethod) {
    type.Value("Horizontal", FillMethod::Horizontal);
    type.Value("Vertical", FillMethod::Vertical);
    type.Value("Radial90", FillMethod::Radial90);
    type.Value("Radial180", FillMethod::Radial180);
    type.Value("Radial360", FillMethod::Radial360);
}
DESCRIBE(Image) {
    type.Base<Graphic>();
    type.Summary("A sprite, stretched, sliced, tiled or partly filled.");
    type.SavedProperty<&Image::GetSprite, &Image::SetSprite>("sprite");
    // The public name is imageType although the accessor is called Type; fillMethod below likewise
    // reads through Method. Scripts and files know only the strings.
    type.SavedProperty<&Image::Type, &Image::SetType>("imageType");
    type.SavedProperty<&Image::PreserveAspect, &Image::SetPreserveAspect>("preserveAspect");
    type.SavedProperty<&Image::FillCenter, &Image::SetFillCenter>("fillCenter");
    type.SavedProperty<&Image::Method, &Image::SetFillMethod>("fillMethod");
    type.SavedProperty<&Image::FillAmount, &Image::SetFillAmount>("fillAmount");
    type.SavedProperty<&Image::FillClockwise, &Image::SetFillClockwise>("fillClockwise");
    type.SavedProperty<&Image::FillOrigin, &Image::SetFillOrigin>("fillOrigin");
}
DESCRIBE(RawImage) {
    type.Base<Graphic>();
    type.Summary("A whole texture.");
    type.SavedProperty<&RawImage::GetTexture, &RawImage::SetTexture>("texture");
    type.SavedProperty<&RawImage::UvRect, &RawImage::SetUvRect>("uvRect");
}

DESCRIBE(FontStyle) {
    type.Value("Normal", FontStyle::Normal);
    type.Value("Bold", FontStyle::Bold);
    type.Value("Italic", FontStyle::Italic);
    type.Value("BoldAndItalic", FontStyle::BoldAndItalic);
}
DESCRIBE(TextAnchor) {
    // The place in this list is the number of the enumerator: three rows from the top, each from
    // left to right. Number 4 is in row 4 / 3 = 1 and column 4 % 3 = 1, so it is MiddleCenter. If
    // the order of TextAnchor changes, this list must change with it, since the cast below
    // compiles either way and would give wrong names.
    const char* names[] = {"UpperLeft",   "UpperCenter", "UpperRight",  "MiddleLeft", "MiddleCenter",
                           "MiddleRight", "LowerLeft",   "LowerCenter", "LowerRight"};
    for (int i = 0; i < 9; ++i) type.Value(names[i], TextAnchor(i));
}
DESCRIBE(HorizontalOverflow) {
    type.Value("Wrap", HorizontalOverflow::Wrap);
    type.Value("Overflow", HorizontalOverflow::Overflow);
}
DESCRIBE(VerticalOverflow) {
    type.Value("Truncate", VerticalOverflow::Truncate);
    type.Value("Overflow", VerticalOverflow::Overflow);
}
// Lets a script leave the size out; the font then gets 0. A size of 0 given by hand can't be told
// from a missing one.
static void RequestFontCharacters(Font& font, const std::string& text, std::optional<int> size) {
    font.RequestCharacters(text, size.value_or(0));
}
DESCRIBE(Font) {
    type.Base<Asset>();
    type.Summary("A font whose glyphs are drawn when a text needs them.");
    type.Property<&Font::FontSize>("fontSize");
    type.Property<&Font::GetMaterial>("material");
    // The name is given because the wrapper is called differently from what scripts should see.
    type.Method<&RequestFontCharacters>("RequestCharacters");
}
static Font* OwnFontOf(Text& text) {
    return text.OwnFont();
}
DESCRIBE(Text) {
    type.Base<Graphic>();
    type.Summary("A text with colour, size and style markup.");
    type.SavedProperty<&Text::GetText, &Text::SetText>("text");
    type.SavedProperty<&OwnFontOf, &Text::SetFont>("font");
    type.SavedProperty<&Text::FontSize, &Text::SetFontSize>("fontSize");
    type.SavedProperty<&Text::Style, &Text::SetStyle>("fontStyle");
    type.SavedProperty<&Text::LineSpacing, &Text::SetLineSpacing>("lineSpacing");
    type.SavedProperty<&Text::Alignment, &Text::SetAlignment>("alignment");
    type.SavedProperty<&Text::GetHorizontalOverflow, &Text::SetHorizontalOverflow>("horizontalOverflow");
    type.SavedProperty<&Text::GetVerticalOverflow, &Text::SetVerticalOverflow>("verticalOverflow");
    // Published as `markup`, so a search for the C++ name finds nothing in scripts or files.
    type.SavedProperty<&Text::SupportRichText, &Text::SetSupportRichText>("markup");
    type.SavedProperty<&Text::BestFit, &Text::SetBestFit>("bestFit");
    type.SavedProperty<&Text::MinSize, &Text::SetMinSize>("minSize");
    type.SavedProperty<&Text::MaxSize, &Text::SetMaxSize>("maxSize");
    // Preferred width and height are results of the text and its settings, so they can only be
    // read.
    type.Property<&Text::PreferredWidth>("preferredWidth");
    type.Property<&Text::PreferredHeight>("preferredHeight");
}

// --- layout ---------------------------------------------------------------------------------------------------------

/// Scripts call them at any time: which children there are is found out anew.
template <int axis>
static void LayOut(LayoutController& layout) {
    // Not every controller measures itself, hence the cast, which gives null for those that don't.
    // The comma keeps both calls under the one `if`. Both inputs run, the horizontal one first,
    // even when only one axis is laid out afterwards.
    if (auto* element = dynamic_cast<ILayoutElement*>(&layout)) element->InputHorizontal(), element->InputVertical();
    // The axis is fixed when the template is used: 0 places along the width, any other number
    // along the height.
    axis == 0 ? layout.SetLayoutHorizontal() : layout.SetLayoutVertical();
}
DESCRIBE(LayoutController) {
    type.Base<Component>();
    type.Methods<&LayoutController::SetDirty>();
    // Scripts get the LayOut versions under the names of the bare methods. A call from a script
    // therefore measures first, which the C++ methods of the same name leave to their caller.
    type.Method<&LayOut<0>>("SetLayoutHorizontal");
    type.Method<&LayOut<1>>("SetLayoutVertical");
}
/// A field whose change from scripts and clips is seen by the next layout.
template <auto member, class Owner>
static auto LayoutFieldOf(Owner& owner) {
    // `auto` drops the reference, so the caller gets a copy. The member can be changed only
    // through SetLayoutField, which is what makes a change noticed.
    return owner.*member;
}
// The getter and this setter take the member as a template argument, so one pair of functions
// serves all layout fields, with no setter written for each.
template <auto member, class Owner, class V>
static void SetLayoutField(Owner& owner, const V& value) {
    // A clip or script may write the same number each frame. With spacing at 4, another 4 ends
    // here and causes no new layout; a 6 is stored and marks the layout. The type of the member
    // therefore needs an operator==.
    if (owner.*member == value) return;
    owner.*member = value;
    // A component that has no object yet only stores the value, since there is no place in the
    // tree that could be marked.
    if (owner.OwnerOrNone()) owner.SetDirty();
}
// `#field` turns the name of the member into the public name, so renaming a member passed to this
// macro also renames it for scripts and files. Class is written out for both functions, and
// decltype gives the setter the exact type of the member. The macro ends in an open statement: the
// semicolon comes from where it is used.
#define LAYOUT_FIELD(Class, field)                           \
    type.SavedProperty<&LayoutFieldOf<&Class::field, Class>, \
                       &SetLayoutField<&Class::field, Class, decltype(Class::field)>>(#field)
DESCRIBE(LayoutElement) {
    type.Base<Component>();
    type.Summary("The sizes that an object wishes in a layout; negative: no wish.");
    LAYOUT_FIELD(LayoutElement, ignoreLayout);
    LAYOUT_FIELD(LayoutElement, minWidth);
    LAYOUT_FIELD(LayoutElement, minHeight);
    LAYOUT_FIELD(LayoutElement, preferredWidth);
    LAYOUT_FIELD(LayoutElement, preferredHeight);
    LAYOUT_FIELD(LayoutElement, flexibleWidth);
    LAYOUT_FIELD(LayoutElement, flexibleHeight);
    LAYOUT_FIELD(LayoutElement, layoutPriority);
}
// LayoutGroup compares its padding as a whole, so a write that changes only one side, say left
// from 4 to 8, counts as a change and marks the layout.
DESCRIBE(Padding) {
    type.Fields<&Padding::left, &Padding::right, &Padding::top, &Padding::bottom>();
}
DESCRIBE(LayoutGroup) {
    type.Base<LayoutController>();
    LAYOUT_FIELD(LayoutGroup, padding);
    LAYOUT_FIELD(LayoutGroup, childAlignment);
    // These four are worked out by the group and have no setter. LayoutElement has properties of
    // the same names that can be written, as there they are wishes and not results.
    type.Property<&LayoutGroup::MinWidth>("minWidth");
    type.Property<&LayoutGroup::MinHeight>("minHeight");
    type.Property<&LayoutGroup::PreferredWidth>("preferredWidth");
    type.Property<&LayoutGroup::PreferredHeight>("preferredHeight");
}
// Holds what rows and columns have in common. HorizontalLayoutGroup and VerticalLayoutGroup add no
// members of their own, so a new shared setting belongs here.
DESCRIBE(LinearLayoutGroup) {
    type.Base<LayoutGroup>();
    LAYOUT_FIELD(LinearLayoutGroup, spacing);
    LAYOUT_FIELD(LinearLayoutGroup, childControlWidth);
    LAYOUT_FIELD(LinearLayoutGroup, childControlHeight);
    LAYOUT_FIELD(LinearLayoutGroup, childForceExpandWidth);
    LAYOUT_FIELD(LinearLayoutGroup, childForceExpandHeight);
    LAYOUT_FIELD(LinearLayoutGroup, reverseArrangement);
}
DESCRIBE(HorizontalLayoutGroup) {
    type.Base<LinearLayoutGroup>();
}
DESCRIBE(VerticalLayoutGroup) {
    type.Base<LinearLayoutGroup>();
}
DESCRIBE(GridCorner) {
    type.Value("UpperLeft", GridCorner::UpperLeft);
    type.Value("UpperRight", GridCorner::UpperRight);
    type.Value("LowerLeft", GridCorner::LowerLeft);
    type.Value("LowerRight", GridCorner::LowerRight);
}
DESCRIBE(GridAxis) {
    type.Value("Horizontal", GridAxis::Horizontal);
    type.Value("Vertical", GridAxis::Vertical);
}
DESCRIBE(GridConstraint) {
    type.Value("Flexible", GridConstraint::Flexible);
    type.Value("FixedColumnCount", GridConstraint::FixedColumnCount);
    type.Value("FixedRowCount", GridConstraint::FixedRowCount);
}
DESCRIBE(GridLayoutGroup) {
    type.Base<LayoutGroup>();
    LAYOUT_FIELD(GridLayoutGroup, cellSize);
    // The grid builds on LayoutGroup and not on LinearLayoutGroup, so it registers a spacing of
    // its own.
    LAYOUT_FIELD(GridLayoutGroup, spacing);
    LAYOUT_FIELD(GridLayoutGroup, startCorner);
    LAYOUT_FIELD(GridLayoutGroup, startAxis);
    LAYOUT_FIELD(GridLayoutGroup, constraint);
    LAYOUT_FIELD(GridLayoutGroup, constraintCount);
}
DESCRIBE(FitMode) {
    type.Value("Unconstrained", FitMode::Unconstrained);
    type.Value("MinSize", FitMode::MinSize);
    type.Value("PreferredSize", FitMode::PreferredSize);
}
DESCRIBE(SizeFitter) {
    type.Base<LayoutController>();
    type.Summary("Gives its rectangle the size that its content wishes.");
    LAYOUT_FIELD(SizeFitter, horizontalFit);
    LAYOUT_FIELD(SizeFitter, verticalFit);
}
#undef LAYOUT_FIELD

// --- events ---------------------------------------------------------------------------------------------------------

DESCRIBE(EventData) {
    type.Base<Counted>();
    type.States<&EventData::used>();
}
DESCRIBE(UiHit) {
    type.Fields<&UiHit::object, &UiHit::worldPosition, &UiHit::screenPosition, &UiHit::distance, &UiHit::sortingOrder,
                &UiHit::depth>();
}
DESCRIBE(PointerEventData) {
    type.Base<EventData>();
    type.Summary("A finger or mouse button from its press to its release.");
    // Scripts can make pointer data themselves, for instance to ask RaycastAll what lies under a
    // point. AxisEventData has no constructor here.
    type.Constructor<>();
    type.States<&PointerEventData::pointerId, &PointerEventData::button, &PointerEventData::position,
                &PointerEventData::delta, &PointerEventData::pressPosition, &PointerEventData::scrollDelta,
                &PointerEventData::clickCount, &PointerEventData::clickTime, &PointerEventData::dragging,
                &PointerEventData::useDragThreshold, &PointerEventData::eligibleForClick,
                &PointerEventData::currentRaycast, &PointerEventData::pressRaycast, &PointerEventData::pointerEnter,
                &PointerEventData::pointerPress, &PointerEventData::rawPointerPress, &PointerEventData::pointerDrag>();
}
DESCRIBE(MoveDirection) {
    type.Value("Left", MoveDirection::Left);
    type.Value("Up", MoveDirection::Up);
    type.Value("Right", MoveDirection::Right);
    type.Value("Down", MoveDirection::Down);
    type.Value("None", MoveDirection::None);
}
DESCRIBE(AxisEventData) {
    type.Base<EventData>();
    type.States<&AxisEventData::moveVector, &AxisEventData::moveDirection>();
}
DESCRIBE(UiEvent) {
    // As with the anchors, the place in the list is the number of the enumerator: 0 is
    // PointerEnter, 5 PotentialDrag, 16 Cancel. An event put in the middle of UiEvent must be put
    // at the same place here, or the names after it shift by one.
    const char* names[] = {"PointerEnter",  "PointerExit", "PointerDown", "PointerUp",      "PointerClick",
                           "PotentialDrag", "BeginDrag",   "Drag",        "EndDrag",        "Drop",
                           "Scroll",        "Select",      "Deselect",    "UpdateSelected", "Move",
                           "Submit",        "Cancel"};
    // The count comes from the list, so a name added to it is registered without a change here.
    for (int i = 0; i < int(std::size(names)); ++i) type.Value(names[i], UiEvent(i));
}
// Turns the list that RaycastAll fills into a result, which suits scripts better than an output
// argument. Each call starts with an empty list, so nothing is left from an earlier one, and no
// hits give an empty list rather than none.
static std::vector<UiHit> HitsOf(EventSystem& events, PointerEventData& data) {
    std::vector<UiHit> hits;
    events.RaycastAll(data, hits);
    return hits;
}
static bool ExecuteEvent(SceneObject* object, UiEvent kind, EventData& data) {
    return EventSystem::Execute(object, kind, data);
}
DESCRIBE(EventSystem) {
    type.Base<Component>();
    type.Summary("Turns the player's input into events of the interface.");
    type.Fields<&EventSystem::pixelDragThreshold, &EventSystem::sendNavigationEvents, &EventSystem::firstSelected>();
    // Writing `selected` runs SetSelected, the same method that scripts can also call by name.
    type.Property<&EventSystem::Selected, &EventSystem::SetSelected>("selected");
    type.Method<&HitsOf>("RaycastAll");
    type.Methods<&EventSystem::NewEvent, &EventSystem::IsPointerOverObject, &EventSystem::SetSelected>();
    type.StaticProperty<&EventSystem::Current>("current");
    type.Static<&ExecuteEvent>("Execute");
    type.Statics<&EventSystem::HandlerOf>();
}

// --- controls -------------------------------------------------------------------------------------------------------

DESCRIBE(Transition) {
    type.Value("None", Transition::None);
    type.Value("ColorTint", Transition::ColorTint);
    type.Value("SpriteSwap", Transition::SpriteSwap);
}
DESCRIBE(ColorBlock) {
    // The braces register the five colours and collect their addresses before the loop begins;
    // then each gets the kind that warns about values up to 255. The references that Field returns
    // must therefore stay valid while the later ones are added. A new colour belongs in this list
    // and not in Fields below, or it would miss the check.
    for (Field* colour : {&type.Field<&ColorBlock::normalColor>(), &type.Field<&ColorBlock::highlightedColor>(),
                          &type.Field<&ColorBlock::pressedColor>(), &type.Field<&ColorBlock::selectedColor>(),
                          &type.Field<&ColorBlock::disabledColor>()})
        colour->kind = &InterfaceColour();
    type.Fields<&ColorBlock::strength, &ColorBlock::fadeDuration>();
}
DESCRIBE(SpriteState) {
    type.Fields<&SpriteState::highlightedSprite, &SpriteState::pressedSprite, &SpriteState::selectedSprite,
                &SpriteState::disabledSprite>();
}
DESCRIBE(Selectable) {
    type.Base<Component>();
    type.Summary("The ground of all controls.");
    type.SavedProperty<&Selectable::Interactable, &Selectable::SetInteractable>("interactable");
    type.Fields<&Selectable::transition, &Selectable::colors, &Selectable::spriteState>();
    // The graphic can be replaced, while `image` below only reads the target and has no setter.
    type.SavedProperty<&Selectable::TargetGraphic, &Selectable::SetTargetGraphic>("targetGraphic");
    type.Property<&Selectable::TargetImage>("image");
    type.Methods<&Selectable::IsInteractable, &Selectable::Select, &Selectable::FindSelectable>();
}
DESCRIBE(Button) {
    type.Base<Selectable>();
    type.Summary("A control that is clicked.");
    type.States<&Button::onClick>();
}
}  // namespace engine
