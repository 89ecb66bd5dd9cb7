/*
 * Builds small content folders into packages, opens the resulting bundles and checks what comes
 * out of them. The fixture carries each test: Write puts source files under content/, Build turns
 * them into bundles and returns their folder, and Run turns the world's frames until a load is
 * done. A World is made before the first bundle is opened. The fixture also gathers every log line
 * above Info, so a test that ends by expecting no lines proves that nothing was complained about
 * on the way.
 */
#include "engine/content/bundle.h"

#include <gmock/gmock.h>

#include "engine/base/files.h"
#include "engine/base/log.h"
#include "engine/content/asset_kinds.h"
#include "engine/content/bundle_builder.h"
#include "engine/content/content_files.h"
#include "engine/graphics/device/image.h"
#include "engine/graphics/material.h"
#include "engine/graphics/mesh_renderer.h"
#include "engine/scene/template.h"
#include "engine/script/describe.h"

namespace engine {
using testing::ElementsAre;
using testing::HasSubstr;

/// A record class as games have them.
class TestMapRecord : public Asset {
public:
    int width = 0;
    Ref<Texture> ground;
};
// The keys of a .asset file are the names of the fields given here, and its "type" is the class
// name with the namespace in front, as in "engine.TestMapRecord".
DESCRIBE(TestMapRecord) {
    type.Base<Asset>();
    type.Fields<&TestMapRecord::width, &TestMapRecord::ground>();
}

// A sibling of TestMapRecord without fields, used to ask for an asset under a class that it
// doesn't have.
class TestOtherRecord : public Asset {};
DESCRIBE(TestOtherRecord) {
    type.Base<Asset>();
}

class TestShowsPicture : public Component {
public:
    Ref<Sprite> picture;
    // Refers to the object itself, though a prefab file is loaded as a Template; the reference
    // ends at the template's root.
    Ref<SceneObject> prefab;
};
DESCRIBE(TestShowsPicture) {
    type.Base<Component>();
    type.Fields<&TestShowsPicture::picture, &TestShowsPicture::prefab>();
}

class BundleTest : public testing::Test {
protected:
    // The listener holds this, so it has to be taken off before the fixture's members are gone.
    BundleTest() {
        listener = AddLogListener([this](const LogLine& line) {
            if (line.level != LogLevel::Info) lines.push_back(line.text);
        });
    }
    // Members are destroyed only after this body, so a line logged up to here still finds its
    // list.
    ~BundleTest() override { RemoveLogListener(listener); }
    /// Two rows: red above, green below.
    static std::string Picture() {
        // One pixel wide and two high, four bytes to a pixel. The lowest row comes first in
        // memory: the green pixel is y = 0, the red one y = 1.
        image::Picture picture{1, 2, {0, 255, 0, 255, 255, 0, 0, 255}};
        TestFolder folder;
        EXPECT_TRUE(picture.Save(folder / "p.png"));
        return folder.Read("p.png");
    }
    // The result ends with a slash, so callers append a bundle's name directly. It may be called
    // again after more writes, and then builds over the earlier package.
    std::string Build() {
        auto report = BuildPackage(folder / "content", folder / "package");
        EXPECT_THAT(report.errors, ElementsAre());
        return folder / "package/bundles/";
    }
    void Write(const std::string& name, const std::string& text) { folder.Write("content/" + name, text); }
    template <class T>
    void Run(World& world, const Ptr<T>& load) {
        // Gives a load up to 10000 frames with a pause of at least 100 microseconds after each, so
        // about a second or more of real time. A load that never ends fails the test instead of
        // hanging it.
        for (int i = 0; i < 10000 && !load->Done(); ++i) {
            world.Frame(0.01);
            std::this_thread::sleep_for(std::chrono::microseconds(100));
        }
        EXPECT_TRUE(load->Done());
    }

