/*
 * Makes the actions and interpolators of model animations from their type names, lets each action
 * read its values from the animation's text, and turns a fraction of its way into a matrix.
 */
#include "objects/animation_text.h"
#include "objects/model_animations.h"
#include "world/position.h"

// Names have to match exactly. An unknown one gives null, at which Animation::Read gives up.
std::unique_ptr<ModelAnimations::Action> ModelAnimations::Action::Create(std::string_view typeName) {
    if (typeName == "rotate")
        return std::make_unique<RotateAction>(0, 1, "", N5mVector{1, 0, 0}, 0);
    if (typeName == "move")
        return std::make_unique<MoveAction>(0, 1, "", N5mVector());
    if (typeName == "scale")
        return std::make_unique<ScaleAction>(0, 1, "", N5mVector{1, 1, 1});
    return nullptr;
}

std::unique_ptr<ModelAnimations::Interpolator>
ModelAnimations::Interpolator::Create(std::string_view typeName) {
    return typeName == "scurve" ? std::make_unique<SCurve>() : nullptr;
}

bool ModelAnimations::RotateAction::Read(AnimationText& text) {
    return text.ReadAxis(axis) && text.ReadRange(from, to);
}

N5mMatrix ModelAnimations::RotateAction::GetMotion(float fraction) const {
    N5mVector unit;
    N5mVector::Normalize(unit, axis);
    // The range is in degrees: from 0 to 90 at a fraction of 0.5 gives 45 degrees, which then
    // become radians.
    const double angle = (from + (to - from) * fraction) * RadiansPerDegree;
    return N5mMatrix().RotationAxisAt(0, 0, 0, unit.x, unit.y, unit.z, angle);
}

// A component written without an arrow sets just its part of to; from keeps what it had.
bool ModelAnimations::VectorAction::Read(AnimationText& text) { return text.ReadRange(from, to); }

N5mMatrix ModelAnimations::MoveAction::GetMotion(float fraction) const {
    return N5mMatrix().Translation(GetVector(fraction));
}

N5mMatrix ModelAnimations::ScaleAction::GetMotion(float fraction) const {
    const N5mVector scale = GetVector(fraction);
    return N5mMatrix().Scaling(scale.x, scale.y, scale.z);
}
