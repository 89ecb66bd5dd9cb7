#include "engine/navigation/nav_agent.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/navigation/detail/inner.h"
#include "engine/physics/physics.h"
#include "engine/scene/scene_object.h"
#include "engine/script/describe.h"

namespace engine {

constexpr int longestPath = 512;                        // polygons; the rest of a longer one is looked for on the way
constexpr int nodesAFrame = 6000;                       // of path searches, some 2 ms
constexpr float crowdedAfter = 0.5f, givesUpAfter = 3;  // seconds without coming nearer
constexpr uint64_t nextColumn = uint64_t(1) << 32;
static float Level(vec3 v) {
    return std::sqrt(v.x * v.x + v.z * v.z);
}

// --- coming and going -----------------------------------------------------------------------------------------------

void Navigation::Inner::Add(NavMeshAgent& agent) {
    if (mesh) Changed();
    agent.place_ = int(walkers.size());
    walkers.push_back(std::make_unique<NavWalker>());
    NavWalker& walker = *walkers.back();
    walker.agent = &agent;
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
    for (int left = nodesAFrame; left > 0 && !asking_.empty();) {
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
        dtStatus status = search.updateSlicedFindPath(left, &done);
        left -= std::max(done, 20);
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
    walker.agent->hasPath_ = true;
    walker.agent->pathState_ = partial ? NavPathState::Partial : NavPathState::Complete;
}

// --- the frame ------------------------------------------------------------------------------------------------------

/// The mesh is off by up to 0.4 m on hills: feet stand on the colliders.
float Navigation::Inner::GroundHeight(vec3 at) {
    RaycastHit hit;
    Physics& physics = world.Get<Physics>();
    // Begins inside the agent's own shape, which a ray then doesn't see.
    return physics.Raycast(at + vec3(0, 0.9f, 0), {0, -1, 0}, 2.2f, hit, settings.layers) ? hit.point.y : at.y;
}

/// The velocity that it wants, along its path.
void Navigation::Inner::Steer(NavWalker& walker, float seconds) {
    NavMeshAgent& agent = *walker.agent;
    walker.wished = vec3(0);
    walker.cornerCount = 0;
    if (!agent.hasPath_) return;
    unsigned char flags[3];
    dtPolyRef polygons[3];
    int count = walker.corridor.findCorners(&walker.corners[0].x, flags, polygons, 3, &query, &filter);
    walker.cornerCount = count;
    if (!count) return;
    bool sees = flags[count - 1] & DT_STRAIGHTPATH_END;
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

    // Who can't come nearer since others stand there is as near as it gets.
    if (!sees) return;
    if (left < walker.nearest - 0.05f) walker.nearest = left, walker.stuckFor = 0;
    walker.stuckFor += seconds;
}

void Navigation::Inner::Avoid(float seconds) {
    constexpr float square = 4;
    // Neighbours' keys are a row or a column apart.
    auto key = [](int x, int z) { return uint64_t(x + (1 << 24)) * nextColumn + uint64_t(z + (1 << 24)); };
    auto cell = [](float v) { return int(std::floor(v / square)); };
    grid_.clear();
    for (size_t i = 0; i < walkers.size(); ++i)
        grid_.emplace_back(key(cell(walkers[i]->position.x), cell(walkers[i]->position.z)), int(i));
    std::sort(grid_.begin(), grid_.end());

    for (auto& each : walkers) {
        NavWalker& walker = *each;
        NavMeshAgent& agent = *walker.agent;
        vec3 velocity = walker.wished;
        struct Near {
            float distance;
            NavWalker* walker;
        } near[6];
        int count = 0;
        bool crossing = false, touchesIdle = false;
        int x = cell(walker.position.x), z = cell(walker.position.z);
        bool moving = velocity != vec3(0);
        for (int square_ = 0; moving && square_ < 9; ++square_) {
            uint64_t here = key(x + square_ % 3 - 1, z + square_ / 3 - 1);
            auto it = std::lower_bound(grid_.begin(), grid_.end(), std::pair(here, -1));
            for (; it != grid_.end() && it->first == here; ++it) {
                NavWalker& other = *walkers[size_t(it->second)];
                vec3 apart = other.position - walker.position;
                float distance = Level(apart), both = agent.radius + other.agent->radius;
                if (&other == &walker || distance > 4 || std::abs(apart.y) > agent.height) continue;
                touchesIdle |= distance < both * 1.15f && Level(other.agent->velocity_) < 0.1f;
                if (!agent.avoidance || other.agent->avoidancePriority > agent.avoidancePriority) continue;
                // Do they meet within two seconds?
                vec3 closing = velocity - other.agent->velocity_;
                float speed = closing.x * closing.x + closing.z * closing.z;
                float when = speed > 1e-4f ? (apart.x * closing.x + apart.z * closing.z) / speed : 0;
                vec3 then = apart - closing * std::clamp(when, 0.0f, 2.0f);
                crossing |= Level(then) < both + 0.1f;
                if (count == 6 && near[5].distance <= distance) continue;
                int place = count < 6 ? count++ : 5;
                for (; place > 0 && near[place - 1].distance > distance; --place) near[place] = near[place - 1];
                near[place] = {distance, &other};
            }
        }
        if (moving && walker.stuckFor > (touchesIdle ? crowdedAfter : givesUpAfter)) {
            Forget(walker);
            agent.velocity_ = vec3(0);
            continue;
        }
        avoidance_.reset();
        if (crossing)
            for (int i = 0; i < count; ++i) {
                NavWalker& other = *near[i].walker;
                avoidance_.addCircle(&other.position.x, other.agent->radius, &other.agent->velocity_.x,
                                     &other.wished.x);
            }
        if (moving && agent.avoidance) {
            for (auto& hole : holes_) {
                const NavMeshObstacle& it = *hole->obstacle;
                if (hole->cuts) continue;
                vec3 at = it.GetTransform().PointToWorld(it.Center());
                float wide = std::max(it.Size().x, it.Size().z) * 0.5f;
                if (Level(at - walker.position) > 3 + wide || std::abs(at.y - walker.position.y) > 3) continue;
                const vec3 still{0};
                avoidance_.addCircle(&at.x, wide, &still.x, &still.x);
                crossing = true;
            }
        }
        if (crossing) {
            vec3 free{0};
            avoidance_.sampleVelocityAdaptive(&walker.position.x, agent.radius, std::max(agent.speed, 0.01f),
                                              &agent.velocity_.x, &walker.wished.x, &free.x, &avoidanceParams_);
            velocity = free;
        }
        // It turns as it likes, and gets faster as it can.
        float speed = Level(velocity), most = Level(agent.velocity_) + agent.acceleration * seconds;
        agent.velocity_ = speed > most ? velocity * (most / speed) : velocity;
    }
}

/// One round; what is left of an overlap goes in the next frames.
void Navigation::Inner::PushApart() {
    for (size_t i = 0; i < grid_.size(); ++i) {
        NavWalker& a = *walkers[size_t(grid_[i].second)];
        auto push = [&](NavWalker& b) {
            vec3 apart = b.position - a.position;
            float both = a.agent->radius + b.agent->radius, distance = Level(apart);
            if (distance >= both || std::abs(apart.y) > a.agent->height) return;
            if (!a.agent->avoidance || !b.agent->avoidance) return;
            vec3 way = distance > 1e-3f ? vec3(apart.x, 0, apart.z) / distance : vec3(i % 2 ? 1 : -1, 0, 0);
            way *= (both - distance) * 0.35f;
            int first = a.agent->avoidancePriority - b.agent->avoidancePriority;
            if (first >= 0) a.wished -= way;  // from here on: how far it is pushed
            if (first <= 0) b.wished += way;
        };
        for (size_t k = i + 1; k < grid_.size() && grid_[k].first == grid_[i].first; ++k)
            push(*walkers[size_t(grid_[k].second)]);
        for (uint64_t to : {uint64_t(1), nextColumn - 1, nextColumn, nextColumn + 1}) {
            uint64_t next = grid_[i].first + to;
            auto it = std::lower_bound(grid_.begin(), grid_.end(), std::pair(next, -1));
            for (; it != grid_.end() && it->first == next; ++it) push(*walkers[size_t(it->second)]);
        }
    }
}

void Navigation::Inner::Propose() {
    if (walkers.empty() && holes_.empty()) return;
    CutHoles();
    if (mesh) Changed();
    float seconds = world.clock.delta;
    for (auto& walker : walkers) {
        // Another component or a script moved the object: it goes on from there.
        NavMeshAgent& agent = *walker->agent;
        vec3 place = agent.GetTransform().Position();
        if (agent.updatePosition && glm::distance(place, walker->written) > 0.01f) {
            bool walks = agent.hasPath_ || walker->waits;
            vec3 goal = agent.destination_;
            Bind(*walker, place);
            if (walks) Ask(*walker, goal);
        }
    }
    if (!mesh || seconds <= 0) return;
    SearchPaths();
    for (auto& walker : walkers) Steer(*walker, seconds);
    Avoid(seconds);
    for (auto& walker : walkers) walker->wished = vec3(0);
    PushApart();
    for (auto& each : walkers) {
        NavWalker& walker = *each;
        NavMeshAgent& agent = *walker.agent;
        vec3 way = agent.velocity_ * seconds;
        if (!walker.bound || (way == vec3(0) && walker.wished == vec3(0) && walker.aside == vec3(0))) continue;
        if (walker.cornerCount == 1) {  // not past the goal, nor round the last corner too late
            float left = Level(walker.corners[0] - walker.position), step = Level(way);
            if (step > left && step > 0) way *= left / step;
        }
        vec3 to = walker.position + way + walker.wished;
        walker.corridor.movePosition(&to.x, &query, &filter);
        const float* at = walker.corridor.getPos();
        walker.position = {at[0], at[1], at[2]};
        walker.aside = MoveTowards(walker.aside, vec3(0), seconds * std::max(1.0f, Level(agent.velocity_) * 0.5f));
        vec3 next = walker.position + walker.aside;
        next.y = GroundHeight(next);
        agent.next_ = next;
        // The rest of a path that was too long for one search.
        if (agent.pathState_ == NavPathState::Partial && agent.hasPath_ && !walker.waits &&
            walker.corridor.getPathCount() == 1 && Level(agent.destination_ - walker.position) > longestPath)
            Ask(walker, agent.destination_);
    }
}

void Navigation::Inner::Write() {
    for (size_t i = 0; i < walkers.size(); ++i) {
        NavWalker& walker = *walkers[i];
        NavMeshAgent& agent = *walker.agent;
        Transform& place = agent.GetTransform();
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
    for (int z = int(std::floor((box.min.z - reach) / width)); z <= int(std::floor((box.max.z + reach) / width)); ++z)
        for (int x = int(std::floor((box.min.x - reach) / width)); x <= int(std::floor((box.max.x + reach) / width));
             ++x)
            cutTiles_[{x, z}] = true;
}
NavHole Navigation::Inner::HoleOf(const NavMeshObstacle& obstacle) const {
    const Transform& place = obstacle.GetTransform();
    vec3 scale = Abs(place.WorldScale()), half = Abs(obstacle.Size() * scale) * 0.5f;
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
    auto& inner = InnerOf(*this);
    NavWalker& walker = inner.Of(*this);
    vec3 corners[64], before = walker.position;
    unsigned char flags[64];
    dtPolyRef polygons[64];
    int count = walker.corridor.findCorners(&corners[0].x, flags, polygons, 64, &inner.query, &inner.filter);
    float left = 0;
    for (int i = 0; i < count; ++i) left += glm::distance(corners[i], std::exchange(before, corners[i]));
    return left;
}
vec3 NavMeshAgent::NextPosition() const {
    return place_ >= 0 ? next_ : GetTransform().Position();
}
void NavMeshAgent::SetNextPosition(vec3 position) {
    Warp(position);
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