    TestFolder folder;
    std::vector<std::string> lines;
    int listener;
};

TEST_F(BundleTest, ReadsKindsByNameAndType) {
    Write("ui/bag.png", Picture());
    Write("ui/bag.png.json", R"({"border": [1, 2, 3, 4], "filter": "point"})");
    Write("ui/note.txt", "hello");
    Write("ui/frame.png", Picture());
    // The border of a sprite is kept as left, bottom, right, top, so frame's [1, 4, 3, 2] has to
    // arrive as (1, 2, 3, 4). The entry for bag must lose: bag.png.json has its own border, and no
    // 9 may show up.
    Write("ui/slices.json", R"({"frame": [1, 4, 3, 2], "bag": [9, 9, 9, 9]})");  // left, top, right, bottom
    Write("ui/town.asset", R"({"type": "engine.TestMapRecord", "width": 7, "ground": "ui/bag.png"})");
    Write("ui/loads.svc", R"({"variants": []})");
    std::string path = Build() + "ui.bundle";
    World world;
    Bundle* bundle = Bundle::Open(path);
    ASSERT_TRUE(bundle);
    EXPECT_EQ(bundle->MainAsset(), "bag");

    // Written in capitals on purpose: names are found whatever their case.
    auto* texture = bundle->Load<Texture>("BAG");
    ASSERT_TRUE(texture);
    EXPECT_EQ(texture->Filter(), gpu::Filter::Point);
    EXPECT_EQ(texture->GetPixel(0, 1).r, 1) << "the lowest row is the first";
    auto* sprite = bundle->Load<Sprite>("bag");
    ASSERT_TRUE(sprite);
    // One picture file gives both a Texture and a Sprite, and the sprite shares the very texture
    // that was loaded by name.
    EXPECT_EQ(sprite->texture, texture);
    EXPECT_EQ(sprite->border, vec4(1, 2, 3, 4));
    EXPECT_EQ(bundle->Load<Sprite>("frame")->border, vec4(1, 2, 3, 4));
    EXPECT_EQ(bundle->Load<Texture>("ui/bag.png"), texture) << "read once, found by its path, too";
    EXPECT_EQ(bundle->Load<Asset>("bag"), texture) << "any kind: the first of the name";
    EXPECT_EQ(bundle->Load<TextAsset>("note")->text, "hello");
    // The name exists, but not as a text, so the answer is null rather than an asset of another
    // kind.
    EXPECT_FALSE(bundle->Load<TextAsset>("bag"));
    auto* record = bundle->Load<TestMapRecord>("town");
    ASSERT_TRUE(record);
    EXPECT_EQ(record->width, 7);
    EXPECT_EQ(record->ground, texture);
    EXPECT_FALSE(bundle->Load<TestOtherRecord>("town"));
    EXPECT_FALSE(bundle->LoadAsync("town", TypeFor<TestOtherRecord>())->GetAsset())
        << "there it is, but of another class";
    EXPECT_THAT(bundle->LoadAll(TypeFor<ShaderVariants>()), testing::SizeIs(1));

    // A Ref notices when its asset is destroyed. The plain pointers taken above don't, and must
    // not be followed after the Unload(true) below.
    Ref<Texture> kept = texture;
    Bundle* second = Bundle::Open(path);
    EXPECT_NE(second->Load<Texture>("bag"), texture) << "each opening has its own";
    bundle->Unload(true);
    EXPECT_FALSE(kept);
    Ref<Texture> other = second->Load<Texture>("bag");
    // With false, the bundle closes but the assets loaded from it live on.
    second->Unload(false);
    EXPECT_TRUE(other);
    EXPECT_THAT(lines, ElementsAre());
}

TEST_F(BundleTest, AsynchronousLoadsBringWhatTheyReferTo) {
    Write("ui/bag.png", Picture());
    Write("props/inner.prefab", R"({"name": "Inner"})");
    Write("props/box.prefab", R"({"name": "Box", "components": [
        {"type": "engine.TestShowsPicture", "picture": "ui/bag.png", "prefab": "props/inner.prefab"}]})");
    std::string folder = Build();
    World world;
    auto opening = Bundle::OpenAsync(folder + "props.bundle");
    EXPECT_FALSE(opening->Done());
    // Box refers to a picture in this bundle, so it has to be open before box is loaded. It is
    // opened at once while the other opening is still under way.
    Bundle* ui = Bundle::Open(folder + "ui.bundle");
    Run(world, opening);
    Bundle* props = opening->GetBundle();
    ASSERT_TRUE(props);

    auto load = props->LoadAsync("box", TypeFor<SceneObject>());
    EXPECT_FALSE(load->Done());
    Run(world, load);
    // Asked for as a SceneObject, the load still hands out the Template, whose Root is that
    // object.
    auto* box = static_cast<Template*>(load->GetAsset());
    ASSERT_TRUE(box);
    auto* shows = box->Root()->GetComponent<TestShowsPicture>();
    EXPECT_EQ(shows->picture, ui->Load<Sprite>("bag"));
    EXPECT_EQ(shows->prefab->name, "Inner");
    EXPECT_TRUE(props->LoadAsync("box", TypeFor<Template>())->Done()) << "it is there already";
    // An unknown name has nothing to wait for, so it is done without a single frame.
    EXPECT_TRUE(props->LoadAsync("nothing", TypeFor<Template>())->Done());

    ui->Unload(true);
    EXPECT_FALSE(shows->picture) << "missing, not an error";

    // Asked for early, a load finishes inside the call; one whose bundle closes ends without an asset.
    ui = Bundle::Open(folder + "ui.bundle");
    // Both are asked for before any frame runs, so neither can have finished by way of Run.
    auto early = ui->LoadAsync("bag", TypeFor<Texture>()), late = ui->LoadAsync("bag", TypeFor<Sprite>());
    EXPECT_TRUE(early->GetAsset());
    ui->Unload(true);
    Run(world, late);
    EXPECT_FALSE(late->GetAsset());
    EXPECT_THAT(lines, ElementsAre());
}

