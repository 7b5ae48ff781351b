#pragma once

#include "ships/ship.h"

// The player's ship with its cockpit, its cameras and its sight. It flies like any other ship; what is only
// the player's it answers as one who sees and steers nothing.
class ShipTarn : public Ship {
public:
    using Ship::Ship;

    bool IsPlayer() const override { return true; }

    bool destroyed = false;
    bool takesInput = true; // all of it, so that the cockpit's windows get none

    virtual void ClearDockingState() {}

    // ---- Views

    enum ViewMode { CockpitView = 0, OutsideView = 1 };
    int observerType = 0; // 0 the ship, 1 one of its towers, 2 a tower on a deposit
    int viewMode = OutsideView;
    int behaviour = 4; // of the outside view, 0 to 5

    bool IsCockpitView() const { return viewMode == CockpitView; }
    virtual void SetViewMode(int mode) { viewMode = mode; }
    virtual void SetBehaviour(int newBehaviour) { behaviour = newBehaviour; }
    virtual bool UsesMouseSteering() const { return false; }
    virtual bool IsZooming() const { return false; }

    virtual N5mMatrix GetViewMatrix() const { return {}; }    // from the space around the ship into the eye
    virtual N5mMatrix GetCockpitMatrix() const { return {}; } // of the eye in the cockpit
    virtual N5mMatrix GetProjectionMatrix() const { return {}; } // for what is near the ship
    virtual float GetOutsideZoom() const { return 0; }           // radians to add to the field of view
    virtual float GetFilmFieldOfView() const { return -1; }      // radians while a film view runs, else -1
    virtual void ShakeFromExplosion(const TVector<double>& /*position*/, float /*radius*/) {}

    // ---- Input

    virtual void CenterCursor() {}
    virtual void SetPointerPosition(float /*x*/, float /*y*/) {} // steers, per cent of the screen
    virtual N5mVector GetCursorPosition() const { return {50, 50, 0}; }
    virtual void StopWeapons() {}

    // ---- Drawing

    virtual void RenderCockpit(const N5mMatrix& /*matrix*/) {}
    virtual void RenderDistortion() {}  // into the screen effect
    virtual void DrawAtmosphereFire(const N5mMatrix& /*matrix*/) {}
    virtual void RenderOverlay() {}
    virtual void DrawTowerHud() {}
    virtual void DrawPager() {}
};
