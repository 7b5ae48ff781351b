#pragma once

#include "effects/puffs.h"
#include "objects/artificial_object.h"

#include <memory>
#include <vector>

// A chimney, a vent or a wreck: something that smokes, with or without a model. Its type says how.
class SmokingObject : public ArtificialObject {
public:
    using ArtificialObject::ArtificialObject;
    ~SmokingObject() override {
        LeaveList();
        Unload();
    }

    void InitFromDescription(dmLocationObject* record) override;
    void Update() override;
    void Render(DWORD flags, DrawExtra extra) override;

protected:
    void OnLoaded() override;
    void OnUnloaded() override { emitters.clear(); }

private:
    std::vector<std::unique_ptr<PuffEmitter>> emitters;
};