TEST_F(BundleTest, ScenesAreLoadableWhileTheirBundleIsOpen) {
    Write("ui/bag.png", Picture());
    Write("level/Town/town.lvl", R"({"settings": {"fog": 3}, "objects": [
        {"name": "Board", "components": [{"type": "engine.TestShowsPicture", "picture": "ui/bag.png"}]}]})");
    std::string folder = Build();
    World world;
    world.Get<Bundles>();
    EXPECT_FALSE(world.CanLoadScene("town"));
    Bundle::Open(folder + "ui.bundle");
    // The folder is written "Town", but its bundle's file name is in lower case.
    Bundle* level = Bundle::Open(folder + "level/town.bundle");
    EXPECT_THAT(level->SceneNames(), ElementsAre("town"));
    EXPECT_TRUE(world.CanLoadScene("Town"));
    // The second round loads the same scene again from the bundle that is still open.
    for (int i = 0; i < 2; ++i) {
        auto load = world.LoadScene("TOWN");
        Run(world, load);
        EXPECT_EQ(load->error, "");
        ASSERT_TRUE(load->scene);
        EXPECT_EQ(load->scene->settings["fog"].Int(), 3);
        EXPECT_TRUE(world.FindComponent<TestShowsPicture>()->picture);
    }
    level->Unload(true);
    EXPECT_FALSE(world.CanLoadScene("town"));
    EXPECT_TRUE(world.FindComponent<TestShowsPicture>()) << "the scene itself stays";
}

