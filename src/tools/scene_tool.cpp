/*
 * Turns a command line into one job for one tool. RunSceneTool sorts the words into a Job, finds
 * the row of sceneTools with that name and calls its function, which reports failure by throwing.
 * All tools but cells build a Stage: a world with the bundles, an optional scene underneath and
 * the named file, run for one frame of no length. Where an object can be named, Chosen narrows the
 * work to it. TheProject() is shared by the whole run: it is reset before the tool starts, and the
 * files noted in it are listed afterwards.
 */
#include "tools/scene_tool.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <stdexcept>

#include "core/game_const.h"
#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/content/bundle.h"
#include "engine/graphics/graphics.h"
#include "engine/graphics/render_settings.h"
#include "engine/scene/template.h"
#include "tools/creature_paths.h"
#include "tools/curves/draw_lines.h"
#include "tools/curves/move_paths.h"
#include "tools/map_editor.h"
#include "tools/map_ground.h"
#include "tools/number_text.h"
#include "tools/overlay.h"

namespace tools {
namespace {
using engine::Print;
using engine::SceneObject;
using engine::vec3;

constexpr const char* trials = "content/generate/trials";  // scenes that need no path, only their name

// Thrown for mistakes in the call itself: RunSceneTool adds the tool's usage line and answers 2
// instead of 1.
struct WrongCall : std::runtime_error {
    using runtime_error::runtime_error;
};
struct Job {
    std::vector<std::string> words;              // without the tool's name
    std::map<std::string, std::string> options;  // without "--"
    std::string said;

    const std::string& Word(size_t i, const char* what) const {
        if (i >= words.size()) throw WrongCall(std::string("which ") + what + "?");
        return words[i];
    }
    std::string Option(const std::string& name, std::string instead) const {
        auto found = options.find(name);
        return found == options.end() ? instead : found->second;
    }
    /// "1,2.5,-3"
    std::vector<float> Numbers(const std::string& name, size_t count) const {
        std::vector<float> numbers;
        // A size is split at its x, so 960x540 gives 960 and 540; the other options split at
        // commas.
        for (const std::string& part : engine::Split(Option(name, ""), name == "size" ? 'x' : ','))
            if (!engine::Parse(part, numbers.emplace_back())) numbers.clear();
        if (numbers.size() != count)
            throw WrongCall(Print("--{} wants {} numbers, not \"{}\"", name, count, Option(name, "")));
        return numbers;
    }
};

// --- a world round the file ------------------------------------------------------------------------------------------

/// Scenes of the game begin it, which cleans up the device and asks servers; here they only stand there, on the ground
/// that a map has.
engine::Json WithoutStart(const engine::Json& object) {
    engine::Json rest = object;
    engine::Json::Array components, children;
    // Only Init components are dropped. One with mapData is replaced by a MapGround with the same
    // data and a child from the mesh template, since MapGround looks for its renderer below its
    // own object.
    for (const engine::Json& component : object["components"]) {
        if (component["type"].Text() != "ZQ.Utility.Init") {
            components.push_back(component);
        } else if (component.Has("mapData")) {
            engine::Json ground = engine::Json::Object(), mesh = engine::Json::Object();
            ground.Set("type", "MapGround"), ground.Set("mapData", component["mapData"]);
            mesh.Set("template", MapGround::meshTemplate);
            components.push_back(std::move(ground)), children.push_back(std::move(mesh));
        }
    }
    for (const engine::Json& child : object["children"]) children.push_back(WithoutStart(child));
    // Keys that the object lacked stay absent, instead of turning up as empty lists.
    if (object.Has("components")) rest.Set("components", std::move(components));
    if (!children.empty()) rest.Set("children", std::move(children));
    return rest;
}

// Serves LoadScene with files from disk, each top object first passed through WithoutStart. The
// changed scene goes back to text for SceneFromText, still under its own name.
class TextScenes : public engine::SceneSource {
public:
    engine::Ptr<engine::SceneRead> Read(const std::string& name) override {
        auto text = engine::ReadFile(name);
        if (!text) return nullptr;
        engine::Json scene = engine::Json::Parse(*text, name, engine::JsonRules::Written);
        engine::Json::Array objects;
        for (const engine::Json& object : scene["objects"]) objects.push_back(WithoutStart(object));
        scene.Set("objects", std::move(objects));
        return engine::SceneFromText(scene.Pretty(), name);
    }
    bool Has(const std::string& name) override { return engine::FileExists(name); }
};

// The world that a tool works in. Objects and components handed out are plain pointers into it,
// good only while the Stage lives.
struct Stage {
    engine::World world;
    std::vector<SceneObject*> tops;  // of the file that was named

