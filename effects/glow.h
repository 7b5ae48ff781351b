#pragma once

#include <atomic>
#include <memory>

// What shines so that there is light around it.
class Glowable {
public:
    // Draws what shines, with the depth test off, onto black. May come several times a frame.
    virtual void RenderGlowSource() = 0;

protected:
    ~Glowable() = default;
};

// Gives bright things a soft halo. All objects of this class share what they draw with; it exists as long as
// one of them lives.
class Glow {
public:
    Glow();
    virtual ~Glow();
    Glow(const Glow&) = delete;
    Glow& operator=(const Glow&) = delete;

    // Adds the halo to what is drawn to now. Leaves the device as it was.
    static void RenderGlowable(Glowable& glowable, float intensity);

private:
    struct Shared;
    static std::unique_ptr<Shared> shared;
    static std::atomic<int> users; // loading threads make them, too
};
