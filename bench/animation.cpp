// Figures in motion: against a plain loop over the same rows, on one core and on all, and out of sight.
#include <sys/wait.h>
#include <unistd.h>

#include <cmath>
#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>

#include "engine/animation/animator.h"
#include "engine/base/workers.h"
#include "engine/graphics/device/recording_device.h"
#include "engine/graphics/graphics.h"
#include "engine/graphics/rendering.h"
#include "engine/graphics/skinned_mesh_renderer.h"
#include "engine/scene/world.h"
#include "measure.h"

using namespace engine;

// Times world frames of 300 animated figures beside a hand-written loop that mixes the same two
// clips. Crowd builds the scene, and Plain samples Crowd's clips into its own rows, so a Crowd
// must exist first. main forks: the child works with one worker, compares the two, measures frames
// after other work and figures out of view, and sends one time back through a pipe. The parent
// waits for it, repeats that measure with its own pool, and last counts the bytes of poses sent to
// a recording device.
constexpr int bones = 60, figures = 300;

/// 60 bones in four chains, and two clips that turn them all.
struct Crowd {
    World world;
    std::vector<SceneObject*> all;
    std::vector<std::string> paths;
    std::vector<ClipAsset*> clips;

    Crowd() {
        for (int i = 0; i < bones; ++i) {
            std::string name = Print("Bone{}", i);
            // Bone i hangs below bone i - 4, which makes four chains of 15: Bone9 gets the path
            // Bone1/Bone5/Bone9. The objects made further down follow the same rule, so that the
            // curves' paths lead to them.
            paths.push_back(i < 4 ? name : paths[size_t(i - 4)] + "/" + name);
        }
        for (int c = 0; c < 2; ++c) {
            auto* clip = new ClipAsset;
            clips.push_back(clip);
            clip->clip.length = 1, clip->clip.loop = true;
            for (int i = 0; i < bones; ++i) {
                ClipCurve curve{.path = paths[size_t(i)], .property = "localRotation", .width = 4};
                // 31 keys from 0 to 1. The sine has gone once round by the last, so it meets the
                // first and the loop closes without a jump. i + c shifts the phase by one radian
                // from bone to bone and from clip to clip.
                for (int key = 0; key <= 30; ++key) {
                    quat turn =
                        glm::angleAxis(0.5f * std::sin(float(key) / 30 * 6.2831853f + float(i + c)), vec3(0, 1, 0));
                    curve.times.push_back(float(key) / 30);
                    curve.values.insert(curve.values.end(), {turn.x, turn.y, turn.z, turn.w});
                }
                clip->clip.curves.push_back(curve);
            }
        }
        // A pace of 0.5 lies midway between the clips at 0 and 1, so both count half. Plain::Frame
        // takes the mean of two bones to match; another pace here needs other weights there.
        auto* controller = AnimatorController::FromJson(
            Json::Parse(R"({"from": "x", "floats": {"pace": 0.5}, "layers": [{"name": "Base", "states": {"moves":
                {"blend": ["pace"], "clips": [{"clip": "walk", "at": 0}, {"clip": "run", "at": 1}]}}}]})",
                        "", JsonRules::Written),
            "");
        controller->clips = {clips[0], clips[1]};
        for (int i = 0; i < figures; ++i) {
            SceneObject* figure = world.NewObject("Figure");
            std::vector<SceneObject*> made;
            for (int b = 0; b < bones; ++b) {
                made.push_back(world.NewObject(Print("Bone{}", b), b < 4 ? figure : made[size_t(b - 4)]));
                made.back()->GetTransform().SetLocalPosition({0, 0.1f, 0.02f * float(b % 4)});
            }
            figure->GetTransform().SetPosition({float(i % 20), 0, float(i / 20)});
            auto* animator = figure->AddComponent<Animator>();
            animator->SetController(controller);
            // Spreads the figures over the clip: figure 150 begins at 0.5. Plain::Frame adds the
            // same offset.
            animator->Play("moves", 0, float(i) / figures);
            all.push_back(figure);
        }
    }
    void Frame() { world.Frame(1.0 / 60); }
};

