#pragma once

#include "effects/puffs.h"
#include "engine/render/node_pose.h"
#include "objects/artificial_object.h"
#include "stations/solid_body.h"

#include <array>

class DomnaPart;
class dmDomna;

// A dome over a town. Its roof opens and closes; bombs and torpedoes break it, and a piece of it falls off.
// Everything that becomes of it stands in its record.
class Domna : public ArtificialObject, public SolidBody {
public:
    enum State {
        Closed = 0,
        Open = 1,
        Broken = 2,
        Closing = 3,
        Settled = 4
    }; // broken, and the piece lies still

    static bool IsBroken(int state) { return state == Broken || state == Settled; }

    explicit Domna(GameScene& game);
    ~Domna() override;

    void OpenRoof();
    void CloseRoof();
    int GetState() const;
    void SetState(int state);
    DomnaPart* GetPart() const { return part.Get(); }
    void AddDust(const N5mVector& place); // in its own frame

    void InitFromDescription(dmLocationObject* record) override;
    void SaveToDescription() override;
    void Update() override;
    void CreateShadow() override;
    void ReleaseShadow() override;
    void Render(DWORD flags, DrawExtra extra) override;
    void LeaveSolver() override { LeaveCollisions(); }
    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds kinds) override;
    void OnHit(const WeaponHit& hit) override;

protected:
    void OnRemovingFromScene() override;

private:
    enum Shape { ClosedShape, OpenShape, BrokenShape, Piece, ShapeCount };
    static constexpr std::size_t PetalCount = 8;
    using Petals = std::array<NodePose, PetalCount>;

    dmDomna* GetRecord() const;
    void ShowState();
    void ThrowPart();
    void DropPart();
    Petals TurnPetals(); // as far as the roof is open, until they are restored
    void Break(const WeaponHit& hit);

    std::array<N5String, ShapeCount> files;
    std::array<N5tNode*, ShapeCount> shapes{}; // held while it is in the scene; the first is the object's own
    std::array<N5tNode*, PetalCount> petalNodes{}; // of the open shape
    WeakReference<DomnaPart> part;                 // one of the tasks
    PuffEmitter dust;
    bool isReady = false; // with all shapes
};
