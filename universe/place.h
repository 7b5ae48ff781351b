#pragma once

#include "effects/effect_haze.h"
#include "objects/artificial_object_list.h"
#include "objects/location.h"
#include "objects/scenario.h"
#include "planets/body_view.h"
#include "planets/cloud_veil.h"
#include "universe/hull_cover.h"

#include <span>
#include <string>

// A member of a star system with the objects in it.
class Place : public TarnLocation {
public:
    Place(GameScene& game, dmLocation& description);

    // It becomes the location in which the player is, or is left.
    virtual void Activate() {}
    virtual void Deactivate() {}
    // In each frame in which the game isn't paused, wherever in the system the player is.
    virtual void AdvanceAfar(float /*time*/) {}

    // What is seen of it from everywhere in the system.
    virtual void DrawBody(const BodyView& /*view*/) {}
    virtual void DrawAround(const BodyView& /*view*/) {} // air, rings and whatever else the sky shows through
    // What stands in the sky behind its clouds, before these are drawn.
    virtual void DimBehindClouds(const BodyView& /*view*/, std::span<const SkyDisc> /*bodies*/) {}
    // Nothing of it is new when a ship comes near later: that would take long. For the time of the loading
    // screen.
    virtual void DrawUnseen() {}
    virtual bool IsWhite() const { return false; }          // its flash covers everything else
    virtual double OuterRadius() const { return Radius(); } // with everything round it, in kilometres
    virtual double SolidRadius() const { return 0; }        // of what surely hides all that is behind it
    // Kilometres from a camera over its surface to the nearest of all that is drawn of it.
    virtual double FindNearest(const TVector<double>& camera) const { return camera.Length() - Radius(); }
    // Its body is so near that objects and ships must share their depths with it.
    virtual bool StandsOnGround() const { return false; }
    // Of those who fly elsewhere clouds may hide some, who are drawn before them.
    virtual ShipView::Heights GetClearHeights(const View& /*view*/) const { return {}; }
    // There; metres over the sea. They hide no effect that is higher.
    virtual double GetCloudTop(const TVector<double>& /*position*/) const { return 0; }
    void DrawBehindClouds(const View& view);
    void SetBodyPlanes(const ClipPlanes& planes) { bodyPlanes = planes; } // of the bodies, in metres
    // Where these have to begin for hulls near by, and for films, which would else be cut open over the
    // ground. Infinite without any.
    double FindNearestHull(const TVector<double>& camera) const; // metres

    dmLocation* GetDescription() const override { return &description; }
    ArtificialObjectList* GetObjects() override { return &objects; }
    float TraceObjects(const TVector<double>& position, Collidable** surface) override;
    N5mMatrix GetOrientation() const override;
    TVector<double> GetPosition() const override;

    // Keeps bodies from being drawn behind what hides them. Before any of them.
    void CoverBodies(const View& view);
    void Render(const View& view) override; // the objects, far ones and those in flight
    void DrawSunAndFlares(bool sunShown) override;
    ClipPlanes GetFlightClipPlanes() const override { return flightPlanes; }
    ClipPlanes GetViewClipPlanes() const override { return viewPlanes; }

protected:
    GameScene& game;
    dmLocation& description;
    const std::string folder; // ends in a separator

    // What shares its depths with the objects.
    virtual void DrawGround(const View& /*view*/, const N5mMatrix& /*projection*/) {}
    virtual void DrawFaintGround(const View& /*view*/, const N5mMatrix& /*projection*/) {} // shows objects

    virtual EffectHaze GetHazeBefore(const TVector<double>& /*position*/) const { return {}; } // metres

private:
    ClipPlanes FindObjectPlanes(const TVector<double>& camera) const; // metres
    N5mMatrix Look(const View& view, const ClipPlanes& planes) const; // the projection
    double FindNearReach(const TVector<double>& camera) const;        // metres
    EffectHaze FindHaze(const View& view) const;
    void DrawShips(const View& view, const ShipView::Heights& heights, DWORD flags, const DrawExtra& extra);
    void DrawFarEffects(const View& view, const N5mMatrix& projection, bool isBehindClouds);
    void DrawObjects(const View& view);
    void TestSunAndFlares(bool sunShown);
    bool HasHullNear(const TVector<double>& camera) const;
    double FindNearPlane(const TVector<double>& camera) const; // metres

    ArtificialObjectList objects;
    const HullCover hulls;
    bool isCovered = false;
    DWORD drawnBeforeObjects = 0; // primitives
    ClipPlanes flightPlanes, viewPlanes, bodyPlanes;
    N5mMatrix lens; // with the view's planes
};
