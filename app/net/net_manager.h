#pragma once

#include "app/net/net_ship.h"
#include "game/net/task_manager.h"

#include <map>
#include <memory>
#include <vector>

class GameApp;

// What the others in a session tell the game, and what the game tells them of its ships.
class TarnNetManager final : public N5nTaskManager {
public:
    explicit TarnNetManager(GameApp& game);
    ~TarnNetManager() override;

    // Once a frame: shares the ships of this machine, and shows those of the others in the player's location.
    void Update();

    void Forget(std::int32_t id) { foreign.erase(id); } // a ship of another machine
    void TakeOwnShipsOut() { own.clear(); }             // until the next update

    bool hasEnded = false; // the session: it can't be closed while it is being polled

    // Objects by names that mean the same on all machines. Empty and null for none.
    std::string GetName(const LiveObject* object) const;
    LiveObject* FindByName(const std::string& name) const;

protected:
    bool ProcessTask(const N5nTask& task) override;

private:
    void Hear(std::span<const BYTE> message);
    void ShowLine(std::span<const BYTE> message) const;
    void Announce(const ShipAnnouncement& ship);
    void Leave(std::int32_t id, bool explodes);
    void LeaveAll(std::int32_t block);

    void ShareTime();
    void FollowTime(double seconds) const;
    void ShareLostAsteroids();
    void Remove(const LostAsteroids& lost) const;
    void ShareShips();
    void ShowShips();
    NetShip* MakeShip(const ShipAnnouncement& ship);

    struct Foreign {
        ShipAnnouncement news;
        LiveObjectPointer ship; // null while it is elsewhere
    };
    static void Rearm(Foreign& ship, const ShipAnnouncement& news);
    GameApp& game;
    double toldAt = 0, toldTime = 0; // the host's clock when the others last heard the world's time, and that
    double nextNews = 0;             // when the others hear again which asteroids are gone
    std::vector<std::unique_ptr<SharedShip>> own;
    std::map<std::int32_t, Foreign> foreign;
};
