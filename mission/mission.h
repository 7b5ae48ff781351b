#pragma once

#include "engine/core/text.h"
#include "engine/script/handle.h"
#include "mission/live_objects.h"
#include "objects/meteor_shower.h"
#include "objects/scenario_tasks.h"
#include "ships/film_view.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class CharactersEnum;
class dmLocationObject;
class dmWorld;
class RunningGame;
class Voice;

// What the player is to do.
struct MissionTask {
    enum State { Active, Done, Failed };
    N5String text;
    bool primary = true;
    bool visible = true;
    State state = Active;

    bool IsOpen() const { return visible && state == Active; }
};

// What a script asks of a place before the player is there: a statement that waits for him.
struct Errand {
    std::string statement;
    enum Reach { Room, Location, Player } reach; // what it is about: it is void once he isn't sent there
};

// Where a script sends the player. The next frame takes him there.
struct PlayerJump {
    std::string location;
    TVector<double> position; // metres from its centre
    bool onGround = false;
    std::string arriveIn{}; // an object that can be entered
    std::vector<Errand> errands{};
    dmLocationObject* FindHost(const dmWorld& world) const; // in which he arrives; null in space
    void Write(Storage& storage) const;
};

// The story of a running game, as its scripts tell it. docs/missions.md says how they do.
class Mission : public WeakTarget {
public:
    explicit Mission(RunningGame& game);
    ~Mission();

    // Once, when the world has been read: runs the file that the global StartupMission names, if there is
    // one.
    void Start();
    void RunFile(const N5String& file);
    void Update(float time); // seconds since the last frame

    // As a script that follows the world's in a saved game.
    void WriteSave(Storage& storage) const;

    std::uint32_t FindFreeTimeoutId() const;

    enum class News { Added, Done, Failed };
    void Tell(News news); // to the player, once a frame each

    RunningGame& game;
    const std::unique_ptr<CharactersEnum> characters;
    LiveObjects objects;
    ScenarioTasks tasks;

    N5String title; // "Mission 3 (The Storm)"
    N5String description;
    std::vector<MissionTask> goals;
    struct Gauge {
        N5String name;
        float part; // 1 is all of it
    };
    std::vector<Gauge> gauges; // what the player sees all the time
    void ShowGauge(const N5String& name, std::optional<float> part);
    N5String playerDescription;
    std::vector<N5String> log; // what the player may read again
    MeteorShower meteors;
    const N5cHandle animations; // a table that scripts share

    void SendPlayer(PlayerJump jump);
    PlayerJump* FindJump(); // scripts find him there at once; null when his ship is lost: he stays
    void RunOnceThere(Errand errand);
    void DropErrands(const std::string& start); // whose statements begin so
    void RunErrands(const PlayerJump& jump);    // with the next update, each by itself
    std::optional<PlayerJump> pendingJump;

    // The camera of the film that a script shows; nothing when there is none.
    std::optional<FilmCamera> film;
    void KeepFilming(); // also from another ship of the player

    N5String sosCharacter; // whom the player calls in need
    bool installEquipment = false;

    float PlaySound(const N5String& file); // seconds until its end

private:
    std::vector<std::unique_ptr<Voice>> sounds;

    // Those whose functions and handlers are in use: a saved game declares them again.
    std::vector<std::string> GetFiles() const;
    std::vector<std::string> savedFiles; // of the saved game
    std::size_t filesBefore = 0;         // how many had run before the mission began
    double clock = 0;
    bool told[3] = {};
};
