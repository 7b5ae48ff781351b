/*
 * Makes puff emitters from the smokes that an object's type lists, and runs them.
 * InitFromDescription takes the model's name from the type and starts loading, OnLoaded builds the
 * emitters, and Update and Render pass each frame on to them while the object is loaded.
 */
#include "stations/smoking_object.h"

#include "objects/game_scene.h"
#include "world/location_object.h"
#include "world/smoke_info.h"

void SmokingObject::InitFromDescription(dmLocationObject* record) {
    ArtificialObject::InitFromDescription(record);
    modelName = record && record->typeRecord ? record->typeRecord->Model : N5String();
    Load({});
}

void SmokingObject::OnLoaded() {
    // Loading can happen again, and the emitters of the last time mustn't stay beside the new
    // ones.
    emitters.clear();
    const dmLocationObject* const record = GetDescription();
    const auto* type = record ? dynamic_cast<const dmSmokingObjectInfo*>(record->typeRecord) : nullptr;
    // An object without a record, or with a type of another kind, simply has no smoke.
    if (!type)
        return;
    for (const dmSmokingObjectInfo::SmokeElement& smoke : type->Smokes) {
        const PuffParams params{smoke.LifeTime,         smoke.Velocity, smoke.Size,
                                smoke.AngularVelocity,  smoke.Radius,   smoke.Angle,
                                smoke.VelocityRandRange};
        emitters.push_back(std::make_unique<PuffEmitter>(
            PuffCloud::Smoke, params, PuffEmitter::Place{smoke.Position, smoke.Axis, smoke.Normal},
            smoke.Freq, smoke.Texture.CharPtr()));
        emitters.back()->FillUp();
    }
}

void SmokingObject::Update() {
    ArtificialObject::Update();
    if (IsLoaded())
        for (const auto& emitter : emitters)
            emitter->Update(game.clock.frameTime);
}

void SmokingObject::Render(DWORD flags, DrawExtra extra) {
    ArtificialObject::Render(flags, extra);
    // In a pass with DrawWithCallback only the base class draws; the smoke is left out.
    if (IsLoaded() && !(flags & DrawWithCallback))
        for (const auto& emitter : emitters)
            emitter->Render();
}