TEST_F(BundleTest, DamagedAssetsGiveStandInsAndOneWarning) {
    // The writer stores bytes as they are given, which lets seven kinds share one name, one path
    // and the same unreadable content. The class asked for then picks the kind.
    BundleWriter writer;
    for (const char* kind : {"texture", "mesh", "material", "template", "clip", "data", "font"})
        writer.Add("x", "a/x.file", kind, BytesOf("damaged"));
    std::string error;
    ASSERT_TRUE(writer.Write(folder / "a.bundle", error));
    World world;
    Bundle* bundle = Bundle::Open(folder / "a.bundle");
    auto* texture = bundle->Load<Texture>("x");
    ASSERT_TRUE(texture);
    EXPECT_EQ(texture->GetPixel(0, 0).b, 1);
    EXPECT_EQ(bundle->Load<Texture>("x"), texture);
    EXPECT_THAT(lines, ElementsAre(testing::AllOf(HasSubstr("a/x.file"), HasSubstr("a.bundle"), HasSubstr("built"))));
    EXPECT_FALSE(bundle->Load<Mesh>("x")->data.indices.empty());
    EXPECT_TRUE(bundle->Load<Material>("x"));
    auto* cube = bundle->Load<Template>("x")->Root()->GetComponent<MeshRenderer>();
    EXPECT_TRUE(cube && cube->GetMesh() && cube->SharedMaterial());
    EXPECT_TRUE(bundle->Load<ClipAsset>("x"));
    EXPECT_FALSE(Bundle::Open(folder / "none.bundle"));
    EXPECT_THAT(lines.back(), HasSubstr("none.bundle"));
}

TEST_F(BundleTest, NamesThatEndAlikeAreKeptApart) {
    // Each text holds the name of its own folder, so a path answered from the wrong bundle shows
    // up as a wrong text. Comparing only the ends would take "gui/word.txt" for "ui/word.txt".
    for (std::string name : {"ui", "gui", "a/ui", "ui/ui"}) Write(name + "/word.txt", name);
    std::string folder = Build();
    World world;
    for (const char* name : {"ui", "gui", "a/ui", "ui/ui"}) ASSERT_TRUE(Bundle::Open(folder + name + ".bundle"));
    for (std::string name : {"ui", "gui", "a/ui", "ui/ui"})
        for (const std::string& path : {name + ":word", name + "/word.txt"}) {
            auto* word = static_cast<TextAsset*>(world.findAsset(path, TypeFor<TextAsset>()));
            ASSERT_TRUE(word) << path;
            EXPECT_EQ(word->text, name) << path;
        }
}

TEST_F(BundleTest, FilesChangeUnderOpenBundles) {
    Write("ui/a.txt", std::string(3000, 'a'));
    Write("ui/b.txt", "old");
    Write("ui/c.txt", "old");
    std::string path = Build() + "ui.bundle";
    World world;
    Bundle* bundle = Bundle::Open(path);
    // Begun before the rebuild and finished after it, so it must still bring the old text.
    auto load = bundle->LoadAsync("b", TypeFor<TextAsset>());
    Write("ui/b.txt", "new");
    Build();  // written beside and renamed
    EXPECT_EQ(static_cast<TextAsset*>(load->GetAsset())->text, "old");
    // Read for the first time after the rename: the open bundle keeps reading the file it was
    // opened on, not the one that now has its name.
    EXPECT_EQ(bundle->Load<TextAsset>("c")->text, "old");
    Bundle* fresh = Bundle::Open(path);
    EXPECT_EQ(fresh->Load<TextAsset>("b")->text, "new");
    EXPECT_THAT(lines, ElementsAre());
    // Unlike the rename, this shortens the very file that fresh has open. Asset a, not loaded so
    // far, then comes out as an empty text with one warning.
    std::filesystem::resize_file(path, 100);  // by somebody who doesn't know better
    auto cut = fresh->LoadAsync("a", TypeFor<TextAsset>());
    Run(world, cut);
    EXPECT_EQ(static_cast<TextAsset*>(cut->GetAsset())->text, "");
    EXPECT_THAT(lines, ElementsAre(HasSubstr("ui.bundle was cut off while it was open")));
}

