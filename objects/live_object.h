#pragma once

#include "engine/core/all_collection.h"
#include "engine/core/quaternion.h"
#include "engine/core/task.h"
#include "objects/object_pointer.h"
#include "objects/obstacle.h"
#include "platform/types.h"
#include "world/location_object.h"

#include <atomic>
#include <memory>

class Collidable;
class DamageSystem;
class GameScene;
class GuidedMissile;
class MultitargetObject;
class N5tNode;
class N5tScene;
class ObjectShadow;
class ResourceCache;
class Weapon;
struct DrawExtra;

// Everything that is placed in a location. It shows the state of its record in the world description, which a
// save brings up to date. Its model is read in the background: from a prototype that all objects of one data
// file share (Load), and then into the scene (Instantiate), again and again as the player comes and goes.
//
// The hooks of loading run on the loader thread, everything else on the main thread. A class that overrides
// one of them calls Unload or WaitForWork in its destructor.
class LiveObject : public N5aTask,
                   public dmLocationObject::Events,
                   public Obstacle,
                   public AllCollection<LiveObject> {
public:
    // What the objects of one data file have in common.
    class Prototype {
    public:
        explicit Prototype(const N5String& file)
            : file(file) {}
        virtual ~Prototype() = default;
        Prototype(const Prototype&) = delete;
        Prototype& operator=(const Prototype&) = delete;

        // The last holder's release deletes it. From any thread.
        void AddRef();
        void Release();

        const N5String file;

    private:
        friend class LiveObject;
        static Prototype* Share(const N5String& file); // one more holder; null when there is none yet
        static Prototype* Enter(std::unique_ptr<Prototype> made);

        int holders = 1;
    };

    // Holds a collision point in its contact.
    struct Spring {
        N5mVector velocity;
        TVector<double> anchor;
        TVector<double> hit;
        Collidable* collidable = nullptr;
        int point = 0;
    };

    // Without a name the task is called "StaticObject". The game's task list takes the object over.
    LiveObject(GameScene& game, const char* taskName, std::uint32_t priority);
    ~LiveObject() override;

    // ---- Place

    TVector<double> GetPosition() const override { return position; } // metres, from the location's centre
    void SetPosition(const TVector<double>& newPosition) { position = newPosition; }
    const N5mQuaternion& GetOrientation() const { return orientation; }
    virtual void SetOrientation(const N5mQuaternion& newOrientation); // stored with unit length
    float GetRadius() const override; // of the model around the position; without one, of the dimensions
    const N5mVector& GetDimensions() const { return dimensions; }
    void SetDimensions(const N5mVector& newDimensions);
    virtual void PlaceOnGround() {}

    // ---- The record in the world description. Null for an object that nothing describes.

    dmLocationObject* GetDescription() const { return description.Get(); }
    virtual void InitFromDescription(dmLocationObject* record);
    virtual void SaveToDescription();
    void SaveState(dmLocationObject& record) override;

    // ---- Loading

    virtual void Load(const N5String& file);
    virtual void Unload(); // waits for the loader
    virtual void Instantiate();
    virtual void RemoveFromScene(); // waits for the loader
    void WaitForLoad();
    void WaitForInstantiation();

    bool IsLoaded() const { return loaded; }
    bool IsLoading() const { return loading != Idle; }
    bool IsInstantiating() const { return instantiating != Idle; }
    bool IsBusy() const { return IsLoading() || IsInstantiating(); }
    bool IsInScene() const { return inScene; }         // with or without a model
    void SetSynchronous(bool on) { synchronous = on; } // loads on the calling thread
    Prototype* GetPrototype() const { return prototype; }

    // ---- Model

    N5tNode* GetModelNode() const { return model; }
    void SetModel(N5tNode* node) { model = node; }
    void SetReplacementModel(N5tNode* node) { replacementModel = node; }
    // The simpler model when it has one. Far away nobody sees the difference.
    N5tNode* GetActiveModel() const { return replacementModel ? replacementModel.load() : model.load(); }
    bool IsVisible() const { return visible; }
    void SetVisible(bool on) { visible = on; }
    virtual N5tScene* GetSceneNode() { return nullptr; }
    virtual ResourceCache* GetModelStore() { return nullptr; }

    // ---- Drawing. Flags and extra are those of N5tNode::Draw. Operations ending in At place the object
    // before the camera; the matrix is applied after the object's own.

    using N5aTask::Render;
    virtual void Render(DWORD flags, DrawExtra extra);
    virtual void RenderAt(const TVector<double>& camera, DWORD flags, DrawExtra extra);
    virtual void RenderAtWithMatrix(const TVector<double>& camera, const N5mMatrix& matrix, DWORD flags,
                                    DrawExtra extra);
    virtual void RenderEffects() {}
    virtual void RenderEffectsAt(const TVector<double>& camera);
    virtual void RenderEffectsAtWithMatrix(const TVector<double>& camera, const N5mMatrix& matrix);
    virtual void RenderTransparent(int kind); // an outline around the model
    virtual void RenderTransparentAt(const TVector<double>& camera, int kind);
    virtual void RenderTransparentAtWithMatrix(const TVector<double>& camera, const N5mMatrix& matrix,
                                               int kind);

    virtual bool DarkensGround() const { return true; } // its model throws a shadow

    // The shadow of the player's ship.
    virtual bool HasShadow() const { return false; }
    virtual bool IsNearCamera() const;
    virtual float GetShadowStrength() const;
    virtual void CreateShadow();
    virtual void ReleaseShadow();

    // ---- The end

    virtual void Explode() {}
    void ScheduleRemoval() { removalCountdown = 4; } // leaves the world in the third frame from now
    bool IsBeingRemoved() const { return removalCountdown != 0; }
    virtual void RemoveFromWorld(); // with its record; does nothing while it is being loaded
    virtual void Destroy();         // now, or as soon as the loader is through with it
    virtual void LeaveSolver() {}   // ends its registrations there: as what moves, and as what is met

    // ---- Fighting

    // Whom it may shoot at: whoever is on the side that it fights, as long as he is whole. Pilots, guns,
    // mines and what flies by itself ask in each frame: peace holds in the middle of a burst.
    virtual bool Fights(const LiveObject& other) const;
    virtual bool IsExploded() const { return false; } // a ship that is only a wreck
    bool IsWhole() const { return !IsExploded() && !IsBeingRemoved(); }
    virtual bool IsGuestOf(const LiveObject& /*host*/) const { return false; } // on its decks, in its halls

    virtual MultitargetObject* GetMultitarget() { return nullptr; }
    virtual const DamageSystem* GetDamageSystem() const { return nullptr; } // see DamageSystem::Shape
    virtual bool IsShieldOn() const { return false; }
    virtual float GetArmourCoef() const { return 1; }
    virtual float GetDamageCoef() const { return 1; }
    virtual void ShowSystemDamage(int /*system*/, bool /*on*/) {}

    bool IsStealthed() const { return stealth; }
    void SetStealth(bool on);
    void SetEvading(bool on); // of guided missiles
    bool IsUntargetable() const { return evading || stealth; }

    // The missiles that are aimed at it. The turn rate is that of the last one that came.
    virtual void AddGuidedMissile(GuidedMissile& missile, float turnRate);
    void RemoveGuidedMissile(GuidedMissile& missile);
    bool HasGuidedMissiles() const { return !guidedMissiles.IsEmpty(); }
    void NotifyGuidedMissiles(LiveObject* decoy, float probability);
    float GetMissileTurnRate() const { return missileTurnRate; } // for pilots who dodge

    // ---- Contacts

    virtual int GetCollisionPointCount() const { return 0; }
    // A point and the segment that tests its contact, all in the object's own frame.
    virtual void GetCollisionPoint(int /*index*/, const N5mVector& /*velocity*/, N5mVector& /*anchor*/,
                                   N5mVector& /*start*/, N5mVector& /*end*/) const {}
    // For objects that no solver moves: those have contacts of their own. Gives the number of points.
    virtual int CollidePoints(Collidable& collidable, const N5mVector& velocity);
    virtual void UpdateSprings(float step);
    void ForgetContacts(const Collidable& collidable); // it is going away

    void Update() override;

    // What developers see beside the object.
    virtual std::string GetDebugText(std::string text) const { return text; }

    // ---- Hooks of its own weapons

    virtual void OnWeaponFired(Weapon& /*weapon*/) {}
    virtual void OnWeaponEmptied(Weapon& /*weapon*/) {} // by its last shot
    virtual void OnWeaponEmpty(Weapon& /*weapon*/) {}   // asked to fire without ammunition
    virtual void OnDisabledWeaponFire(Weapon& /*weapon*/) {}
    virtual void OnMissileLockReleased(Weapon& /*weapon*/) {}
    virtual void OnNoTarget() {}
    virtual void OnTargetLocked() {}
    virtual void OnSnareShot() {}
    virtual void OnPowerSystemFlat() {}   // next to no energy is left
    virtual void OnPowerSystemCharge() {} // too little energy for a shot

    // ---- Hooks of what others do to it

    virtual void OnUnderAttack(LiveObject& /*attacker*/) {}
    virtual void OnAttackedBy(LiveObject& /*attacker*/) {} // chosen as a target
    virtual void OnAttackEnded(LiveObject& /*attacker*/) {}
    virtual void OnGuidedMissileAdded() {}
    virtual void OnGuidedMissileRemoved() {}
    virtual void OnStealthOn() {}
    virtual void OnStealthOff() {}

    GameScene& game;

protected:
    // ---- Hooks of loading, in the order in which they are called. A prototype is null when its file could
    // not be read.

    virtual void OnLoading() {}
    virtual std::unique_ptr<Prototype>
    CreatePrototype(const N5String& file); // the first object of a file is asked
    virtual void InitFromPrototype(Prototype* /*prototype*/) {}
    virtual void OnLoaded() {}

    virtual void OnAddingToScene() {}
    virtual void AddToScene(Prototype* /*prototype*/) {} // sets the model

    virtual void OnRemovingFromScene() {} // these three on the main thread
    virtual void OnUnloading() {}
    virtual void OnUnloaded() {}

    void WaitForWork();                   // of the loader on this object
    void EnterScene() { inScene = true; } // for a model that was there already
    void LeaveScene();                    // the last step of RemoveFromScene

    // For what turns with its planet; called once a frame. Gives the angle by which the orientation turned.
    double RotateWithLocation();
    double GetLocationTurn() const; // radians about the Y axis in this frame
    TVector<double> TurnWithLocation(const TVector<double>& place) const;

    TArray<Spring> springs;

private:
    friend class ObjectLoader;
    enum Work : int { Idle, Queued, Running };

    void LoadNow(const N5String& file);
    Prototype* FetchPrototype(const N5String& file);
    void InstantiateNow();
    void ReleasePrototype();
    void ForgetDescription();
    void RemoveDescription();
    void DrawShadow();
    float GetPlayerDistance() const; // in radii of this object

    std::atomic<bool> loaded = false;
    std::atomic<Work> loading = Idle;
    std::atomic<Work> instantiating = Idle;
    std::atomic<bool> inScene = false;
    bool synchronous = false;
    std::atomic<Prototype*> prototype = nullptr;
    std::atomic<N5tNode*> model = nullptr;
    std::atomic<N5tNode*> replacementModel = nullptr;
    bool visible = true;

    TVector<double> position;
    N5mQuaternion orientation;
    double pendingTurn = 0; // radians by which its location has turned and its orientation hasn't yet
    N5mVector dimensions;
    std::atomic<float> radius = 0;
    WeakReference<dmLocationObject> description;
    int removalCountdown = 0;

    bool stealth = false;
    bool evading = false;
    TArray<GuidedMissile*> guidedMissiles;
    float missileTurnRate = 0;
    std::unique_ptr<ObjectShadow> shadow;
};
