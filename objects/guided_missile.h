#pragma once

class StaticObject;

// What a launcher is told by the targets of the missiles that it guides. It may leave the target's list
// meanwhile.
class GuidedMissile {
public:
    virtual void OnTargetEvaded(StaticObject& target) = 0;
    virtual void OnTargetDecoyed(StaticObject& target, StaticObject* decoy, float probability) = 0;

protected:
    ~GuidedMissile() = default;
};
