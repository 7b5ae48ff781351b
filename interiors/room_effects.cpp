/*
 * Builds the effects that can stand in a room, such as a torch, smoke or welding sparks, as
 * objects that the room updates and draws. The Make functions at the end are the way in; three of
 * them read their settings from a text through a ParamParser, which lives just until the object is
 * built and then reports the keys that nobody asked for. Flames, smoke and sparks advance by the
 * game's frame time. They draw only when flags are 0, so passes with a callback, such as the one
 * that measures depth, leave them out.
 */
#include "interiors/room_effects.h"

#include "effects/flame_particles.h"
#include "effects/mega_explosion.h"
#include "effects/puffs.h"
#include "effects/sparks.h"
#include "engine/render/model_cache.h"
#include "game/running_game.h"
#include "interiors/room.h"
#include "platform/log.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

// ---- Parameters

namespace {

std::string Trim(std::string_view text) {
    constexpr std::string_view blanks = " \t\r\n\f\v";
    const std::size_t from = text.find_first_not_of(blanks);
    // A text of nothing but blanks comes back as it is, not empty.
    return from == text.npos ? std::string(text)
                             : std::string(text.substr(from, text.find_last_not_of(blanks) - from + 1));
}

} // namespace

ParamParser::ParamParser(std::string_view text, char pairSeparator, char keySeparator)
    : text(text) {
    std::size_t start = 0;
    // end runs one step past the last character, so the last pair needs no separator after it.
    for (std::size_t end = 0; end <= text.size(); ++end) {
        if (end < text.size() && text[end] != pairSeparator)
            continue;
        const std::string_view pair = text.substr(start, end - start);
        // The last key separator splits the pair, so a value can't contain one.
        const std::size_t split = pair.rfind(keySeparator);
        if (split == pair.npos || split == 0)
            continue;
        // Both sides lose their outer blanks: 'radius=3; height = 2' gives radius with 3 and
        // height with 2.
        pairs.push_back({Trim(pair.substr(0, split)), Trim(pair.substr(split + 1))});
        start = end + 1;
    }
}

// Whatever hasn't been asked for by now is reported, which brings misspelt keys to light. All
// reading has to be done before the parser goes.
ParamParser::~ParamParser() {
    for (const Pair& pair : pairs)
        if (!pair.isRead)
            LogOnce("'" + text + "': nothing reads '" + pair.key + "'");
}

const std::string* ParamParser::Find(std::string_view key) const {
    // The first of two equal keys wins. The second is never marked as read, so the destructor
    // reports it.
    const auto found = std::ranges::find(pairs, key, &Pair::key);
    if (found == pairs.end())
        return nullptr;
    found->isRead = true;
    return &found->value;
}

float ParamParser::GetNumber(std::string_view key, float otherwise) const {
    const std::string* const value = Find(key);
    if (!value)
        return otherwise;
    char* end = nullptr;
    const double number = std::strtod(value->c_str(), &end);
    // The value must be a number to its end: '3m' is logged and gives 3, 'abc' is logged and gives
    // 0. The default is for a missing key only. An empty value needs its own test, because strtod
    // then stops at the closing zero, just as it does after a good number.
    if (value->empty() || *end)
        LogOnce("'" + text + "': '" + std::string(key) + "' should be a number");
    return static_cast<float>(number);
}

// ---- A torch