/// The plain way: rows of places and turns, mixed bone by bone, and the matrices below one another.
struct Plain {
    struct Bone {
        vec3 position;
        quat rotation;
    };
    std::vector<Bone> rows[2];
    std::vector<mat4> matrices = std::vector<mat4>(size_t(figures) * bones);
    double time = 0;

    explicit Plain(const Crowd& crowd) {
        // 61 rows for one second. The last is there as the upper neighbour for times between rows
        // 59 and 60.
        for (int c = 0; c < 2; ++c)
            for (int row = 0; row <= 60; ++row)
                for (int b = 0; b < bones; ++b) {
                    float turn[4];
                    crowd.clips[size_t(c)]->clip.curves[size_t(b)].Sample(float(row) / 60, turn);
                    // The samples come as x, y, z, w, the order in which the keys were written;
                    // glm's constructor takes w first.
                    rows[c].push_back({{0, 0.1f, 0.02f * float(b % 4)}, quat(turn[3], turn[0], turn[1], turn[2])});
                }
    }
    void Frame() {
        time += 1.0 / 60;
        for (int i = 0; i < figures; ++i) {
            double at = time + double(i) / figures;
            float row = float(at - std::floor(at)) * 60;
            // At 2.255 the fraction 0.255 gives row 15.3: first is 15 * 60 = 900 and between is
            // 0.3. The cap at 59 keeps first + bones inside the 61 rows, even if the product
            // rounds up to 60.
            size_t first = std::min(size_t(row), size_t(59)) * bones;
            float between = row - std::floor(row);
            mat4* made = &matrices[size_t(i) * bones];
            for (size_t b = 0; b < bones; ++b) {
                Bone mixed[2];
                for (int c = 0; c < 2; ++c) {
                    const Bone &a = rows[c][first + b], &z = rows[c][first + bones + b];
                    mixed[c] = {a.position + (z.position - a.position) * between,
                                a.rotation * (1 - between) + z.rotation * between};
                }
                vec3 position = (mixed[0].position + mixed[1].position) * 0.5f;
                // The turns were mixed number by number, which changes their length. One normalize
                // at the end makes up for that and for the missing half.
                quat rotation = glm::normalize(mixed[0].rotation + mixed[1].rotation);
                mat4 local = glm::mat4_cast(rotation);
                local[3] = vec4(position, 1);
                // A parent's index is four lower, so its matrix is finished by now. In another
                // order a bone would read the matrix of the last frame.
                made[b] = b < 4 ? local : made[b - 4] * local;
            }
        }
    }
};

/// Frames that begin after 10 ms of other work, when sleeping threads have long gone to sleep.
static double AfterOtherWork(Crowd& crowd) {
    double best = 1;
    for (int i = 0; i < 60; ++i) {
        // volatile keeps the compiler from dropping the loop that keeps this thread busy.
        volatile double sum = 0;
        auto start = std::chrono::steady_clock::now();
        while (std::chrono::steady_clock::now() - start < std::chrono::milliseconds(10)) sum = sum + 1;
        best = std::min(best, bench::Seconds([&] { crowd.Frame(); }));
    }
    return best;
}

/// The same ones before a camera, and behind it: on one core, where all work counts.
static void OutOfSight(Crowd& crowd) {
    Graphics& graphics = crowd.world.Get<Graphics>();
    graphics.Open(std::make_unique<gpu::RecordingDevice>(false), 1334, 750);
    crowd.world.Get<Rendering>();
    SceneObject* eye = crowd.world.NewObject("Camera");
    eye->AddComponent<Camera>();
    eye->GetTransform().SetPosition({10, 20, -30});
    eye->GetTransform().SetEuler({30, 0, 0});
    double seen = bench::Best(100, [&] { crowd.Frame(); });
    eye->GetTransform().SetEuler({-30, 180, 0});
    double unseen = bench::Best(100, [&] { crowd.Frame(); });
    // What remains without figures is the cost of the frame itself, taken from both times below: 3
    // ms seen, 1.1 unseen and 1.0 without would give 0.1 / 2 = 0.05. The crowd stays switched off,
    // so nothing can be timed with it afterwards.
    for (SceneObject* figure : crowd.all) figure->SetActive(false);
    double none = bench::Best(100, [&] { crowd.Frame(); });
    bench::Verdict("a figure out of sight against one in sight", (unseen - none) / (seen - none), 0.1);
}

