#pragma once

#include "engine/core/quaternion.h"
#include "engine/core/vector.h"
#include "game/net/packet.h"
#include "platform/types.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

// What machines tell each other about their ships. Each message begins with its kind. Whatever arrives is
// checked when it is read: nothing comes back from one that is cut, too long or has impossible numbers.
//
// Names refer to objects that are the same on all machines. Ships of the session have none in common and are
// called by their numbers there: see TarnNetManager::GetName.

// ---- User data

// A ship has come. Its number follows it through the session.
struct ShipAnnouncement {
    static constexpr DWORD Kind = 2;

    struct Slot {
        std::int32_t port = 0;
        std::string weapon;
        bool enabled = true;
        std::int32_t missiles = 0;
        bool masked = true;

        bool operator==(const Slot&) const = default;
    };
    std::int32_t id = 0, system = 0, location = 0, hostility = 0;
    std::string name, model;
    std::int32_t asteroid = -1;
    bool connected = false; // somebody has just come into the session; else it is back
    TVector<double> position;
    N5mQuaternion orientation;
    std::string owner; // who flies it; empty for nobody
    std::vector<Slot> weapons;

    std::vector<BYTE> Write() const;
    static std::optional<ShipAnnouncement> Read(std::span<const BYTE> message);
};

// A ship has gone: to another location when it is named, else it has exploded.
struct ShipDeparture {
    static constexpr DWORD Kind = 3;

    std::int32_t id = 0;
    std::string location;

    std::vector<BYTE> Write() const;
    static std::optional<ShipDeparture> Read(std::span<const BYTE> message);
};

// How late it is in a player's world. Asteroids turn by it.
struct WorldTime {
    static constexpr DWORD Kind = 6;

    double seconds = 0;

    std::vector<BYTE> Write() const;
    static std::optional<WorldTime> Read(std::span<const BYTE> message);
};

// What has been destroyed of the asteroids of a place.
struct LostAsteroids {
    static constexpr DWORD Kind = 7;
    static constexpr std::size_t Most = 500;

    struct Asteroid { // as its field calls it
        bool special = false;
        std::array<std::int32_t, 3> cell{};
        std::int32_t index = 0;
    };
    std::vector<Asteroid> asteroids;
    std::string place;

    std::vector<BYTE> Write() const;
    static std::optional<LostAsteroids> Read(std::span<const BYTE> message);
};

// ---- From a ship to those that show it

struct ShipState {
    static constexpr DWORD Kind = 3;

    TVector<double> position;
    N5mQuaternion orientation;
    float orbitalThrust = 0, planetaryThrust = 0;
    float shieldGlow = 0; // after a hit
    float engineGlow = 0;
    float gear = 0; // 0 down, 1 up
    N5mVector velocity;
    std::array<float, 10> flames{}; // of the manoeuvre engines, 0 to 1
    bool burns = false;

    std::vector<BYTE> Write() const;
    static std::optional<ShipState> Read(std::span<const BYTE> message);
};

// How damaged its nodes are, in their order: 1 destroyed, more than that is the hull's.
struct ShipDamage {
    static constexpr DWORD Kind = 6;

    std::vector<float> nodes;

    std::vector<BYTE> Write() const;
    static std::optional<ShipDamage> Read(std::span<const BYTE> message);
};

// It has exploded.
struct ShipEnd {
    static constexpr DWORD Kind = 8;

    std::string destroyer; // its name, or nothing

    std::vector<BYTE> Write() const;
    static std::optional<ShipEnd> Read(std::span<const BYTE> message);
};

struct ShipShot {
    static constexpr DWORD Kind = 9;

    std::int32_t weapon = 0; // its place in the ship's set
    TVector<double> point;
    std::int32_t part = -1;
    std::string target;       // its name, or nothing
    std::uint32_t number = 0; // of the weapon's shots

    std::vector<BYTE> Write() const;
    static std::optional<ShipShot> Read(std::span<const BYTE> message);
};

// ---- To a ship, from those that show it

// Somebody has rammed it.
struct ShipKill {
    static constexpr DWORD Kind = 10;

    std::vector<BYTE> Write() const;
    static std::optional<ShipKill> Read(std::span<const BYTE> message);
};

struct ShipHit {
    static constexpr DWORD Kind = 4;

    N5mVector point; // in the ship's own frame
    float damage = 0, energyShare = 0;
    std::string attacker; // its name, or nothing

    std::vector<BYTE> Write() const;
    static std::optional<ShipHit> Read(std::span<const BYTE> message);
};

// ---- In both directions

// One of its rockets is gone: it has struck something, or somebody has shot it.
struct ShipRocketEnd {
    static constexpr DWORD Kind = 11;

    std::int32_t weapon = 0; // its place in the ship's set
    std::uint32_t shot = 0;  // the number of the shot

    std::vector<BYTE> Write() const;
    static std::optional<ShipRocketEnd> Read(std::span<const BYTE> message);
};

// The number of the ship in whose name this is said, when only the machine that flies it may say it.
std::optional<std::int32_t> FindSpeaker(const N5nRecord& record);
