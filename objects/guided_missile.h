#pragma once

class LiveObject;

// What a launcher is told by the targets of the missiles that it guides. It may leave the target's list
// meanwhile.
class GuidedMissile {
public:
    virtual void OnTargetEvaded(LiveObject& target) = 0;
    virtual void OnTargetDecoyed(LiveObject& target, LiveObject* decoy, float probability) = 0;

protected:
    ~GuidedMissile() = default;
};