/// Bytes of poses that a frame sends for all figures, each of five parts.
static double PosesSent() {
    Crowd crowd;
    auto* device = new gpu::RecordingDevice;
    device->values = true;
    crowd.world.Get<Graphics>().Open(std::unique_ptr<gpu::Device>(device), 1334, 750);
    crowd.world.Get<Rendering>();
    SceneObject* eye = crowd.world.NewObject("Camera");
    eye->AddComponent<Camera>();
    eye->GetTransform().SetPosition({10, 20, -30});
    eye->GetTransform().SetEuler({30, 0, 0});
    MeshData data;
    data.positions = {{0, 0, 0}, {0, 1, 0}, {1, 1, 0}};
    data.indices = {0, 1, 2};
    data.boneWeights.assign(3, {{0}, {1}});
    data.bindPoses.assign(bones, mat4(1));
    for (int i = 0; i < bones; ++i) data.boneNames.push_back(Print("Bone{}", i));
    Material* material = Material::Make("Kalvo/Standard/SimplePBR");
    for (const char* part : {"Head", "Body", "Arm", "Leg", "Foot"}) {
        Mesh* mesh = Mesh::Make(part, data);
        for (SceneObject* figure : crowd.all) {
            auto* skin = crowd.world.NewObject(part, figure)->AddComponent<SkinnedMeshRenderer>();
            skin->SetMesh(mesh), skin->SetSharedMaterial(material);
        }
    }
    // What the first frames send is recorded and then cleared, so the count below covers a single
    // later frame.
    for (int i = 0; i < 3; ++i) crowd.Frame();
    device->Clear();
    crowd.Frame();
    double sent = 0;
    for (const std::string& line : device->Lines())
        if (int bytes = 0; std::sscanf(line.c_str(), "update buffer poses %d", &bytes) == 1) sent += bytes;
    return sent;
}

int main() {
    // One core first, in a process of its own: the pool is made once.
    int ends[2];
    if (pipe(ends)) return 1;
    double oneCore = 0;
    if (pid_t child = fork(); child == 0) {
        setenv("CLIENT_WORKERS", "1", 1);
        Crowd crowd;
        Plain plain(crowd);
        auto [ours, theirs] = bench::Best(
            200, [&] { crowd.Frame(); }, [&] { plain.Frame(); });
        bench::Verdict("300 figures of 60 bones, two clips, against a plain loop", ours / theirs, 2);
        std::printf("  %.2f ms against %.2f ms\n", ours * 1e3, theirs * 1e3);
        std::fflush(stdout);
        double after = AfterOtherWork(crowd);
        OutOfSight(crowd);
        // _exit doesn't flush stdio, so text still in the buffer would be lost.
        std::fflush(stdout);
        bool sent = write(ends[1], &after, sizeof after) == sizeof after;
        _exit(sent ? 0 : 1);
    } else {
        // Blocks until the child has finished its measures, so the two processes don't compete for
        // the cores while timing.
        if (read(ends[0], &oneCore, sizeof oneCore) != sizeof oneCore) return 1;
        waitpid(child, nullptr, 0);
    }
    Crowd crowd;
    double all = AfterOtherWork(crowd);
    std::printf("%d threads: %.2f ms, one: %.2f ms\n", Workers::Shared().Threads(), all * 1e3, oneCore * 1e3);
    bench::Verdict("all cores after 10 ms of other work, against one", all / oneCore, 0.6);

    // Sixty 4 x 4 float matrices for each of 1500 parts would be 5.76 MB, so the limit of 1 MB
    // can't be met by sending whole poses for each part.
    const double sent = PosesSent();
    std::printf("%-64s %.2f MB (at most 1)%s\n", "poses sent in a frame for 300 figures of five parts", sent / 1e6,
                sent > 0 && sent <= 1e6 ? "" : "  TOO MUCH");
}