    explicit Stage(const Job& job) {
        std::string package = job.Option("package", "run-data/package");
        // Folders, picture size, bundles and scene source are set up before the first Open,
        // because what it loads may already need them.
        engine::TheFolders().package = package;
        auto& graphics = world.Get<engine::Graphics>();
        if (engine::FolderExists(package + "/shader")) graphics.shaderFolder = package + "/shader";
        if (job.options.contains("size")) {
            // Sides outside 16 to 8192 are moved to the nearest limit: 8x9000 gives 16 by 8192.
            auto size = job.Numbers("size", 2);
            graphics.SetSize(std::clamp(int(size[0]), 16, 8192), std::clamp(int(size[1]), 16, 8192));
        } else {
            graphics.SetSize(960, 540);
        }
        world.Get<engine::Bundles>();
        for (const std::string& file : engine::ListFiles(package + "/bundles"))
            if (file.ends_with(".bundle")) engine::Bundle::Open(package + "/bundles/" + file);
        world.AddSceneSource(std::make_shared<TextScenes>());
        // The scene underneath opens first, and the named file is added beside it. Each Open
        // starts tops anew, so in the end it holds just the named file's objects.
        if (job.options.contains("over")) Open(job.Option("over", ""), false);
        Open(job.Word(0, "scene or template file"), job.options.contains("over"));
        world.Frame(0);  // everything in it has started, and nothing has moved
    }
    void Open(std::string file, bool beside) {
        // A trial wins over a path of the same text: bomb opens content/generate/trials/bomb.scene
        // if that exists.
        if (const std::string trial = Print("{}/{}.scene", trials, file); engine::FileExists(trial)) file = trial;
        auto text = engine::ReadFile(file);
        if (!text) throw WrongCall("there is no file " + file);
        auto json = engine::Json::Parse(*text, file, engine::JsonRules::Written);
        tops.clear();
        // A scene has objects at its top and is loaded by name, with frames of no length until it
        // is done; anything else is taken for a template, of which one copy is put into the world.
        if (json.Has("objects")) {
            auto load = world.LoadScene(file, beside);
            while (!load->Done()) world.Frame(0);
            if (!load->scene) throw std::runtime_error(load->error);
            tops = load->scene->Roots();
        } else {
            auto* original = engine::Template::FromJson(world, json, file);
            if (!original || !original->Root()) throw std::runtime_error(file + " holds no object");
            tops.push_back(engine::Instantiate(*original->Root()));
        }
    }
    /// The one that the call names, by path or name; all without a name.
    std::vector<SceneObject*> Chosen(const Job& job) const {
        if (job.words.size() < 2) return tops;
        const std::string& path = job.words[1];
        std::vector<std::string> names;
        // For each top in turn: its own name, then a path that begins with it, then a name below
        // it. With a top Town, Town/Gate/Left looks for Gate/Left under it. The first find ends
        // the search, so later objects of the same name aren't chosen. Names are gathered just for
        // the suggestion in the error.
        for (SceneObject* top : tops) {
            if (top->name == path) return {top};
            if (path.starts_with(top->name + "/"))
                if (SceneObject* found = top->Find(path.substr(top->name.size() + 1))) return {found};
            if (SceneObject* found = top->FindBelow(path)) return {found};
            top->Walk([&](SceneObject& each) { return names.push_back(each.name), false; });
        }
        throw WrongCall(Print("{} has no object \"{}\"{}", job.words[0], path, engine::DidYouMean(path, names)));
    }
    template <class T>
    std::vector<T*> ChosenComponents(const Job& job) const {
        std::vector<T*> found;
        for (SceneObject* object : Chosen(job)) AddActive(*object, found);
        return found;
    }
};

// --- the tools -------------------------------------------------------------------------------------------------------

void Save(Job& job, const SceneObject* effect, const char* what) {
    std::string file = job.Option("save", "");
    if (file.empty()) throw WrongCall(Print("--save FILE says where the {} with its new ways goes", what));
    WriteWhole(file, engine::TreeToJson(*effect).Pretty());
}

/// A file with mistakes isn't exported: what was left out of it would be missing, or take the place of something else.
struct SoundStage : Stage {
    // Mistakes is a temporary of this delegation: it listens before Stage's constructor begins and
    // until the private constructor has ended, then removes its listener. Messages from the export
    // itself are therefore not collected.
    explicit SoundStage(const Job& job) : SoundStage(job, Mistakes(job.Word(0, "scene or template file"))) {}

private:
    struct Mistakes {
        explicit Mistakes(const std::string& file)
            : listener(engine::AddLogListener([this, file](const engine::LogLine& line) {
                  // Warnings and errors count only when they begin with the named file, so a
                  // logged complaint about a bundle or the --over scene doesn't stop the export.
                  if (line.level != engine::LogLevel::Info && line.text.starts_with(file + ":"))
                      found += line.text + "\n";
              })) {}
        ~Mistakes() { engine::RemoveLogListener(listener); }
        // The listener holds this object's address, so a copy would remove a listener that isn't
        // its own.
        Mistakes(const Mistakes&) = delete;
        // Stands before listener so that it is ready when the first line arrives.
        std::string found;
        int listener;
    };
    SoundStage(const Job& job, const Mistakes& mistakes) : Stage(job) {
        if (!mistakes.found.empty()) throw std::runtime_error(mistakes.found + "nothing was written");
    }
};

void Export(Job& job) {
    SoundStage stage(job);
    size_t exporters = 0;
    // The null pointer only carries the type T, by which the components are looked up; it is never
    // read. Exporters thus run type by type, not in the order of the scene.
    auto each = [&]<class T>(T*, auto run) {
        for (T* exporter : stage.ChosenComponents<T>(job)) ++exporters, run(*exporter);
    };
    auto all = [](auto& exporter) { exporter.ExportAllPath(); };
    each((ZQ::PathEditor::CustomExportPath*)nullptr, all);
    each((CurveAllBuilder_MovePath*)nullptr, all);
    each((Curve3DAllBuilder_MovePath*)nullptr, all);
    each((Framework::CurveDrawLineManager*)nullptr, [](Framework::CurveDrawLineManager& manager) {
        std::vector<Framework::CurveDrawLine*> lines;
        AddActive(manager.Owner(), lines);
        for (auto* line : lines) line->InitCurve();
        manager.ExportLua();
    });
    each((CurveAllBuilder*)nullptr, [&](CurveAllBuilder& builder) {
        // Exports first, so that the template saved afterwards has the new ways.
        builder.ExportAllPath();
        Save(job, builder.heilongboEffectTemplate.Get(), "dragon");
    });
    each((CurveAllBuilder_Youhun*)nullptr, [&](CurveAllBuilder_Youhun& builder) {
        builder.ExportAllPath();
        Save(job, builder.youhunEffectTemplate.Get(), "soul");
    });
    if (exporters == 0)
        throw std::runtime_error(
            "nothing there exports: add a component ZQ.PathEditor.CustomExportPath, CurveAllBuilder_MovePath, "
            "Curve3DAllBuilder_MovePath, Framework.CurveDrawLineManager, CurveAllBuilder or CurveAllBuilder_Youhun");
}

/// The curves of one effect, for scripts that fly it along them.
std::vector<CurveMeshBuilder*> Curves(const Job& job, const Stage& stage) {
    auto curves = stage.ChosenComponents<CurveMeshBuilder>(job);
    if (curves.empty()) throw std::runtime_error("nothing there is a curve: add a component CurveMeshBuilder");
    return curves;
}
void Flights(Job& job) {
    SoundStage stage(job);
    for (CurveMeshBuilder* curve : Curves(job, stage))
        CurveMeshExporter::ExportPath(curve->PositionIndex, curve->GetMovePathLuaPoints());
}
void Effect(Job& job) {
    const std::string key = job.Option("key", "");
    // The name is put between quotes below, where a quote, a backslash or a line break would spoil
    // the text that the scripts read.
    if (key.empty() || key.find_first_of("\"\\\n\r") != key.npos)
        throw WrongCall("--key says by which name the scripts find the effect: a word without quotes");
    float seconds = 0;
    // Written as a negation so that NaN is refused too; both options are checked before a world is
    // built.
    if (!engine::Parse(job.Option("seconds", "1"), seconds) || !(seconds > 0))
        throw WrongCall("--seconds says how long the way takes");
    SoundStage stage(job);
    std::vector<std::vector<engine::vec2>> ways;
    for (CurveMeshBuilder* curve : Curves(job, stage)) ways.push_back(curve->GetMovePathLuaPoints());
    CurveMeshExporterLuaData::allDurationTime = seconds;
    CurveMeshExporterLuaData::ExportPath("\"" + key + "\"", 0, seconds, ways);
}

/// A camera for one picture: where --eye and --at say, or from above over all that is drawn.
engine::Camera& Eye(const Job& job, engine::World& world, const engine::Bounds& extent) {
    auto& camera = *world.NewObject("Eye")->AddComponent<engine::Camera>();
    engine::Transform& place = camera.GetTransform();
    camera.SetEnabled(false);  // it only draws when it is asked to
    camera.cullingMask = ~ZQ::Const::LayerMask(ZQ::Const::LayerDefine::LAYER_UI);
    if (job.options.contains("eye")) {
        // --eye can't stand alone: a missing --at fails the check for three numbers.
        auto eye = job.Numbers("eye", 3), at = job.Numbers("at", 3);
        place.SetPosition({eye[0], eye[1], eye[2]});
        place.LookAt({at[0], at[1], at[2]});
        MapGround::LookAt({at[0], at[1], at[2]});
        return camera;
    }
    vec3 middle = extent.Center(), size = extent.Size();
    MapGround::LookAt(middle);
    auto& graphics = world.Get<engine::Graphics>();
    float aspect = float(graphics.Width()) / float(graphics.Height());
    camera.orthographic = true;
    // Depth in z fills the picture's height and x its width, so x is divided by the aspect to
    // compare them. At 960x540 an extent of 32 by 9 gives max(9, 18, 4) * 0.6 = 10.8; the 4 keeps
    // a single point from shrinking the view to nothing.
    camera.orthographicSize = std::max({size.z, size.x / aspect, 4.0f}) * 0.6f;
    place.SetPosition({middle.x, extent.max.y + 50, middle.z});
    place.SetRotation(engine::LookRotation({0, -1, 0}, {0, 0, 1}));
    world.Get<engine::RenderSettings>().fog = false;  // nothing shows through it from up there
    return camera;
}
void SavePicture(const engine::image::Picture& picture, const std::string& file) {
    if (auto folder = engine::FolderOf(file); !folder.empty()) engine::MakeFolders(folder);
    if (!picture.Save(file)) throw std::runtime_error(file + " can't be written");
    TheProject().written.push_back(file);
}
void TakePicture(engine::World& world, engine::Camera& camera, const Overlay& overlay, const std::string& file) {
    auto& graphics = world.Get<engine::Graphics>();
    engine::gpu::TextureDesc size;
    size.width = graphics.Width(), size.height = graphics.Height(), size.format = engine::gpu::Format::SRGB8_A8;
    engine::Ref<engine::Texture> target = engine::Texture::MakeTarget(size);
    camera.target = target;
    camera.Render();
    engine::image::Picture picture{size.width, size.height, graphics.Device().ReadPixels(target->Gpu())};
    // Drawn after the pixels are read back, so the overlay lies over everything in the scene.
    overlay.Draw(picture, camera);
    SavePicture(picture, file);
    engine::Destroy(target.Get());
}
void Draw(Job& job) {
    Stage stage(job);
    Overlay overlay;
    for (SceneObject* object : stage.Chosen(job)) overlay.Take(*object);
    if (overlay.lines.empty()) throw std::runtime_error("there are no paths, curves or areas to draw");
    TakePicture(stage.world, Eye(job, stage.world, overlay.Extent()), overlay, job.Option("out", "paths.png"));
    // Counts what a designer moves; a trigger box has no such dots and tells the 16 points of its
    // outline.
    for (const Overlay::Line& line : overlay.lines)
        job.said += Print("  {}: {} points\n", line.name, line.dots.empty() ? line.points.size() : line.dots.size());
}

void Run(Job& job) {
    Stage stage(job);
    int seconds = 0;
    if (!engine::Parse(job.Option("seconds", "5"), seconds) || seconds < 1 || seconds > 3600)
        throw WrongCall("--seconds wants a whole number from 1 to 3600");
    std::string out = job.Option("out", "run.png"), kind = engine::ExtensionOf(out);
    // The scene's main camera is used if it has one and --eye isn't given.
    if (!engine::Camera::Main() || job.options.contains("eye")) {
        // Only the objects' positions are measured, not how far their meshes reach.
        auto all = engine::Bounds::Empty();
        for (SceneObject* top : stage.tops)
            top->Walk([&](SceneObject& each) { return all.Add(each.GetTransform().Position()), false; });
        engine::Camera& camera = Eye(job, stage.world, all);
        // Eye hands its camera over switched off; here it alone is switched on, as the pictures
        // come from the screen and not from a target.
        for (engine::Camera* each : engine::Camera::All()) each->SetEnabled(each == &camera);
    }
    // What the screen shows, with the controls that the scene draws on it.
    auto& graphics = stage.world.Get<engine::Graphics>();
    for (int second = 1; second <= seconds; ++second) {
        // 30 steps of 1/30 make a second of the scene's time, however long they take to compute; 5
        // seconds are 150 frames and five pictures.
        for (int i = 0; i < 30; ++i) stage.world.Frame(1 / 30.0);
        engine::image::Picture picture{graphics.Width(), graphics.Height(), graphics.ReadScreen()};
        // Every fourth byte is alpha, set to full so that the saved picture is opaque whatever the
        // screen held.
        for (size_t i = 3; i < picture.pixels.size(); i += 4) picture.pixels[i] = 255;
        // The number goes before the extension: run.png becomes run_1.png, run_2.png and so on.
        SavePicture(picture, Print("{}_{}{}", out.substr(0, out.size() - kind.size()), second, kind));
    }
}

void Photo(Job& job) {
    Stage stage(job);
    auto editors = stage.ChosenComponents<mapEditor>(job);
    if (editors.empty()) throw std::runtime_error("nothing there takes pictures: add a component mapEditor");
    // The map's own cameras would be asked what the picture covers.
    for (engine::Camera* camera : engine::Camera::All()) {
        // Tops are roots, so each camera is traced up to its own root. Those from outside the
        // named file are switched off.
        SceneObject* top = &camera->Owner();
        while (top->Parent()) top = top->Parent();
        if (std::ranges::find(stage.tops, top) == stage.tops.end()) camera->SetEnabled(false);
    }
    if (job.options.contains("at"))
        for (mapEditor* editor : editors) {
            auto at = job.Numbers("at", 3);
            engine::Transform& place = editor->cropCamera ? editor->cropCamera->GetTransform() : editor->GetTransform();
            // Keeps the height that the camera had; only x and z of --at count.
            place.SetPosition({at[0], place.Position().y, at[2]});
            MapGround::LookAt({at[0], at[1], at[2]});
        }
    stage.world.Get<engine::RenderSettings>().fog = false;  // nothing shows through it from up there
    stage.world.Frame(0);                                   // its camera draws
    for (mapEditor* editor : editors)
        if (editor->Capture().empty()) throw std::runtime_error("no picture was taken");
}

void Cells(Job& job) {
    job.Word(0, "flags of a cell");
    for (const std::string& word : job.words) {
        int flags = 0, type = 0;
        if (!engine::Parse(word, flags)) throw WrongCall("\"" + word + "\" is no number");
        std::string names = std::string(engine::Trim(ServerTypeConverter::GetServerCombineNames(flags)));
        // The first flags without a type end the run with code 1; answers for the words before
        // them stay in said.
        if (!ServerTypeConverter::Convert2ServerType(flags, type))
            throw std::runtime_error(Print("{} ({}) has no type on the server", flags, names));
        job.said += Print("{} is type {} {}\n", flags, type, names);
    }
}

// One row for a tool: Help prints its three texts, call is also shown after a wrong call, and
// RunSceneTool finds run by the name.
constexpr struct {
    const char *name, *call, *what;
    void (*run)(Job&);
} sceneTools[] = {
    {"export", "FILE [OBJECT]",
     "writes the scripts' data files of all exporters in the scene or template: ways of creatures and effects, lines",
     Export},
    {"flights", "FILE [OBJECT]", "writes each curve there into cfg_HeiLongBo.lua, under its PositionIndex", Flights},
    {"effect", "FILE [OBJECT] --key NAME [--seconds 1]",
     "writes the curves there into do_move_path_data.lua as the ways of one effect", Effect},
    {"draw", "FILE [OBJECT] [--over SCENE] [--out PICTURE.png]",
     "draws paths, curves and areas over a picture of the scene, from above or from --eye X,Y,Z towards --at X,Y,Z",
     Draw},
    {"run", "FILE [--seconds 5] [--out PICTURE.png]",
     "lets the scene run, and keeps a picture a second; a trial needs its name alone: bomb, numbers, path, turning, "
     "weapon",
     Run},
    {"photo", "FILE [OBJECT] [--over SCENE] [--at X,Y,Z]",
     "takes the map's picture of a mapEditor, from over this place, and says what it covers; the trial \"photo\" has "
     "one",
     Photo},
    {"cells", "FLAGS...", "tells the server's type of cells with these flags: 2 empty, 4 blocked, 8 safe, 16 spawn",
     Cells},
};
std::string Help() {
    std::string text = "scenetool TOOL ...\n";
    for (auto& tool : sceneTools) text += Print("  {} {}\n      {}\n", tool.name, tool.call, tool.what);
    return text +
           "Options of all:\n"
           "  --package FOLDER   has the bundles that the scene names assets from (run-data/package)\n"
           "  --project FOLDER   the designers' project; what is written goes beside it\n"
           "                     (content/scripts/project; run-data/project for photo)\n"
           "  --size 960x540     of pictures\n";
}
}  // namespace

int RunSceneTool(const std::vector<std::string>& words, std::string& said) {
    Job job;
    std::string name;
    for (size_t i = 0; i < words.size(); ++i) {
        if (words[i] == "--help") return said = Help(), 0;
        if (!words[i].starts_with("--")) {
            // The first bare word names the tool, the others belong to it: draw a.scene Path
            // leaves a.scene and Path as words.
            name.empty() ? void(name = words[i]) : job.words.push_back(words[i]);
            continue;
        }
        static const std::vector<std::string> known{"over", "out",  "eye",     "at",      "seconds",
                                                    "save", "size", "package", "project", "key"};
        std::string option = words[i].substr(2);
        if (std::find(known.begin(), known.end(), option) == known.end())
            return said = Print("there is no option --{}{}\n", option, engine::DidYouMean(option, known)), 2;
        // The next word is the value whatever it looks like, so -3,0,1 and even --help are taken;
        // a repeated option keeps the last.
        if (++i == words.size()) return said = Print("--{} needs a value\n", option), 2;
        job.options[option] = words[i];
    }
    std::vector<std::string> names;
    for (auto& tool : sceneTools) names.push_back(tool.name);
    auto tool =
        std::find_if(std::begin(sceneTools), std::end(sceneTools), [&](auto& each) { return each.name == name; });
    if (tool == std::end(sceneTools))
        return said = name.empty() ? Help() : Print("there is no tool {}{}\n", name, engine::DidYouMean(name, names)),
               2;

    // A picture beside the scripts would be published with them.
    const char* usual = tool->run == Photo ? "run-data/project" : "content/scripts/project";
    // A fresh value, so files from an earlier run in this process aren't listed again.
    TheProject() = {.folder = job.Option("project", usual)};
    int code = 0;
    try {
        // By the time a handler runs, the tool's Stage is gone. WrongCall is caught ahead of
        // std::exception, its base, which would otherwise take it and answer 1.
        tool->run(job);
    } catch (const WrongCall& error) {
        job.said += Print("{}\nscenetool {} {}\n", error.what(), tool->name, tool->call);
        code = 2;
    } catch (const std::exception& error) {
        job.said += Print("{}\n", error.what());
        code = 1;
    }
    // Also after a failure: when the third picture of run can't be written, the first two are
    // still named.
    for (const std::string& file : TheProject().written) job.said += Print("wrote {}\n", file);
    said = std::move(job.said);
    return code;
}
}  // namespace tools
