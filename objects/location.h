#pragma once

#include "engine/core/matrix.h"
#include "engine/core/vector.h"
#include "platform/types.h"

#include <limits>
#include <memory>

class ArtificialObjectList;
class AsteroidSurfaces;
class Collidable;
class dmLocation;

// A place that the player can be in. Its centre is the origin of everything that stands there. Positions are
// in metres unless something else is said, radii in kilometres. A star system is one too: it answers for the
// location in which the player is.
class TarnLocation {
public:
    virtual ~TarnLocation() = default;

    virtual dmLocation* GetDescription() const { return nullptr; }
    virtual ArtificialObjectList* GetObjects() { return nullptr; }
    virtual const AsteroidSurfaces* GetAsteroids() const { return nullptr; }

    // ---- Ground and air

    virtual float Radius() const = 0;                   // of the ground
    virtual float AvoidanceMargin() const { return 0; } // kilometres above it that pilots stay away from

    // The height above the surface and, when asked for, what the surface belongs to.
    virtual float SurfaceDistance(const TVector<double>& position, Collidable** surface) = 0;
    // How far the nearest asteroid round a planet is, when one is so near that somebody may land there.
    virtual float BeltDistance(const TVector<double>& /*position*/) const {
        return std::numeric_limits<float>::infinity();
    }
    // The height above the surface, but objects that stand on the ground count, too.
    virtual float TraceObjects(const TVector<double>& position, Collidable** surface) {
        return SurfaceDistance(position, surface);
    }

    virtual void Advance(float /*time*/) {} // in each frame in which the game isn't paused
    // Between two pictures: the player is in the neighbouring location when that was the nearest in the last.
    virtual void FollowPlayer() {}

    // How fast things at a position turn about the Y axis, in radians per second.
    virtual float RotationRate(const TVector<double>& /*position*/) const { return 0; }
    virtual N5mVector Gravity(const TVector<double>& /*position*/) const { return {}; } // metres per second^2
    virtual N5mVector AtmosphereDensity(const TVector<double>& /*position*/) const { return {}; }
    virtual float Heat(const TVector<double>& /*position*/) const { return 0; } // from 1 on it burns hulls
    virtual int DetailLevel(const TVector<double>& /*position*/) const { return 3; } // 0 to 3

    // How much a ship flies as in air and as in space. The latter is below 0 near the ground.
    virtual float AtmosphereFactor(const TVector<double>& /*position*/) const { return 0; }
    virtual float SpaceFactor(const TVector<double>& /*position*/) const { return 1; }

    // ---- Where it is in its star system. Points are in kilometres.

    virtual N5mMatrix GetOrientation() const { return {}; }
    virtual TVector<double> GetPosition() const { return {}; }
    TVector<double> PointToSystem(const TVector<double>& point) const {
        TVector<double> turned;
        return point.TransformPoint(turned, GetOrientation()) + GetPosition();
    }

    // ---- Drawing

    struct View {
        enum Mode { Everything = 0, BodiesOnly = 1 };

        TVector<double> camera; // kilometres
        N5mMatrix matrix;       // from the location into the eye
        double fieldOfView = 0; // radians
        double aspect = 1;
        Mode mode = Everything;
        bool sunShown = false; // the game's own sun is in the sky, not a star of the location
    };
    // Solid bodies come first, so that the sky is drawn only where it is seen; then the rest with the
    // objects.
    virtual void PreRender(const View& /*view*/) {}
    virtual bool HidesSky() const { return false; } // they have filled the picture
    virtual void Render(const View& /*view*/) {}
    virtual void PostRender() {}

    virtual void DrawSunAndFlares(bool /*sunShown*/) {}
    virtual void ApplyAltitudeFog(const TVector<double>& /*position*/) {}

    struct ClipPlanes {
        static constexpr double BeforeShips = 3; // so near that ships near the eye can share the depths

        double nearPlane = 1, farPlane = 200000;
    };
    virtual ClipPlanes GetFlightClipPlanes() const { return {}; } // those of the last frame high enough
    virtual ClipPlanes GetViewClipPlanes() const { return {}; }   // those of the last frame

    // ---- Light. Directions are those in which it travels, colours have red in the low byte.

    struct Light {
        N5mVector direction;
        DWORD colour = 0;
        DWORD ambient = 0;
    };
    virtual void GetSunLight(Light& /*light*/) const {}
    virtual bool GetSkyLight(Light& /*light*/) const { return false; } // what a near planet throws back
    virtual DWORD AmbientColor(const TVector<double>& /*position*/) const { return 0xFF000000; } // of its air

    // A star of the location itself, in the place of the game's sun.
    virtual bool HasStar() const { return false; }
    virtual void ExplodeStar() {}
    virtual bool IsStarFlashing() const { return false; }
    virtual float StarFlashLevel() const { return 0; }

    // ---- Changes from outside

    virtual void PrepareSurfaceAt(const TVector<double>& /*position*/) {
    } // kilometres; before the player comes

    virtual void RebuildSurfaceAtCamera() {} // the player has come out of an interior
    virtual void RestoreDeviceObjects() {}   // the device was reset
};
