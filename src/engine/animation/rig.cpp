/*
 * Finds the nodes that a controller's clips move below a figure, and turns those clips into rows
 * of poses at a fixed rate. Rig::For lists the bones, hands out a living rig if controller and
 * bones are equal, and else fills a new one, whose masks and reach are worked out from the
 * finished list. Rows are made later, when Clip is first asked for them; Baked just reads them.
 * Bone i lies in lane i % 4 of Four i / 4, and parents come before their children, so one pass
 * forward can build on the parent's result.
 */
#include "engine/animation/rig.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <map>
#include <set>

#include "engine/base/log.h"
#include "engine/scene/world.h"

namespace engine {
namespace {
constexpr std::string_view wayNode = "RootMotion";

// Curves of the figure itself and of the way node make no bones; Bake takes the way node's curves
// apart from the others.
bool MovesPlace(const ClipCurve& curve) {
    return !curve.path.empty() && curve.path != wayNode &&
           (curve.property == "localPosition" || curve.property == "localRotation" || curve.property == "localScale");
}

/// The rigs that are in use, by their controllers.
struct Rigs {
    explicit Rigs(World&) {}
    struct Known {
        Ref<AnimatorController> controller;
        // Weak, so that this list keeps no rig alive; entries whose figures are gone are dropped
        // at the next call of For.
        std::weak_ptr<Rig> rig;
    };
    std::vector<Known> known;
};

// Writes one bone into lane k. Component 3 of a turn is w, as Turned in pose_rows.h expects.
void Put(Four& four, size_t k, vec3 position, const quat& rotation, vec3 scale) {
    for (int c = 0; c < 3; ++c) four.position[c][int(k)] = position[c], four.scale[c][int(k)] = scale[c];
    for (int c = 0; c < 4; ++c) four.rotation[c][int(k)] = rotation[c];
}
}  // namespace

std::shared_ptr<Rig> Rig::For(SceneObject& root, AnimatorController& controller, std::vector<Ref<Transform>>& nodes) {
    std::set<std::string, std::less<>> wanted;  // with the nodes on the way to them
    for (auto& clip : controller.clips) {
        if (!clip) continue;
        for (const ClipCurve& curve : clip->clip.curves) {
            // A path that is already in the set has brought its parents along, so both loops can
            // stop there. "a/b/c" also adds "a/b" and "a".
            if (!MovesPlace(curve) || !wanted.insert(curve.path).second) continue;
            for (size_t at = curve.path.rfind('/'); at != std::string::npos && at > 0;
                 at = curve.path.rfind('/', at - 1))
                if (!wanted.insert(curve.path.substr(0, at)).second) break;
        }
    }
    nodes.clear();
    std::vector<Bone> bones;
    // Goes depth first and adds a bone before its children, which gives the order that parents
    // come first. A child that isn't wanted ends its branch, and nothing is lost by that, since
    // the parents of wanted nodes are wanted too.
    auto add = [&](auto& self, SceneObject& object, const std::string& path, int parent) -> void {
        for (SceneObject* child : object.Children()) {
            std::string way = path.empty() ? child->name : path + "/" + child->name;
            auto found = wanted.find(way);
            if (found == wanted.end()) continue;
            wanted.erase(found);  // of equal names the first one moves
            Transform& place = child->GetTransform();
            bones.push_back({way, parent, place.LocalPosition(), place.LocalRotation(), place.LocalScale()});
            nodes.push_back(&place);
            self(self, *child, way, int(bones.size()) - 1);
        }
    };
    add(add, root, "", -1);

    auto& known = root.GetWorld().Get<Rigs>().known;
    std::erase_if(known, [](auto& entry) { return entry.rig.expired(); });
    // Bones are compared with their places at rest, exactly, so a figure that stands differently
    // when this is called gets a rig of its own. `nodes` is filled by now in either case.
    for (auto& entry : known)
        if (auto rig = entry.rig.lock(); rig && entry.controller == &controller && rig->bones_ == bones) return rig;
    // What is left in the set was not found below the root. A shared rig has returned before this,
    // so the warning comes with new rigs only.
    if (!wanted.empty()) {
        std::vector<std::string> names;
        root.Walk([&](SceneObject& object) { return names.push_back(object.name), false; });
        auto name = wanted.begin()->substr(wanted.begin()->rfind('/') + 1);
        Warn("{}: the clips of {} move \"{}\", which isn't there{}; {} left out", root.Describe(),
             controller.Describe(), *wanted.begin(), DidYouMean(name, names),
             wanted.size() == 1 ? "it is" : Print("{} such nodes are", wanted.size()));
    }
    auto rig = std::make_shared<Rig>();
    rig->controller_ = &controller;
    rig->bones_ = std::move(bones);
    rig->rest_.resize(rig->Fours());
    // Lanes behind the last bone get a harmless pose, because the arithmetic runs over all four: a
    // turn of zero length would make NormalizeTurn divide by zero. With 5 bones there are 2 Fours,
    // and lanes 5 to 7 are filled this way.
    for (size_t i = 0; i < rig->Fours() * 4; ++i) {
        if (i < rig->Bones())
            Put(rig->rest_[i / 4], i % 4, rig->bones_[i].position, rig->bones_[i].rotation, rig->bones_[i].scale);
        else
            Put(rig->rest_[i / 4], i % 4, vec3(0), identity, vec3(1));
    }
    rig->clips_.resize(controller.clips.size());
    rig->MakeMasks();
    rig->Measure();
    known.push_back({&controller, rig});
    return rig;
}

void Rig::MakeMasks() {
    for (const auto& layer : controller_->data.layers) {
        // A layer without a mask gets an empty entry too, so that the layer's number stays the
        // index.
        auto& mask = masks_.emplace_back();
        if (layer.mask.empty()) continue;
        mask.assign(Fours(), Broadcast(0));
        std::vector<std::string> missing;
        for (const auto& masked : layer.mask) missing.push_back(masked.bone);
        for (size_t i = 0; i < Bones(); ++i) {
            int parent = bones_[i].parent;
            // A bone starts with its parent's weight, which is final by now, and its own name in
            // the mask replaces that. With {"Spine": 1} and {"Arm": 0.5}, bones below Spine count
            // 1, but Arm and those below it 0.5.
            float weight = parent < 0 ? 0 : mask[size_t(parent) / 4][parent % 4];
            // For a path without a slash rfind gives npos, and npos + 1 is 0, so the whole path is
            // the name.
            std::string_view name = std::string_view(bones_[i].path).substr(bones_[i].path.rfind('/') + 1);
            for (const auto& masked : layer.mask)
                if (masked.bone == name) weight = masked.weight, std::erase(missing, masked.bone);
            mask[i / 4][int(i % 4)] = weight;
        }
        if (!missing.empty())
            Warn("{}: the mask of layer \"{}\" names \"{}\", which no clip moves", controller_->Describe(), layer.name,
                 missing.front());
    }
}

/// The longest chain of bones, each as long as the clips ever make it.
void Rig::Measure() {
    std::map<std::string_view, size_t> places;
    std::vector<float> longest(Bones()), chain(Bones());
    for (size_t i = 0; i < Bones(); ++i) {
        places[bones_[i].path] = i;
        bool top = bones_[i].parent < 0;
        if (top && middle_ == vec3(0)) middle_ = bones_[i].position;
        longest[i] = glm::length(top ? bones_[i].position - middle_ : bones_[i].position);
    }
    float largest = 1;
    for (auto& clip : controller_->clips)
        for (const ClipCurve& curve : clip ? clip->clip.curves : std::vector<ClipCurve>()) {
            auto found = places.find(curve.path);
            // Turns have four numbers and drop out here: they don't change how far a bone is from
            // its parent.
            if (found == places.end() || curve.width != 3) continue;
            bool position = curve.property == "localPosition";
            vec3 from = position && bones_[found->second].parent < 0 ? middle_ : vec3(0);
            for (size_t at = 0; at + 2 < curve.values.size(); at += 3) {
                vec3 value(curve.values[at], curve.values[at + 1], curve.values[at + 2]);
                if (position)
                    longest[found->second] = std::max(longest[found->second], glm::distance(value, from));
                else
                    largest = std::max({largest, value.x, value.y, value.z});
            }
        }
    reach_ = 0;
    // Adds up the lengths from the top down. Lengths of 0, 0.5 and 0.4 in one chain give 0.9; with
    // a largest scale of 2 the reach is 0.9 * 2 + 0.3 = 2.1.
    for (size_t i = 0; i < Bones(); ++i) {
        chain[i] = longest[i] + (bones_[i].parent < 0 ? 0 : chain[size_t(bones_[i].parent)]);
        reach_ = std::max(reach_, chain[i]);
    }
    reach_ = reach_ * largest + 0.3f;  // what the last bone moves
}

const BakedClip* Rig::Clip(int clip) {
    if (clip < 0 || !controller_) return nullptr;
    // The slots were made in For, one for each clip, so filling one moves no other.
    auto& baked = clips_[size_t(clip)];
    ClipAsset* asset = controller_->clips[size_t(clip)].Get();
    if (!asset) return nullptr;
    if (!baked) {
        baked = std::make_unique<BakedClip>();
        Bake(asset->clip, *baked);
    }
    return baked.get();
}

void Rig::Bake(const ClipData& source, BakedClip& clip) const {
    struct Curves {
        const ClipCurve *position = nullptr, *rotation = nullptr, *scale = nullptr;
    };
    std::map<std::string_view, Curves> curves;
    for (const ClipCurve& curve : source.curves) {
        Curves& of = curves[curve.path];
        if (curve.property == "localPosition" && curve.width == 3) of.position = &curve;
        if (curve.property == "localRotation" && curve.width == 4) of.rotation = &curve;
        if (curve.property == "localScale" && curve.width == 3) of.scale = &curve;
    }
    clip.source = &source;
    clip.length = source.length, clip.loop = source.loop;
    // A clip without a way node gets an empty entry here, and so two null pointers. These pointers
    // and `source` lead into the asset's own data, which has to stay in place as long as the rows
    // are used.
    clip.way = curves[wayNode].position, clip.wayTurn = curves[wayNode].rotation;
    clip.touched.assign(Fours(), Broadcast(0));
    // Sixty rows a second, in an even number, since half of them may do; fewer for what would take more than 32 MB.
    constexpr float fine = 60, memory = 32 << 20;
    const float most = std::floor(memory / float(sizeof(Four) * std::max<size_t>(Fours(), 1)) / 2);
    // A clip of 0.51 s gives ceil(15.3) = 16, so 32 steps and 33 rows. The rate then follows from
    // the steps, about 62.7, which puts the last row right at the clip's end. A length of 0 still
    // gets 3 rows, all of them at time 0.
    const int steps = 2 * int(std::clamp(std::ceil(source.length * fine / 2), 1.0f, std::max(most, 1.0f)));
    clip.rows = steps + 1;
    clip.rate = source.length > 0 ? float(steps) / source.length : 0;
    if (!Fours()) return;  // a figure without bones
    clip.data.resize(size_t(clip.rows) * Fours(), Four{});
    // Each row begins as the pose at rest, so a bone with nothing but a turning curve keeps its
    // position and scale.
    for (int row = 0; row < clip.rows; ++row) std::copy(rest_.begin(), rest_.end(), &clip.data[size_t(row) * Fours()]);
    for (size_t i = 0; i < Bones(); ++i) {
        auto found = curves.find(bones_[i].path);
        if (found == curves.end()) continue;
        const Curves& of = found->second;
        if (!of.position && !of.rotation && !of.scale) continue;
        size_t four = i / 4;
        int k = int(i % 4);
        clip.touched[four][k] = 1;
        // Zero before the first row, so the first dot product is 0 and that turn keeps its sign.
        float before[4] = {};
        for (int row = 0; row < clip.rows; ++row) {
            Four& at = clip.data[size_t(row) * Fours() + four];
            float time = clip.rate > 0 ? float(row) / clip.rate : 0, value[4];
            if (of.position) {
                of.position->Sample(time, value);
                for (int c = 0; c < 3; ++c) at.position[c][k] = value[c];
            }
            if (of.scale) {
                of.scale->Sample(time, value);
                for (int c = 0; c < 3; ++c) at.scale[c][k] = value[c];
            }
            if (!of.rotation) continue;
            of.rotation->Sample(time, value);
            // On the side of the one before, so that nothing has to be checked when the clip plays.
            float dot = value[0] * before[0] + value[1] * before[1] + value[2] * before[2] + value[3] * before[3];
            for (int c = 0; c < 4; ++c) at.rotation[c][k] = before[c] = dot < 0 ? -value[c] : value[c];
        }
    }
    // Calm clips keep every second row.
    float worst = 1;
    // Compares each odd row with the middle of its neighbours, which is what playing would show if
    // that row were gone. Only turns are compared. The absolute value is taken because q and -q
    // are the same turn.
    for (int row = 1; row + 1 < clip.rows; row += 2)
        for (size_t four = 0; four < Fours(); ++four) {
            const Four &a = clip.Row(row - 1)[four], &b = clip.Row(row + 1)[four];
            f4 middle[4];
            for (int c = 0; c < 4; ++c) middle[c] = a.rotation[c] + b.rotation[c];
            NormalizeTurn(middle);
            f4 dot = Dot(middle, clip.Row(row)[four].rotation);
            for (int k = 0; k < 4; ++k) worst = std::min(worst, std::abs(dot[k]));
        }
    // The arc cosine of 0.99999 is about 0.26 degrees, so the turns may differ by about 0.51.
    constexpr float halfDegree = 0.99999f;  // cosine of half the angle
    if (worst < halfDegree) return;
    // Rows move forward within the same array; the source is always behind the target, so nothing
    // is overwritten before it is read.
    for (int row = 1; row * 2 < clip.rows; ++row)
        std::copy_n(clip.Row(row * 2), Fours(), &clip.data[size_t(row) * Fours()]);
    // 61 rows become 31, and the rate 60 becomes 30. As the number of steps is even, the last row
    // is kept and still lies at the clip's end.
    clip.rows = (clip.rows + 1) / 2;
    clip.rate /= 2;
    clip.data.resize(size_t(clip.rows) * Fours());
    clip.data.shrink_to_fit();
}
}  // namespace engine
