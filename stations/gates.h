#pragma once

#include "objects/artificial_object.h"
#include "objects/multitarget_object.h"
#include "platform/graphics.h"
#include "platform/graphics/held.h"
#include "stations/solid_body.h"

// A ring in space. Whoever flies through it, along its Y axis, comes out of the gate that it is linked with,
// whose surroundings it shows from near by.
//
// Of its model the gate turns "Box01" and the portal "Cone01", and draws the mirror group of its record
// twice: one half of the ring is enough for both.
class Gates : public ArtificialObject, public SolidBody, public MultitargetObject {
public:
    // Where the picture of a gate's surroundings lies, which the gate that it is linked with shows. Empty for
    // a name that can't be a file's.
    static std::string GetMapFile(std::string_view gate);

    explicit Gates(GameScene& game);
    ~Gates() override { LeaveList(); }

    void Update() override;
    void InitFromDescription(dmLocationObject* record) override;
    void CreateShadow() override;
    void ReleaseShadow() override;
    void Render(DWORD flags, DrawExtra extra) override;
    void RenderEffects() override;
    void RenderTransparent(int kind) override;
    void LeaveSolver() override { LeaveCollisions(); }

    // Everything within 150 metres of the ring's plane is in the gate.
    ArtificialObject* TestCrossing(const TVector<double>& from, const TVector<double>& to,
                                   bool pointOnly) override;

    // Computers' ships fly through the ring as if it were wider than it is.
    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds kinds) override;
    void OnHit(const WeaponHit& hit) override;

    // Both sides of the ring: "left" and any other name.
    MultitargetObject* GetMultitarget() override { return this; }
    int GetTargetCount() const override { return 2; }
    int GetTargetGroup(int index) const override { return index; }
    int GetTargetGroupByName(std::string_view name) const override { return name == "left" ? 0 : 1; }
    TargetPoint GetTargetPoint(int index) const override;

private:
    bool HasPortal() const;
    N5mVector ToGate(const TVector<double>& place) const;
    void DrawFrame(DWORD flags, DrawExtra extra) const;
    void DrawMirrored(DWORD flags, DrawExtra extra) const;
    void DrawPortal() const;
    void DrawCone() const;
    N5mMatrix FindWayThrough() const;
    float FindSwirlStrength() const;

    N5mMatrix mirror;
    float ringRadius = 0;               // metres
    IDirect3DTexture9* swirl = nullptr; // of the model store
    graphics::Held<IDirect3DCubeTexture9> otherSide;
    N5mMatrix toOtherSide; // how the other gate is turned
    N5tNode *cone = nullptr, *box = nullptr, *mirrorGroup = nullptr;
};
