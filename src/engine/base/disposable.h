#pragma once

/// What holds something until it is told to let go: load handles, pools. A second call does nothing.
namespace engine {
class Disposable {
public:
    virtual ~Disposable() = default;
    virtual void Dispose() = 0;
};
}  // namespace engine
