#pragma once

#include "engine/core/text.h"
#include "engine/core/weak.h"

class dmLocation;

enum class VirtualObjectKind { Race = 1 };

// Something in a location that has a name and a clock but no body.
class dmLocationVirtualObject : public WeakTarget {
public:
    explicit dmLocationVirtualObject(VirtualObjectKind kind)
        : kind(kind) {}
    virtual ~dmLocationVirtualObject() = default;

    // Seconds since the last update, and of the frame.
    virtual void Update(double /*elapsed*/, double /*frameTime*/) {}

    dmLocation* location = nullptr;
    double interval = 1; // least time between two updates, seconds
    double lastUpdate = 0;
    bool started = false;
    const VirtualObjectKind kind;
    N5String Name;
    N5String Text;
};
