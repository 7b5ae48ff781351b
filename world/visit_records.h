/*
 * Lists for a visitor the members that objects and planets keep in a saved game. The functions are
 * templates, so the same list serves different visitors, and the names given here are the keys.
 * Some members are visited only under a condition, which makes the order of the calls matter.
 */
#pragma once

#include "world/location_object.h"
#include "world/words.h"

// What saved games keep of records whose members stand among others: see saved_state.h.

constexpr Words SideWords = {{"", "Friend", "Enemy"}, false, "Neutral"};

// What every object has. Scripts give the model and the altitude in their own way.
template <class Object, class Visitor, class Text, class Number>
void VisitObject(Object& object, Visitor& visit, Text& model, Number& altitude) {
    visit("Brand", object.Brand);
    visit.Required("OnGround", object.OnGround);
    visit("AsteroidIndex", object.AsteroidIndex);
    visit.Angle("Latitude", object.Latitude);
    visit.Angle("Longitude", object.Longitude);
    // Altitude and model come as separate arguments, not from the object, so the caller can pass
    // them in another form.
    visit("Altitude", altitude);
    visit("Orientation", object.Orientation);
    visit("Model", model);
    visit.Rare("Text", object.Text);
    visit.Rare("MapTextureName", object.MapTextureName);
    // The last argument is the usual value of the member, here one that isn't zero.
    visit.Rare("LoadDistance", object.LoadDistance, dmLocationObject::UsualLoadDistance);
    visit("Shield", object.Shield);
    visit.Rare("Cloaked", object.IsCloaked);
    visit.Rare("ShowInHud", object.ShowInHud, 1);
    visit.Rare("ShowHudType", object.ShowHudType, 1);
    // Friend is 1 and Enemy is 2. "Neutral" is found as 0, like any text that isn't listed.
    visit.Choice("Hostility", object.Hostility, SideWords);
}

template <class Planet, class Visitor>
void VisitPlanet(Planet& planet, Visitor& visit) {
    visit("AngleRotationAroundAxis", planet.AngleRotationAroundAxis);
    visit.Rare("GroundTurn", planet.GroundTurn);
    visit("ExplodeStar", planet.ExplodeStar);
    // ExplodeStar is visited before this test, so a value that the visitor has just put there
    // already counts.
    if (visit.Wants(planet.ExplodeStar != 0)) {
        visit("GrowthFactor", planet.GrowthFactor);
        visit("GrowthTime", planet.GrowthTime);
        visit("ExplosionFactor", planet.ExplosionFactor);
        visit("ExplosionTime", planet.ExplosionTime);
    }
    // The mountains' position matters only for a planet that has them.
    if (visit.Wants(planet.HasMountains())) {
        visit.Angle("MountainsLatitude", planet.MountainsLatitude);
        visit.Angle("MountainsLongitude", planet.MountainsLongitude);
    }
}
