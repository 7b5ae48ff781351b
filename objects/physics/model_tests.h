#pragma once

#include "objects/physics/collidable.h"

class N5tNode;

// Tests against an object's model, for collidables that are more than a sphere.

// The nearest hit on the volumes of the model. Point and normal are in the location; the normal looks out of
// the surface. Nothing else is filled in, and nothing at all without a hit.
bool IntersectModel(const LiveObject& object, N5tNode& model, const TVector<double>& start,
                    const TVector<double>& end, RayHit& hit);

// Whether it lies in one of the model's volumes, which must be closed.
bool IsInsideModel(const LiveObject& object, N5tNode& model, const TVector<double>& place);

// The sphere round the model, for those that fly around it.
bool SweepModelSphere(const LiveObject& object, const N5tNode& model, const Collidable::Sweep& sweep,
                      Collidable::SweepHit& hit);

// Makes a sphere that was met so small that the points that must stay reachable lie outside of it. False:
// then it isn't in the way.
bool KeepPointsClear(const Collidable::Sweep& sweep, Collidable::SweepHit& hit);

// Where the middle of the model's sphere is.
TVector<double> GetModelCentre(const LiveObject& object, const N5tNode& model);
