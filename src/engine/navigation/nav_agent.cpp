#include "engine/navigation/nav_agent.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <span>

#include "engine/navigation/detail/inner.h"
#include "engine/physics/physics.h"
#include "engine/scene/scene_object.h"
#include "engine/script/describe.h"

namespace engine {

constexpr int longestPath = 512;                        // polygons; the rest of a longer one is looked for on the way
constexpr int nodesAFrame = 6000;                       // of path searches, some 2 ms
constexpr float crowdedAfter = 0.5f, givesUpAfter = 3;  // seconds without coming nearer
constexpr float sight = 4;                              // metres, of others
constexpr double nextStrip = 1e5;
static float Level(vec3 v) {
    return std::sqrt(v.x * v.x + v.z * v.z);
}
/// How long a straight piece of a path is. Its ends may lie above or below the ground, which is no steeper than 60 degrees.
static float Walked(vec3 way) {
    return std::min(glm::length(way), 2 * Level(way));
}

// --- coming and going -----------------------------------------------------------------------------------------------

void Navigation::Inner::Add(NavMeshAgent& agent) {
    if (mesh) Changed();
    agent.place_ = int(walkers.size());
    walkers.push_back(std::make_unique<NavWalker>());
    NavWalker& walker = *walkers.back();
    walker.agent = &agent;
    walker.place = &agent.GetTransform();
    walker.corridor.init(longestPath);
    Bind(walker, agent.GetTransform().Position());
}
void Navigation::Inner::Remove(NavMeshAgent& agent) {
    size_t place = size_t(agent.place_);
    Forget(*walkers[place]);
    agent.onMesh_ = false;
    agent.velocity_ = vec3(0);
    walkers[place] = std::move(walkers.back());
    walkers.pop_back();
    if (place < walkers.size()) walkers[place]->agent->place_ = int(place);
    agent.place_ = -1;
}

/// Where the object stands, the mesh is never far: its edge keeps away from walls by the radius it was baked with.
void Navigation::Inner::Bind(NavWalker& walker, vec3 at) {
    Forget(walker);
    vec3 nearest;
    dtPolyRef ref = Find(at, {1, 1.5f, 1}, nearest);
    walker.bound = walker.agent->onMesh_ = ref != 0;
    walker.position = ref ? nearest : at;
    walker.aside = vec3(at.x - walker.position.x, 0, at.z - walker.position.z);
    walker.written = walker.agent->next_ = at;
    walker.wished = walker.agent->velocity_ = vec3(0);
    walker.corridor.reset(ref, &walker.position.x);
}
void Navigation::Inner::Forget(NavWalker& walker) {
    NavMeshAgent& agent = *walker.agent;
    agent.hasPath_ = agent.pending_ = walker.waits = false;
    agent.pathState_ = NavPathState::Invalid;
    walker.cornerCount = 0;
    walker.straight = false;
    if (!asking_.empty() && searching_ && asking_.front() == &agent) searching_ = false;
    std::erase_if(asking_, [&](auto& other) { return other == &agent; });
}

// --- paths ----------------------------------------------------------------------------------------------------------

bool Navigation::Inner::Ask(NavWalker& walker, vec3 goal) {
    dtPolyRef ref;
    vec3 nearest;
    NavMeshAgent& agent = *walker.agent;
    if (!walker.bound || !Nearest(goal, 3e38f, ref, nearest)) return false;
    agent.destination_ = nearest;
    walker.nearest = 3e38f, walker.stuckFor = 0;
    if (searching_ && asking_.front() == &agent) searching_ = false;  // begins anew, with the new goal
    if (!std::exchange(walker.waits, true)) asking_.push_back(&agent);
    agent.pending_ = true;
    return true;
}

void Navigation::Inner::SearchPaths() {
    path_.resize(longestPath);
    while (searchLeft_ > 0 && !asking_.empty()) {
        NavMeshAgent* agent = asking_.front().Get();
        if (!agent || agent->place_ < 0) {
            asking_.pop_front();
            searching_ = false;
            continue;
        }
        NavWalker& walker = Of(*agent);
        if (!searching_) {
            vec3 goal = agent->destination_;
            dtPolyRef to = Find(goal, vec3(0.5f), searchGoal_);
            if (!to) Nearest(goal, 3e38f, to, searchGoal_);
            dtPolyRef from = walker.corridor.getFirstPoly();
            searching_ = true;
            if (!to ||
                dtStatusFailed(search.initSlicedFindPath(from, to, &walker.position.x, &searchGoal_.x, &filter))) {
                Forget(walker);  // takes it out of the queue
                continue;
            }
        }
        int done = 0, count = 0;
        dtStatus status = search.updateSlicedFindPath(searchLeft_, &done);
        searchLeft_ -= std::max(done, 20);
        if (dtStatusInProgress(status)) return;
        status = search.finalizeSlicedFindPath(path_.data(), &count, longestPath);
        vec3 goal = searchGoal_;
        bool partial = dtStatusDetail(status, DT_PARTIAL_RESULT) || dtStatusDetail(status, DT_BUFFER_TOO_SMALL);
        asking_.pop_front();
        searching_ = walker.waits = agent->pending_ = false;
        if (dtStatusFailed(status) || count == 0)
            Forget(walker);
        else
            TakePath(walker, goal, path_.data(), count, partial);
    }
}

void Navigation::Inner::TakePath(NavWalker& walker, vec3 goal, const dtPolyRef* path, int count, bool partial) {
    // It may have walked on while the search went on over several frames.
    if (path[0] != walker.corridor.getFirstPoly()) {
        const dtPolyRef* from = std::find(path, path + count, walker.corridor.getFirstPoly());
        if (from == path + count) return void(Ask(walker, goal));
        count -= int(from - path), path = from;
    }
    if (partial) query.closestPointOnPoly(path[count - 1], &goal.x, &goal.x, nullptr);
    walker.corridor.setCorridor(&goal.x, path, count);
    walker.straight = false;
    walker.agent->hasPath_ = true;
    walker.agent->left_ = -1;
    walker.agent->pathState_ = partial ? NavPathState::Partial : NavPathState::Complete;
}

// --- the frame ------------------------------------------------------------------------------------------------------

/// The mesh is off by up to 0.4 m on hills: feet stand on the colliders.
float Navigation::Inner::GroundHeight(vec3 at) {
    RaycastHit hit;
    // Begins inside the agent's own shape, which a ray then doesn't see.
    return physics_->Raycast(at + vec3(0, 0.9f, 0), {0, -1, 0}, 2.2f, hit, settings.layers) ? hit.point.y : at.y;
}

/// The velocity that it wants, along its path.
void Navigation::Inner::Steer(NavWalker& walker, float seconds) {
    NavMeshAgent& agent = *walker.agent;
    walker.wished = walker.free = walker.pushed = vec3(0);
    if (!agent.hasPath_) return void(walker.cornerCount = 0);
    constexpr float near = 0.2f;  // there the next corner comes into sight
    if (!walker.straight || Level(walker.corners[0] - walker.position) < near) {
        auto look = [&] {
            unsigned char flags[3];
            dtPolyRef polygons[3];
            walker.cornerCount =
                int8_t(walker.corridor.findCorners(&walker.corners[0].x, flags, polygons, 3, &query, &filter));
            walker.seesEnd = walker.cornerCount && flags[walker.cornerCount - 1] & DT_STRAIGHTPATH_END;
        };
        look();
        // Who walks on the line between two polygons may stray into the wrong one: from there the way leads back.
        if (walker.cornerCount && glm::dot(walker.corners[0] - walker.position, agent.velocity_) < 0 &&
            walker.corridor.optimizePathTopology(&query, &filter))
            look();
    }
    int count = walker.cornerCount;
    bool sees = walker.seesEnd;
    walker.straight = count > 0;
    if (!count) return;
    float left = 0;
    vec3 before = walker.position;
    for (int i = 0; i < count; ++i) left += Level(walker.corners[i] - std::exchange(before, walker.corners[i]));
    if (agent.isStopped || (sees && left < 1e-3f)) return;
    // It slows down so that it stands at the end, at any frame rate.
    float speed = std::max(0.0f, agent.speed);
    if (sees) speed = std::min(speed, std::sqrt(2 * std::max(agent.acceleration, 0.1f) * left) + 0.05f);
    vec3 way = walker.corners[0] - walker.position;
    way.y = 0;
    walker.wished = Normalized(way) * speed;
    walker.free = walker.evades ? walker.round : walker.wished;

    // Who can't come nearer since others stand there is as near as it gets.
    if (!sees) return;
    if (left < walker.nearest - 0.05f) walker.nearest = left, walker.stuckFor = 0;
    walker.stuckFor += seconds;
}

void Navigation::Inner::LineUp() {
    reach_ = 0;
    for (const Standing& it : standing_) reach_ = std::max(reach_, it.radius * 2);
    const float strip = std::max(sight, reach_);  // so wide that nobody looks or reaches past the next one
    const size_t all = standing_.size();
    std::erase_if(row_, [&](const Place& it) { return it.walker >= all; });
    while (row_.size() < all) row_.push_back({0, 0, uint32_t(row_.size())});
    for (Place& it : row_) {
        vec3 at = standing_[it.walker].at;
        it.x = at.x;
        it.along = double(int64_t(double(at.x / strip) + 1e6)) * nextStrip + double(at.z);
    }
    size_t steps = 0;
    for (size_t i = 1; i < all; ++i) {
        Place moved = row_[i];
        size_t k = i;
        for (; k > 0 && row_[k - 1].along > moved.along; --k, ++steps) row_[k] = row_[k - 1];
        row_[k] = moved;
        if (steps > all * 8) return void(std::ranges::sort(row_, {}, &Place::along));
    }
}
/// Those from one place of the row to another. Asked in the order of the row, it goes on from where it was last time.
template <class F>
void Navigation::Inner::Between(double from, double to, size_t& place, F&& visit) {
    while (place < row_.size() && row_[place].along < from) ++place;
    for (size_t i = place; i < row_.size() && row_[i].along <= to; ++i) visit(row_[i]);
}

/// Changes the velocity that it wants where others are in the way. Each walker looks round seven times a second, some
/// of them in each frame; meanwhile it keeps to what it has decided.
void Navigation::Inner::Avoid(float seconds) {
    constexpr float soon = 1.5f, pause = 0.15f;  // seconds
    const size_t all = walkers.size(), first = looksNext_ < all ? looksNext_ : 0;
    looking_ += std::min(seconds / pause, 1.0f) * float(all);
    const size_t looking = std::min(size_t(looking_), all);
    looking_ -= float(looking);
    looksNext_ = all ? (first + looking) % all : 0;
    size_t strips[3] = {};
    for (size_t i = 0; i < looking; ++i) {
        const Place& place = row_[(first + i) % all];
        if (first + i == all) std::ranges::fill(strips, 0);
        const Standing& here = standing_[place.walker];
        struct Near {
            float distance;
            const Standing* who;
        } near[6];
        int count = 0;
        double middle;
        auto look = [&](const Place& other) {
            float x = other.x - place.x, z = float(other.along - middle), distance = x * x + z * z;
            if (distance > sight * sight || &other == &place) return;
            if (count == 6 && near[5].distance <= distance) return;
            int rank = count < 6 ? count++ : 5;
            for (; rank > 0 && near[rank - 1].distance > distance; --rank) near[rank] = near[rank - 1];
            near[rank] = {distance, &standing_[other.walker]};
        };
        for (int k = 0; k < 3; ++k) {
            middle = place.along + (k - 1) * nextStrip;
            Between(middle - sight, middle + sight, strips[k], look);
        }
        if (count == 0 && holes_.empty() && !here.minds) continue;

        // Most have nobody in their way, and aren't touched.
        const bool walks = here.wished != vec3(0);
        bool touchesIdle = false, crossing = false;
        avoidance_.reset();
        for (const auto& [squared, who] : std::span(near, size_t(walks ? count : 0))) {
            vec3 apart = who->at - here.at;
            if (std::abs(apart.y) > here.height) continue;
            float both = here.radius + who->radius;
            touchesIdle |= std::sqrt(squared) < both * 1.15f && Level(who->velocity) < 0.1f;
            if (!here.avoids || who->priority > here.priority) continue;
            vec3 closing = here.wished - who->velocity;
            float speed = closing.x * closing.x + closing.z * closing.z;
            float when = speed > 1e-4f ? (apart.x * closing.x + apart.z * closing.z) / speed : 0;
            float between = Level(apart - closing * std::clamp(when, 0.0f, soon)) - both;
            if (between > 1) continue;
            crossing |= between < 0.1f;
            avoidance_.addCircle(&who->at.x, who->radius, &who->velocity.x, &who->wished.x);
        }
        for (size_t k = 0; walks && here.avoids && k < holes_.size(); ++k) {
            const NavMeshObstacle& it = *holes_[k]->obstacle;
            if (holes_[k]->cuts) continue;
            vec3 at = it.GetTransform().PointToWorld(it.Center());
            float wide = std::max(it.Size().x, it.Size().z) * 0.5f;
            if (Level(at - here.at) > 3 + wide || std::abs(at.y - here.at.y) > 3) continue;
            const vec3 still{0};
            avoidance_.addCircle(&at.x, wide, &still.x, &still.x);
            crossing = true;
        }
        if (!crossing && !touchesIdle && !here.minds) continue;
        NavWalker& walker = *walkers[place.walker];
        NavMeshAgent& agent = *walker.agent;
        walker.free = walker.wished;
        walker.evades = crossing;
        walker.touchesIdle = touchesIdle;
        if (!crossing) continue;
        avoidance_.sampleVelocityAdaptive(&walker.position.x, agent.radius, std::max(agent.speed, 0.01f),
                                          &agent.velocity_.x, &walker.wished.x, &walker.round.x, &avoidanceParams_);
        walker.free = walker.round;
        walker.straight = false;
    }
}

/// It turns as it likes, and gets faster as it can.
void Navigation::Inner::Accelerate(NavWalker& walker, float seconds) {
    NavMeshAgent& agent = *walker.agent;
    if (walker.wished != vec3(0) && walker.stuckFor > (walker.touchesIdle ? crowdedAfter : givesUpAfter)) {
        Forget(walker);
        agent.velocity_ = vec3(0);
        return;
    }
    float speed = Level(walker.free), most = Level(agent.velocity_) + agent.acceleration * seconds;
    agent.velocity_ = speed > most ? walker.free * (most / speed) : walker.free;
}

/// One round; what is left of an overlap goes in the next frames.
void Navigation::Inner::PushApart() {
    size_t nextOnes = 0;
    for (size_t i = 0; i < row_.size(); ++i) {
        const Place& place = row_[i];
        auto push = [&](const Place& other) {
            if (std::abs(other.x - place.x) > reach_) return;
            const Standing &here = standing_[place.walker], &there = standing_[other.walker];
            vec3 apart = there.at - here.at;
            float both = here.radius + there.radius, squared = apart.x * apart.x + apart.z * apart.z;
            if (squared >= both * both) return;
            if (std::abs(apart.y) > here.height || !here.avoids || !there.avoids) return;
            NavWalker &a = *walkers[place.walker], &b = *walkers[other.walker];
            float distance = std::sqrt(squared);
            vec3 way = distance > 1e-3f ? vec3(apart.x, 0, apart.z) / distance : vec3(i % 2 ? 1 : -1, 0, 0);
            way *= (both - distance) * 0.35f;
            if (here.priority >= there.priority) a.pushed -= way, a.straight = false;
            if (here.priority <= there.priority) b.pushed += way, b.straight = false;
        };
        // Each pair once: those further on in its strip, and those of the next one.
        for (size_t k = i + 1; k < row_.size() && row_[k].along <= place.along + reach_; ++k) push(row_[k]);
        Between(place.along + nextStrip - reach_, place.along + nextStrip + reach_, nextOnes, push);
    }
}

/// Where another component or a script moved its object, it goes on from there.
void Navigation::Inner::Look(NavWalker& walker) {
    NavMeshAgent& agent = *walker.agent;
    if (!agent.updatePosition) return;
    vec3 place = walker.place->Position();
    if (glm::distance(place, walker.written) <= 0.01f) return;
    bool walks = agent.hasPath_ || walker.waits;
    vec3 goal = agent.destination_;
    Bind(walker, place);
    if (walks && Ask(walker, goal)) SearchPaths();
}

void Navigation::Inner::Move(NavWalker& walker, float seconds) {
    NavMeshAgent& agent = *walker.agent;
    vec3 way = agent.velocity_ * seconds;
    if (!walker.bound || (way == vec3(0) && walker.pushed == vec3(0) && walker.aside == vec3(0))) return;
    auto go = [&](vec3 to) {
        const float before = walker.corridor.getPos()[1];
        walker.corridor.movePosition(&to.x, &query, &filter);
        const float* at = walker.corridor.getPos();
        walker.position = {at[0], at[1], at[2]};
        // Who goes along the line between two polygons is in neither, and would stay as high as before.
        vec3 beside;
        if (at[1] == before &&
            dtStatusSucceed(query.closestPointOnPoly(walker.corridor.getFirstPoly(), at, &beside.x, nullptr)))
            walker.position.y = beside.y;
    };
    for (int i = 0; i < walker.cornerCount; ++i) {
        float left = Level(walker.corners[i] - walker.position), step = Level(way);
        if (step <= left) break;
        if (i + 1 == walker.cornerCount) {  // not past the goal
            way *= left / step;
        } else if (walker.straight || i > 0) {  // a long step goes round the corner, not past it into a wall
            go(walker.corners[i]);
            vec3 ahead = walker.corners[i + 1] - walker.position;
            way = Normalized({ahead.x, 0, ahead.z}) * (step - left);
            walker.straight = false;
        } else {
            break;
        }
    }
    go(walker.position + way + walker.pushed);
    walker.aside = MoveTowards(walker.aside, vec3(0), seconds * std::max(1.0f, Level(agent.velocity_) * 0.5f));
    vec3 next = walker.position + walker.aside;
    next.y = GroundHeight(next);
    agent.next_ = next;
    agent.left_ = -1;
    if (walker.seesEnd && walker.cornerCount) {
        agent.left_ = 0;
        vec3 before = walker.position;
        for (int i = 0; i < walker.cornerCount; ++i)
            agent.left_ += Walked(walker.corners[i] - std::exchange(before, walker.corners[i]));
    }
    // The rest of a path that was too long for one search.
    if (agent.pathState_ == NavPathState::Partial && agent.hasPath_ && !walker.waits &&
        walker.corridor.getPathCount() == 1 && Level(agent.destination_ - walker.position) > longestPath)
        Ask(walker, agent.destination_);
}

void Navigation::Inner::Propose() {
    if (walkers.empty() && holes_.empty()) return;
    CutHoles();
    if (mesh) Changed();
    float seconds = world.clock.delta;
    bool steps = mesh && seconds > 0;
    searchLeft_ = steps ? nodesAFrame : 0;
    SearchPaths();
    standing_.clear();
    for (const auto& each : walkers) {
        NavWalker& walker = *each;
        Look(walker);
        if (steps) Steer(walker, seconds);
        const NavMeshAgent& agent = *walker.agent;
        standing_.push_back({walker.position, agent.velocity_, walker.wished, agent.radius, agent.height,
                             agent.avoidancePriority, agent.avoidance, walker.evades || walker.touchesIdle});
    }
    if (!steps) return;
    physics_ = &world.Get<Physics>();
    LineUp();
    Avoid(seconds);
    PushApart();
    for (const auto& each : walkers) {
        NavWalker& walker = *each;
        Accelerate(walker, seconds);
        Move(walker, seconds);
    }
}

void Navigation::Inner::Write() {
    for (const auto& each : walkers) {
        NavWalker& walker = *each;
        NavMeshAgent& agent = *walker.agent;
        Transform& place = *walker.place;
        if (agent.updatePosition && walker.bound) {
            // A component that moved it in this frame has the last word.
            if (glm::distance(place.Position(), walker.written) < 1e-4f) place.SetPosition(agent.next_);
            if (glm::distance(place.Position(), agent.next_) < 1e-3f) walker.written = place.Position();
        }
        vec3 velocity = agent.velocity_;
        if (agent.updateRotation && Level(velocity) > 0.1f)
            place.SetRotation(RotateTowards(place.Rotation(), LookRotation({velocity.x, 0, velocity.z}),
                                            agent.angularSpeed * world.clock.delta));
    }
}

// --- obstacles ------------------------------------------------------------------------------------------------------

void Navigation::Inner::Add(NavMeshObstacle& obstacle) {
    obstacle.place_ = int(holes_.size());
    holes_.push_back(std::make_unique<Hole>(Hole{&obstacle}));
}
void Navigation::Inner::Remove(NavMeshObstacle& obstacle) {
    size_t place = size_t(obstacle.place_);
    MarkTiles(holes_[place]->cut);
    holes_[place] = std::move(holes_.back());
    holes_.pop_back();
    if (place < holes_.size()) holes_[place]->obstacle->place_ = int(place);
    obstacle.place_ = -1;
}
void Navigation::Inner::MarkTiles(const Bounds& box) {
    if (box.IsEmpty() || !mesh) return;
    float width = TileWidth(), reach = settings.radius + settings.cell * 4;  // whose border it touches
    auto square = [&](float at) { return int(std::clamp(std::floor(at / width), -1e9f, 1e9f)); };
    const int left = square(box.min.x - reach), right = square(box.max.x + reach);
    const int near = square(box.min.z - reach), far = square(box.max.z + reach);
    for (const Source& source : sources)
        for (auto tile = source.at.lower_bound({left, near}); tile != source.at.end() && tile->first.first <= right;
             ++tile)
            if (tile->first.second >= near && tile->first.second <= far) cutTiles_[tile->first] = true;
}
NavHole Navigation::Inner::HoleOf(const NavMeshObstacle& obstacle) const {
    const Transform& place = obstacle.GetTransform();
    vec3 scale = Abs(place.WorldScale()), half = glm::min(Abs(obstacle.Size() * scale) * 0.5f, vec3(1e5f));
    vec3 middle = place.PointToWorld(obstacle.Center());
    NavHole hole;
    hole.foot = middle - vec3(0, half.y + 1, 0);  // from a metre below the ground on
    hole.height = half.y * 2 + 1;
    if (obstacle.shape == NavObstacleShape::Capsule) {
        hole.radius = std::max(half.x, half.z);
        return hole;
    }
    hole.radius = std::sqrt(half.x * half.x + half.z * half.z);
    quat turn = FromEuler({0, place.Euler().y, 0});
    for (vec3 corner : {vec3(-1, 0, -1), vec3(-1, 0, 1), vec3(1, 0, 1), vec3(1, 0, -1)})
        hole.corners.push_back(middle + turn * (corner * half));
    return hole;
}

void Navigation::Inner::CutHoles() {
    for (auto& hole : holes_) {
        NavMeshObstacle& it = *hole->obstacle;
        uint32_t moves = it.GetTransform().MoveCount();
        if (!hole->stale && !it.changed_ && (!hole->cuts || moves == hole->moves)) continue;
        MarkTiles(hole->cut);
        hole->stale = it.changed_ = false, hole->moves = moves;
        hole->cuts = it.carving_;
        hole->cut = Bounds::Empty();
        if (!hole->cuts) continue;
        NavHole cut = HoleOf(it);
        if (!std::isfinite(cut.foot.x + cut.foot.y + cut.foot.z + cut.radius + cut.height)) continue;
        vec3 wide(cut.radius, 0, cut.radius);
        hole->cut = {cut.foot - wide, cut.foot + wide + vec3(0, cut.height, 0)};
        MarkTiles(hole->cut);
    }
    if (!mesh) return cutTiles_.clear();
    // Half a millisecond each: the nearest frames share many.
    for (int left = 12; left > 0 && !cutTiles_.empty(); --left) {
        auto [x, z] = cutTiles_.begin()->first;
        cutTiles_.erase(cutTiles_.begin());
        float width = TileWidth(), reach = settings.radius + settings.cell * 4;
        Bounds square{{float(x) * width - reach, -1e6f, float(z) * width - reach},
                      {float(x + 1) * width + reach, 1e6f, float(z + 1) * width + reach}};
        std::vector<NavHole> cuts;
        for (auto& hole : holes_)
            if (hole->cuts && hole->cut.Intersects(square)) cuts.push_back(HoleOf(*hole->obstacle));
        for (const Source& source : sources) {
            auto tile = source.at.find({x, z});
            if (tile == source.at.end()) continue;
            const NavTile& whole = (*source.tiles)[size_t(tile->second)];
            Put(source, tile->second, cuts.empty() ? whole.mesh : FinishTile(whole, source.settings, cuts));
        }
    }
}

// --- the components -------------------------------------------------------------------------------------------------

static Navigation::Inner& InnerOf(const Component& component) {
    return component.GetWorld().Get<Navigation>().inner();
}
void NavMeshAgent::WhenEnabled() {
    InnerOf(*this).Add(*this);
}
void NavMeshAgent::WhenDisabled() {
    InnerOf(*this).Remove(*this);
}
bool NavMeshAgent::SetDestination(vec3 destination) {
    return place_ >= 0 && InnerOf(*this).Ask(InnerOf(*this).Of(*this), destination);
}
void NavMeshAgent::ResetPath() {
    if (place_ < 0) return;
    InnerOf(*this).Forget(InnerOf(*this).Of(*this));
}
std::vector<vec3> NavMeshAgent::Corners() const {
    if (!hasPath_ || place_ < 0) return {};
    auto& inner = InnerOf(*this);
    std::vector<vec3> corners(64);
    std::vector<unsigned char> flags(64);
    std::vector<dtPolyRef> polygons(64);
    int count = inner.Of(*this).corridor.findCorners(&corners[0].x, flags.data(), polygons.data(), 64, &inner.query,
                                                     &inner.filter);
    corners.resize(size_t(count));
    return corners;
}
float NavMeshAgent::RemainingDistance() const {
    if (!hasPath_ || place_ < 0) return 0;
    if (left_ >= 0) return left_;
    auto& inner = InnerOf(*this);
    NavWalker& walker = inner.Of(*this);
    vec3 corners[64], before = walker.position;
    float left = 0;
    unsigned char flags[64];
    dtPolyRef polygons[64];
    int count = walker.corridor.findCorners(&corners[0].x, flags, polygons, 64, &inner.query, &inner.filter);
    for (int i = 0; i < count; ++i) left += Walked(corners[i] - std::exchange(before, corners[i]));
    return left;
}
vec3 NavMeshAgent::NextPosition() const {
    return place_ >= 0 ? next_ : GetTransform().Position();
}
bool NavMeshAgent::Warp(vec3 position) {
    GetTransform().SetPosition(position);
    if (place_ < 0) return false;
    InnerOf(*this).Bind(InnerOf(*this).Of(*this), position);
    return onMesh_;
}
bool NavMeshAgent::CalculatePath(vec3 to, NavPath& path) {
    return GetWorld().Get<Navigation>().FindPath(GetTransform().Position(), to, path, areaMask);
}

void NavMeshObstacle::WhenEnabled() {
    InnerOf(*this).Add(*this);
}
void NavMeshObstacle::WhenDisabled() {
    InnerOf(*this).Remove(*this);
}
void NavMeshObstacle::SetCenter(vec3 center) {
    center_ = center, changed_ = true;
}
void NavMeshObstacle::SetSize(vec3 size) {
    size_ = size, changed_ = true;
}
void NavMeshObstacle::SetCarving(bool carving) {
    carving_ = carving, changed_ = true;
}

static NavPath ScriptCalculatePath(NavMeshAgent& agent, vec3 to) {
    NavPath path;
    agent.CalculatePath(to, path);
    return path;
}

DESCRIBE(NavMeshAgent) {
    type.Base<Component>();
    type.Summary("Walks its object over the navigation mesh to a destination.");
    type.Fields<&NavMeshAgent::radius, &NavMeshAgent::height, &NavMeshAgent::speed, &NavMeshAgent::acceleration,
                &NavMeshAgent::angularSpeed, &NavMeshAgent::stoppingDistance, &NavMeshAgent::updatePosition,
                &NavMeshAgent::updateRotation, &NavMeshAgent::avoidancePriority, &NavMeshAgent::avoidance,
                &NavMeshAgent::areaMask, &NavMeshAgent::autoTraverseOffMeshLink>();
    type.States<&NavMeshAgent::isStopped>();
    type.Property<&NavMeshAgent::Destination>("destination");
    type.Property<&NavMeshAgent::HasPath>("hasPath");
    type.Property<&NavMeshAgent::PathPending>("pathPending");
    type.Property<&NavMeshAgent::RemainingDistance>("remainingDistance");
    type.Property<&NavMeshAgent::Velocity>("velocity");
    type.Property<&NavMeshAgent::IsOnNavMesh>("isOnNavMesh");
    type.Methods<&NavMeshAgent::SetDestination, &NavMeshAgent::ResetPath, &NavMeshAgent::Warp,
                 &NavMeshAgent::Corners>();
    type.Method<&ScriptCalculatePath>("CalculatePath");
}
DESCRIBE(NavObstacleShape) {
    type.Value("Capsule", NavObstacleShape::Capsule);
    type.Value("Box", NavObstacleShape::Box);
}
DESCRIBE(NavMeshObstacle) {
    type.Base<Component>();
    type.Summary("What agents walk round; carving, it also cuts the mesh, so that paths lead round it.");
    type.Fields<&NavMeshObstacle::shape>();
    type.SavedProperty<&NavMeshObstacle::Center, &NavMeshObstacle::SetCenter>("center");
    type.SavedProperty<&NavMeshObstacle::Size, &NavMeshObstacle::SetSize>("size");
    type.SavedProperty<&NavMeshObstacle::Carving, &NavMeshObstacle::SetCarving>("carving");
}
}  // namespace engine
