#pragma once

#include "engine/core/splines.h"
#include "engine/core/vector.h"
#include "engine/script/handle.h"

#include <memory>

using Path = BaseSpline<TVector<double>, double>;

// The curve that a script's spline of vectors is, with all knots that it still gets; null for other values.
std::shared_ptr<const Path> AsPath(const N5cHandle& value);

// The native `spline`.
void RegisterSplineFunction();
