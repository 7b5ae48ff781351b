#pragma once

#include "engine/core/arrays.h"
#include "engine/core/matrix.h"
#include "engine/core/text.h"
#include "engine/core/vector.h"
#include "engine/core/weak.h"
#include "world/record_list.h"

class dmLocationObject;
class dmLocationSystem;
class dmLocationVirtualObject;
class dmWorld;

enum class LocationKind { Planet = 1, Asteroid = 2 };

// A place that the player can be in: a planet or a field of asteroids, with all that stands there.
class dmLocation : public WeakTarget {
public:
    // A named site where objects can be placed.
    struct BasePoint : WeakTarget {
        N5String Name;
        double Latitude = 0; // radians
        double Longitude = 0;
        double Altitude = 0; // metres
        double SphereRadius = 0;
    };

    struct CheckPoint : WeakTarget {
        enum { Normal = 0 };

        TVector<double> Position;
        int State = Normal;
    };

    explicit dmLocation(LocationKind kind);
    dmLocation(const dmLocation&) = delete;
    dmLocation& operator=(const dmLocation&) = delete;
    virtual ~dmLocation();

    // The frame's step, in seconds.
    virtual void Update(double gameTime, float frameTime);

    N5mVector GetOrigin() const; // metres
    N5mMatrix GetRotation() const;
    // The same place, seen from here instead of from another location of the system.
    TVector<double> ConvertFrom(const dmLocation& other, const TVector<double>& point) const;
    virtual double GetRadius() const { return 0; } // of the ground, metres
    // Places on the ground are given as on its map. By so many radians their longitudes are smaller by now.
    virtual double GetGroundTurn() const { return 0; }

    // ---- Placed objects

    std::uint32_t GetObjectCount() const { return objects.Count(); }
    dmLocationObject* GetObject(std::uint32_t index) const { return &objects[index]; }
    dmLocationObject* FindObject(std::string_view name) const;
    dmLocationObject* AddObject(std::unique_ptr<dmLocationObject> object);
    // The record is the caller's from now on. Empty when it isn't here.
    std::unique_ptr<dmLocationObject> RemoveObject(dmLocationObject* object);
    std::unique_ptr<dmLocationObject> RemoveObjectAt(std::uint32_t index);

    // ---- Virtual objects: races

    std::uint32_t GetVirtualObjectCount() const { return virtualObjects.Count(); }
    dmLocationVirtualObject* GetVirtualObject(std::uint32_t index) const { return &virtualObjects[index]; }
    dmLocationVirtualObject* FindVirtualObject(std::string_view name) const;
    dmLocationVirtualObject* AddVirtualObject(std::unique_ptr<dmLocationVirtualObject> object);
    std::unique_ptr<dmLocationVirtualObject> RemoveVirtualObject(dmLocationVirtualObject* object);

    // ---- Base points

    std::uint32_t GetBasePointCount() const { return basePoints.Count(); }
    BasePoint* GetBasePoint(std::uint32_t index) const { return &basePoints[index]; }
    BasePoint* AddBasePoint() { return &basePoints.Add(); }

    // Empties the rooms of every station and port.
    void RemoveRoomObjects();

    dmWorld* world = nullptr;
    dmLocationSystem* system = nullptr;
    RecordList<CheckPoint> checkPoints;
    N5mVector Origin;   // in its system, kilometres
    N5mVector Rotation; // degrees
    const LocationKind kind;
    N5String Name;
    N5String Text;
    N5String ResourcePath;

private:
    RecordList<BasePoint> basePoints;
    RecordList<dmLocationObject> objects;
    RecordList<dmLocationVirtualObject> virtualObjects;
};

class dmPlanet : public dmLocation {
public:
    enum BodyType { None = 0, Earth = 1, Gigant = 2, Small = 3, Star = 4 };
    struct Color {
        std::uint8_t red = 0, green = 0, blue = 0;
    };

    dmPlanet()
        : dmLocation(LocationKind::Planet) {}

    void Update(double gameTime, float frameTime) override; // turns it; its races stand still
    double GetRadius() const override { return Radius * 1000.0; }
    double GetGroundTurn() const override { return GroundTurn; }

    bool HasMountains() const { return MountainsLatitude < 9.42477822303772; }

    std::uint32_t PlanetDiffuse = 0; // red in the lowest byte, then green, blue and 255
    std::uint32_t PlanetAmbient = 0;
    float AngleRotationAroundAxis = 0; // radians, from 0 to 2 pi
    float SpeedRotationAroundAxis = 0; // radians per second
    double GroundTurn = 0;             // radians by which it has turned below what is far above it
    N5mVector Gravity;
    int RenderPlanet = 1;
    float HasAsteroidsFromHeight = -1;
    double GrowthFactor = 1;
    int ExplodeStar = 0;
    double GrowthTime = 0;
    double ExplosionFactor = 1;
    double ExplosionTime = 0;
    double MountainsLatitude = 12.566370964050293; // radians; 4 pi: there are none
    double MountainsLongitude = 12.566370964050293;
    int Type = None;
    float Radius = 0; // kilometres
    int InitialNumber = 0;
    Color Color0;
    Color Color1;
};

class dmAsteroid : public dmLocation {
public:
    // A region without asteroids.
    struct Sphere {
        TVector<double> Position;
        double Radius = 0;
    };

    dmAsteroid()
        : dmLocation(LocationKind::Asteroid) {}

    TArray<Sphere> emptySpheres;
};
