#pragma once

#include "effects/drawing.h"
#include "engine/core/task.h"

#include <limits>

// One thing that an explosion shows. It ages, draws itself in the passes that its mask selects, and goes by
// itself when its time is over.
class ExplosionElement : public N5aTask {
public:
    // In whose passes it draws.
    enum Mask : std::uint32_t {
        LocationMask = 1,
        RoomMask = 2,
        DistortionMask = 4,
        RoomDistortionMask = 8,
        SplitMask = 16, // a location's far and near halves, see near_far_split.h
    };

    // Adds it to the tasks, to be drawn in the room that the player is in, or in the location. There what is
    // near the camera is drawn with the ships near by, so that it stands before them.
    void AddTo(N5aApplication& application, bool inRoom);

    void Update() override;
    void Advance(float time) { age += time; } // seconds

    // Metres, where the scene is drawn that it belongs to.
    virtual N5mVector GetPosition() const;
    // The same, raised where the ground is less than so many metres below: it would cut the picture in two.
    N5mVector GetPositionOverGround(float room) const;

    bool localSpace = false; // it belongs to a room and stands in the room's coordinates

protected:
    ExplosionElement(const char* name, std::uint32_t priority, std::uint32_t mask,
                     const TVector<double>& position, float lifetime);

    bool IsOver() const { return age > lifetime; }
    // False when the half that is being drawn is not the element's.
    bool IsInHalf(const N5mMatrix& view) const;

    TVector<double> position;
    float age = 0;
    float lifetime; // seconds

private:
    float height = std::numeric_limits<float>::infinity(); // above the ground
};