namespace {

class Torch final : public RoomObject {
public:
    // Radius and height are divided by 3, so radius=3 gives flames of radius 1. The member radius
    // has to stay declared before flames, which is built from it. planes is held at 0 or above,
    // since turning a negative float into an unsigned number is undefined.
    Torch(InteriorRoom& room, const N5String& name, const ParamParser& parameters)
        : RoomObject(room, name)
        , radius(parameters.GetNumber("radius", 1) / 3)
        , flames({}, {0, 0, 1}, radius, radius, parameters.GetNumber("height", 1) / 3,
                 static_cast<unsigned>(std::max(parameters.GetNumber("planes", 10), 0.f))) {
        flames.look.roomScale = true;
        flames.look.smoke = parameters.GetNumber("smoke", 1) != 0;
        flames.look.speed = 2;
        flames.look.footprint = 0.5f;
        flames.look.pullBack = 0;
        flames.look.width = flames.look.length = 1;
        flames.look.density = 1;
        flames.look.sparkSize = 0.35f; // a ship's are as large as a torch
        flames.look.smokeTexture =
            ModelCache::Instance().GetTextureCache().GetAs("Resources\\smokeRoom.tga", 0, 1, "./");
        flames.LayOut();
    }
    void Update() override {
        flames.intensity = 1;
        flames.Update(room.game.clock.frameTime, {}, {}, {});
    }
    void Draw(DWORD flags, DrawExtra) override {
        if (flags == 0)
            flames.Render();
    }

private:
    const float radius;
    FlameParticles flames;
};

// Starts with the room and leaves it at once; what it started goes on by itself.
class RoomExplosion final : public RoomObject {
public:
    RoomExplosion(InteriorRoom& room, const N5String& name, const ParamParser& parameters)
        : RoomObject(room, name) {
        // The place comes from the parameters, because the explosion starts in the constructor,
        // before anybody can move the object.
        const TVector<double> place{parameters.GetNumber("x", 0), parameters.GetNumber("y", 0),
                                    parameters.GetNumber("z", 0)};
        MegaExplosion::Start(room.game, place, parameters.GetNumber("size", 1), {}, 0, true);
    }
    void Update() override { isOver = true; }
    void Draw(DWORD, DrawExtra) override {}
};

class RoomSmoke final : public RoomObject {
public:
    // The ten numbers in the first braces are told apart by their order alone, so swapping two
    // lines swaps their meaning without an error. Each has a default, so an empty text is enough.
    // The texture's name points into the parser, which outlasts this constructor but not the
    // object.
    RoomSmoke(InteriorRoom& room, const N5String& name, const ParamParser& parameters)
        : RoomObject(room, name)
        , smoke(PuffCloud::Smoke,
                {parameters.GetNumber("life", 8), parameters.GetNumber("velocity", 1),
                 parameters.GetNumber("size", 1), parameters.GetNumber("angVelocity", 0.4f),
                 parameters.GetNumber("radius", 1), parameters.GetNumber("angle", 15),
                 parameters.GetNumber("velocityRange", 0.1f), parameters.GetNumber("windPower", 0.1f),
                 parameters.GetNumber("windCoef", 100), parameters.GetNumber("windChange", 100)},
                {{},
                 {parameters.GetNumber("axisx", 0), parameters.GetNumber("axisy", 0),
                  parameters.GetNumber("axisz", 1)}},
                parameters.GetNumber("freq", 1),
                parameters.Find("texture") ? parameters.Find("texture")->c_str() : "Resources/geyser00.tga") {
    }
    void Update() override { smoke.Update(room.game.clock.frameTime); }
    void Draw(DWORD flags, DrawExtra) override {
        if (flags == 0)
            smoke.Render();
    }

private:
    PuffEmitter smoke;
};

// Somebody works here: sparks for about a second, then a pause.
class WeldingObject final : public RoomObject {
public:
    WeldingObject(InteriorRoom& room, const N5String& name, const N5String& direction)
        : RoomObject(room, name) {
        N5mVector way;
        // A blank in the format matches any number of blanks, or none, so 'vector(0,0,1)' and
        // 'vector( 0 , 0 , 1 )' are read alike.
        std::sscanf(direction.CharPtr(), "vector( %f , %f , %f )", &way.x, &way.y, &way.z);
        // A direction without length can't be normalised; the sparks then go straight up.
        axis = way.Length() > 0 ? Normalized(way) : N5mVector{0, 0, 1};
    }
    void Update() override {
        constexpr float work = 1, pause = 2, betweenBursts = 0.1f; // seconds
        const float time = room.game.clock.frameTime;
        // Done in pauses too, so that sparks already flying burn out instead of freezing.
        std::erase_if(bursts, [time](SparkBurst& burst) { return !burst.Advance(time); });
        if ((phaseLeft -= time) <= 0) {
            works = !works;
            // Lengths vary so that the rhythm doesn't look mechanical: at a random value of 0.5
            // the work lasts 1.1 seconds and the pause 2.2.
            phaseLeft = (works ? work : pause) * (1 + 0.2f * SignedRandom());
        }
        untilBurst -= time;
        if (!works || untilBurst > 0)
            return;
        // What the last wait overshot is taken off the next: at -0.01 it becomes 0.09. The
        // overshoot counts for one frame at most, as untilBurst goes on falling through a pause:
        // with frames of 0.03 seconds, -2 gives 0.07 and not a burst in every frame to catch up.
        untilBurst = std::max(untilBurst, -time) + betweenBursts; // at any rate as many in a second
        bursts.emplace_back(SparkBurst::Kind{0.75f, 10, 0.04f, 0.05f}, axis, N5mVector{0, 0, 1},
                            N5mVector{0, 0, -9.8f});
    }
    void Draw(DWORD flags, DrawExtra) override {
        if (flags != 0 || bursts.empty())
            return;
        N5mMatrix turn, upright;
        orientation.ToMatrix(turn);
        // Undoes the object's turn for as long as placed lives, that is until the streaks are
        // drawn. The axis is therefore a direction of the room, too, and doesn't turn with the
        // object.
        const WorldPlace placed(N5mMatrix::Inverse(upright, turn)); // sparks fall, however it is turned
        std::vector<Streak> streaks;
        for (const SparkBurst& burst : bursts)
            burst.Collect(streaks);
        pen.Draw(streaks, {1, 0.9f, 0.65f, 1});
    }

private:
    const StreakPen pen{"Resources\\welding.tga"};
    N5mVector axis;
    std::vector<SparkBurst> bursts;
    bool works = false;
    // Both start at 0, so the first update begins a phase of work and sends off a burst at once.
    float phaseLeft = 0, untilBurst = 0; // seconds
};

class AnimatableObject final : public ModelObject {
public:
    using ModelObject::ModelObject;
    // The flag is added to those of the caller, so it holds in the plain draw and in the passes
    // with a callback alike.
    void Draw(DWORD flags, DrawExtra extra) override { ModelObject::Draw(flags | DrawUnculled, extra); }
    N5tScene* GetAnimatedScene() override { return &scene; }
};

} // namespace