TEST_F(BundleTest, ModelsAreTemplatesWithTheirTreeAndRenderers) {
    // A triangle on a node below another one, a metre to the (glTF) left.
    Write("menda/hero.gltf", R"({"asset": {"version": "2.0"}, "scene": 0, "scenes": [{"nodes": [0, 2]}],
        "nodes": [{"name": "Hips", "children": [1]}, {"name": "Sword", "translation": [1, 2, 3], "mesh": 0}, {"name": "Last"}],
        "materials": [{"name": "Steel", "pbrMetallicRoughness": {"baseColorFactor": [0.5, 0.25, 1, 1]}}],
        "meshes": [{"name": "Blade", "primitives": [{"attributes": {"POSITION": 0}, "material": 0}]}],
        "accessors": [{"bufferView": 0, "componentType": 5126, "count": 3, "type": "VEC3", "min": [0,0,0], "max": [1,1,0]}],
        "bufferViews": [{"buffer": 0, "byteLength": 36}],
        "buffers": [{"byteLength": 36, "uri": "data:application/octet-stream;base64,AAAAAAAAAAAAAAAAAACAPwAAAAAAAAAAAAAAAAAAgD8AAAAA"}]})");
    std::string folder = Build();
    World world;
    Bundle* bundle = Bundle::Open(folder + "menda/hero.gltf.bundle");
    auto* hero = bundle->Load<Template>("hero");
    ASSERT_TRUE(hero);
    auto& children = hero->Root()->Children();
    // The scene lists nodes 0 and 2, which become the root's children. Node 1, the Sword, hangs
    // below Hips and isn't counted here.
    ASSERT_EQ(children.size(), 2u);
    EXPECT_EQ(children[0]->name, "Hips");
    EXPECT_EQ(children[1]->name, "Last");
    // The x axis is mirrored on import: a translation of [1, 2, 3] becomes (-1, 2, 3).
    EXPECT_EQ(hero->Root()->Find("Hips/Sword")->GetTransform().LocalPosition(), vec3(-1, 2, 3));
    auto* renderer = hero->Root()->Find("Hips/Sword")->GetComponent<MeshRenderer>();
    ASSERT_TRUE(renderer);
    // Mesh and material go by the file's name, not by "Blade" or "Steel". Two nulls would be equal
    // as well, so both are also checked on their own below.
    EXPECT_EQ(renderer->GetMesh(), bundle->Load<Mesh>("hero"));
    EXPECT_EQ(renderer->SharedMaterial(), bundle->Load<Material>("hero"));
    auto* mesh = bundle->Load<Mesh>("hero");
    ASSERT_TRUE(mesh);
    // The buffer's 36 bytes are three positions of three four-byte numbers.
    EXPECT_EQ(mesh->data.positions.size(), 3u);
    ASSERT_TRUE(bundle->Load<Material>("hero"));
    EXPECT_EQ(world.findAsset("menda/hero.gltf:hero", TypeFor<Mesh>()), mesh);
}

TEST_F(BundleTest, ResourcesLieOutsideOfBundles) {
    folder.Write("resources/Data/updaterLanguage.json", R"({"BTN_OK": "Fine"})");
    folder.Write("resources/InitScene/Sprites/Logo.png", Picture());
    folder.Write("resources/InitScene/Templates/InitUI.prefab", R"({"name": "InitUI", "components": [
        {"type": "engine.TestShowsPicture", "picture": "InitScene/Sprites/Logo.png"}]})");
    World world;
    // Has to be set before the first load. Nothing is built here: the files are read straight from
    // this folder.
    world.Get<Resources>().folder = folder / "resources";
    EXPECT_THAT(Resources::Load<TextAsset>("Data/updaterLanguage")->text, HasSubstr("Fine"));
    // Paths leave out the extension and match in any case.
    auto* ui = Resources::Load<Template>("initscene/templates/initui");
    ASSERT_TRUE(ui);
    EXPECT_EQ(ui->Root()->GetComponent<TestShowsPicture>()->picture, Resources::Load<Sprite>("InitScene/Sprites/Logo"));
    EXPECT_FALSE(Resources::Load<TextAsset>("InitScene/Sprites/Logo"));
    // A path that leads out of the folder gives null, and like the wrong kind above it logs
    // nothing.
    EXPECT_FALSE(Resources::Load<Asset>("../secret"));
    EXPECT_THAT(lines, ElementsAre());
}
}  // namespace engine
