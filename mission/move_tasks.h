#pragma once

#include "engine/core/matrix.h"
#include "engine/core/quaternion.h"
#include "engine/core/splines.h"
#include "objects/scenario_tasks.h"

#include <memory>

class dmLocationObject;

// Moves an object of the world without physics, whether it is alive or only a record. Scripts hear
// "ObjectMove" at the end of the way, and of each round.
class MoveTask : public ScenarioTask {
public:
    explicit MoveTask(dmLocationObject& record);

    bool IsOf(const dmLocationObject& record) const { return object == &record; }

protected:
    dmLocationObject* GetRecord() const; // null when it has left the world
    void PostEnd() const;

    static void PutAt(dmLocationObject& record, const TVector<double>& place);
    static N5mQuaternion GetOrientation(const dmLocationObject& record);

private:
    const WeakReference<dmLocationObject> object;
};

// Along a path whose Y axis points away from the location's centre where it begins. A saved game forgets it.
class N5cMoveObject final : public MoveTask {
public:
    using Path = BaseSpline<TVector<double>, double>; // over seconds

    N5cMoveObject(dmLocationObject& record, const TVector<double>& origin, std::shared_ptr<const Path> path);
    void Update(float time) override;

private:
    void LookAlong(dmLocationObject& record, const N5mVector& direction) const;

    const std::shared_ptr<const Path> path;
    const TVector<double> origin;
    const N5mMatrix frame;
    double elapsed = 0; // seconds
};

// To a point, in a curve that begins the way the object looks.
class N5cMoveObjectTo final : public MoveTask {
public:
    N5cMoveObjectTo(dmLocationObject& record, const TVector<double>& start, const TVector<double>& target,
                    float duration);
    void Update(float time) override;
    void Store(Storage& storage) const override;

private:
    const TVector<double> start, target;
    const N5mVector heading;
    N5mVector lastHeading;
    const double duration; // seconds
    double elapsed = 0;
};
