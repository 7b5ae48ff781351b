#pragma once

#include "effects/drawing.h"
#include "objects/artificial_object.h"
#include "stations/lamp_group.h"

#include <string>
#include <vector>

// A fence of light on the ground. Scripts hear "PerimeterEnter" and "PerimeterExit" of every ship that comes
// and goes. Its record gives the corners with y up, x to the north and z to the west; with an Orientation
// that only turns about y, x leads to the south and z to the east.
class Perimeter : public ArtificialObject {
public:
    explicit Perimeter(GameScene& game);
    ~Perimeter() override { LeaveList(); }

    bool Contains(const LiveObject& ship) const;                         // as of the last frame
    const std::vector<N5mVector>& GetBeacons() const { return beacons; } // for tests

    void InitFromDescription(dmLocationObject* record) override;
    void SaveToDescription() override;
    void Instantiate() override {} // there is no model
    void RemoveFromScene() override {}
    void Update() override;
    void Render(DWORD flags, DrawExtra extra) override;

private:
    void StandUp();
    void SetBeacons(const std::vector<N5mVector>& corners);
    void FollowGround();
    void PutOnGround(N5mVector& beacon) const;
    bool Surrounds(const TVector<double>& place) const;
    void Watch(LiveObject& ship);
    void DrawLamps();

    const EffectHolder effect;
    IDirect3DTexture9* const texture;
    LampGroup lamps;
    std::vector<N5mVector> beacons;         // in its own frame, with z up, as everything below
    std::vector<std::size_t> cornerBeacons; // those that stand on the corners
    std::size_t nextBeacon = 0;             // the first to follow the ground in this frame
    bool placed = false;                    // all have done so once
    std::vector<LiveObjectPointer> insiders;
    std::vector<N5String> awaited; // were inside when the game was saved, and are not there yet
};