std::unique_ptr<RoomObject> MakeTorch(InteriorRoom& room, const N5String& name, const N5String& parameters) {
    // The parser is a temporary that lasts to the end of this statement: the torch has read all
    // its keys before the destructor looks for unread ones.
    return std::make_unique<Torch>(room, name, ParamParser(parameters, ';', '='));
}
std::unique_ptr<RoomObject> MakeRoomExplosion(InteriorRoom& room, const N5String& name,
                                              const N5String& parameters) {
    return std::make_unique<RoomExplosion>(room, name, ParamParser(parameters, ';', '='));
}
std::unique_ptr<RoomObject> MakeRoomSmoke(InteriorRoom& room, const N5String& name,
                                          const N5String& parameters) {
    return std::make_unique<RoomSmoke>(room, name, ParamParser(parameters, ';', '='));
}
std::unique_ptr<RoomObject> MakeWelding(InteriorRoom& room, const N5String& name, const N5String& direction) {
    // direction is one vector written as text, not a list of keys, so no parser is needed.
    return std::make_unique<WeldingObject>(room, name, direction);
}
std::unique_ptr<RoomObject> MakeAnimatableObject(InteriorRoom& room, const N5String& name,
                                                 const N5String& model) {
    return std::make_unique<AnimatableObject>(room, name, model);
}
