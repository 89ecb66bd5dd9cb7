#pragma once
#include <glm/vec2.hpp>
#include <vector>

/// Ways over a grid of cells, whose costs, walls and goal the caller knows.
/// Example:
///     struct Town : Framework::AStarMethod { ... };
///     std::vector<glm::ivec2> path;
///     if (!Framework::AStar::Search({0, 0}, path, &town, 10000)) ...   // then `path` leads as near as it could get
namespace Framework {

enum class Direction8 { Up, RightUp, Right, RightDown, Down, LeftDown, Left, LeftUp, Max };

struct Direction8Utility {
    /// To the neighbour there; (0, 0) for `Max`.
    static glm::ivec2 GetDirectionOffset(Direction8 direction);
    static bool IsDiagonal(Direction8 direction);
    static Direction8 GetOppositeDirection(Direction8 direction);
    static Direction8 GetDirectionByOffset(float x, float y);
    /// Degrees, counted from the right against the clock; each direction owns the 45 degrees from its own on.
    static Direction8 GetDirectionByAngle(float angle);
    /// Degrees, counted from up with the clock.
    static float GetAngleByDirection(Direction8 dir);
    /// On the border of a cell from (0, 0) to (1, 1).
    static glm::vec2 GetPointByDirection(Direction8 dir);
};

class AStarMethod {
public:
    virtual ~AStarMethod() = default;
    virtual int GetG(glm::ivec2 point, Direction8 direction) = 0;  // the cost of that step
    virtual int GetH(glm::ivec2 point) = 0;                        // an estimate of the way to the goal
    virtual int GetGOnTurn() = 0;                                  // what a step in another direction costs on top
    virtual bool CanMove(glm::ivec2 point, glm::ivec2 next) = 0;   // to a neighbour
    virtual bool IsArrive(glm::ivec2 point) = 0;
};

class AStar {
public:
    /// True when a goal was reached: the path has both ends, and none when the start is a goal. Else it leads to the
    /// found cell that looked nearest to the goal. A goal counts when it is first seen; a cheaper way to it is not
    /// looked for. `maxStep` bounds the cells that are looked at; 0 is no bound. Searches may run inside one another.
    static bool Search(glm::ivec2 start, std::vector<glm::ivec2>& path, AStarMethod* method, int maxStep = 0);
};
}  // namespace Framework
