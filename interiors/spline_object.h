#pragma once

#include "interiors/room_objects.h"

// A model that travels along curves, one after the other, again and again. A global variable of scripts
// describes it; a point is its time in seconds, its place and, for "Bezier", its tangent:
//
//     tram = { 'Model' => 'Models/Harbour/tram.n5t',
//              'Splines' => { { 'Type' => 'linear', 'Points' => { { 0, vector(0, 0, 0) },
//                                                                 { 4, vector(8, 0, 0) } } } } };
//
// The other types are "cardinal" and "Bezier". The first and the last point of a curve are the same place in
// time: it is periodic.
std::unique_ptr<RoomObject> MakeSplineObject(InteriorRoom& room, const N5String& name,
                                             const N5String& variable);
