/*
 * Shows scripts the world's objects, landing sites and check points. The first two share
 * N5cWorldList, which runs through the locations and leaves it to Objects or BasePoints to count,
 * name and wrap what a location has. Check points have values of their own that can be moved and
 * removed, and a small set of functions to add, find and clear them. The values hold weak
 * references, so they can outlive the world, a location or a point and then answer with a failure,
 * a count of 0 or false.
 */
#include "engine/script/storage.h"
#include "game/running_game.h"
#include "mission/mission.h"
#include "scriptapi/scenario_functions.h"
#include "scriptapi/world_object.h"
#include "world/location.h"
#include "world/location_object.h"
#include "world/location_system.h"
#include "world/position.h"
#include "world/world.h"

// What a script can count, walk through and look up in the whole world: its objects, its landing sites and
// the check points of its locations.

namespace {

// This order, system by system and location by location, is what gives the elements of a list
// their numbers. It can't be left early, so whoever searches must remember that he has found
// something.
template <class Do>
void ForEachLocation(const dmWorld& world, Do act) {
    for (const dmLocationSystem& system : world.systems)
        for (dmLocation& location : system.locations)
            act(location);
}

// A list whose elements have names and numbers. Contents says what is in it.
template <class Contents>
class N5cWorldList final : public N5cResource {
public:
    explicit N5cWorldList(WeakReference<dmWorld> world)
        : world(std::move(world)) {}

    // Counted anew at each call, so it follows whatever comes into the world or leaves it. Without
    // a world it is 0.
    std::uint32_t Count() override {
        std::uint32_t count = 0;
        if (world)
            ForEachLocation(*world, [&](dmLocation& location) { count += Contents::Count(location); });
        return count;
    }
    ScriptResult GetAt(std::uint32_t index, N5cHandle& key, N5cHandle& value) override {
        return Find(index, key, value);
    }
    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool) override {
        const N5cHandle handle(key.Value(), true);
        N5cHandle name;
        // This word is taken before names are looked up, so an element called "count" can be had
        // by its number but not by its name.
        if (handle.GetString() == "count") {
            value = ScriptNumber(Count());
            return ScriptResult::Success;
        }
        // The type of the key decides, not its look: the text "3" is searched for as a name, the
        // number 3 as a place in the list.
        return handle.As<N5cString>()
                   ? Find(handle.GetString(), name, value)
                   : Find(static_cast<std::uint32_t>(WholeNumber(handle.GetNumber())), name, value);
    }
    N5cHandle Clone() override { return N5cHandle::New<N5cWorldList>(world); }

private:
    // The index runs through the whole world and is made smaller by the count of each location
    // passed. With 3, 2 and 4 elements, index 4 becomes 1 after the first location and gives the
    // second element of the second one.
    ScriptResult Find(std::uint32_t index, N5cHandle& name, N5cHandle& value) const {
        bool found = false;
        if (world)
            ForEachLocation(*world, [&](dmLocation& location) {
                const std::uint32_t count = Contents::Count(location);
                if (!found && index < count) {
                    name = ScriptText(Contents::GetName(location, index));
                    value = Contents::MakeValue(location, index);
                    found = true;
                }
                // Until something is found the index is at least count here, so the unsigned
                // subtraction can't fall below zero. After that it stays as it is.
                index -= found ? 0 : count;
            });
        return found ? ScriptResult::Success : ScriptResult::InvalidIndex;
    }
    // Where several elements share a name, the first in the order of ForEachLocation is given. The
    // name isn't handed back, as the caller has it already.
    ScriptResult Find(const N5String& wanted, N5cHandle&, N5cHandle& value) const {
        bool found = false;
        if (world)
            ForEachLocation(*world, [&](dmLocation& location) {
                for (std::uint32_t i = 0; !found && i < Contents::Count(location); ++i)
                    if (Contents::GetName(location, i) == wanted) {
                        value = Contents::MakeValue(location, i);
                        found = true;
                    }
            });
        return found ? ScriptResult::Success : ScriptResult::InvalidIndex;
    }

    const WeakReference<dmWorld> world;
};

struct Objects {
    static std::uint32_t Count(const dmLocation& location) { return location.GetObjectCount(); }
    static const N5String& GetName(const dmLocation& location, std::uint32_t index) {
        return location.GetObject(index)->Name;
    }
    static N5cHandle MakeValue(const dmLocation& location, std::uint32_t index) {
        return N5cHandle::New<ObjectMetatable>(location.GetObject(index));
    }
};

struct BasePoints {
    static std::uint32_t Count(const dmLocation& location) { return location.GetBasePointCount(); }
    static const N5String& GetName(const dmLocation& location, std::uint32_t index) {
        return location.GetBasePoint(index)->Name;
    }
    static N5cHandle MakeValue(const dmLocation& location, std::uint32_t index) {
        // A landing site is fixed to the ground, so the turn of the ground is taken from its
        // longitude, and its altitude is counted from the centre: with a radius of 6000 and an
        // altitude of 10 it lies 6010 away. The vector holds for the moment of the call and
        // doesn't turn with the ground afterwards.
        const dmLocation::BasePoint& point = *location.GetBasePoint(index);
        return N5cHandle::New<N5cVector>(SphericalPosition{
            point.Latitude, point.Longitude - location.GetGroundTurn(), point.Altitude + location.GetRadius()}
                                             .ToPoint());
    }
};

// ---- Check points

struct CheckPointOwner {
    WeakReference<dmLocation> location;
    WeakReference<dmLocation::CheckPoint> point;

    // Looked up each time instead of being kept, because adding, removing and clearing change the
    // list behind the value's back. It is -1 when the location or the point has gone, or when the
    // point is no longer in the list; the members below take that as their sign to refuse.
    int GetIndex() const { return location && point ? location->checkPoints.IndexOf(point.Get()) : -1; }
};

ScriptResult ReadPosition(CheckPointOwner& owner, N5cHandle& value) {
    if (owner.GetIndex() < 0)
        return ScriptResult::InvalidIndex;
    value = N5cHandle::New<N5cVector>(owner.point->Position);
    return ScriptResult::Success;
}

// Both the point and the value are checked before anything is written, so a refused assignment
// leaves the position alone.
ScriptResult WritePosition(CheckPointOwner& owner, N5cResource& value) {
    const N5cVector* const vector = ScriptValueAsVector(&value);
    if (owner.GetIndex() < 0 || !vector)
        return ScriptResult::InvalidAssignment;
    owner.point->Position = vector->vector;
    return ScriptResult::Success;
}

ScriptResult ReadState(CheckPointOwner& owner, N5cHandle& value) {
    value = ScriptText("normal");
    return owner.GetIndex() < 0 ? ScriptResult::InvalidIndex : ScriptResult::Success;
}

// No word but "normal" is accepted; another one is refused and State is left alone.
ScriptResult WriteState(CheckPointOwner& owner, N5cResource& value) {
    if (owner.GetIndex() < 0 || N5cHandle(&value, true).GetString() != "normal")
        return ScriptResult::InvalidAssignment;
    owner.point->State = dmLocation::CheckPoint::Normal;
    return ScriptResult::Success;
}

// Other values that stand for the same point turn false with this, since GetIndex no longer finds
// it. A second removal is refused as an invalid call.
ScriptResult RemoveCheckPoint(CheckPointOwner& owner, N5cList&, N5cHandle&) {
    const int index = owner.GetIndex();
    if (index < 0)
        return ScriptResult::InvalidCall;
    owner.location->checkPoints.RemoveAt(static_cast<std::uint32_t>(index));
    return ScriptResult::Success;
}

constexpr ScriptMember<CheckPointOwner> CheckPointMembers[] = {
    {.name = "position", .read = ReadPosition, .write = WritePosition},
    {.name = "state", .read = ReadState, .write = WriteState},
    {.name = "remove", .call = RemoveCheckPoint},
};

class N5cCheckPoint final : public N5cBoundObject<CheckPointOwner>, public N5cStorable {
public:
    explicit N5cCheckPoint(CheckPointOwner owner)
        : N5cBoundObject(std::move(owner), CheckPointMembers) {}

    bool IsTrue() override { return owner.GetIndex() >= 0; }
    N5cHandle Clone() override { return N5cHandle::New<N5cCheckPoint>(owner); }
    // The order of the parts is the one that find below expects: first the location's name, then
    // the index. As the index is that of this moment, the text leads back to the same point as
    // long as the location's list is the same when it is run.
    void Store(Storage& storage) override {
        if (IsTrue())
            storage.WriteText("scenario.checkpoints.find(")
                .WriteQuoted(owner.location->Name.View(), '"', true)
                .Printf(",%i)", owner.GetIndex());
        else
            storage.WriteText("nil");
    }
};

// The index must be below the location's count; nothing checks it here. Both callers see to that.
N5cHandle MakeCheckPoint(dmLocation& location, std::uint32_t index) {
    return N5cHandle::New<N5cCheckPoint>(CheckPointOwner{&location, &location.checkPoints[index]});
}

constexpr ScenarioMember CheckPointsMembers[] = {
    {.name = "add", .call = CallLive<[](Mission& mission, const CallArguments& arguments) {
                        constexpr char function[] = "checkpoints.add";
                        const TVector<double>& position = arguments.NeedVector(0, function);
                        dmLocation& location = arguments.Has(1)
                                                   ? NeedLocation(mission, arguments, 1, function)
                                                   : NeedPlayerLocation(mission);
                        // Added after the position and the location have been read, so an argument
                        // that is refused leaves no empty point behind. The new point is the last
                        // one, hence Count() - 1.
                        location.checkPoints.Add().Position = position;
                        return MakeCheckPoint(location, location.checkPoints.Count() - 1);
                    }>},
    {.name = "find",
     .call = CallLive<[](Mission& mission, const CallArguments& arguments) -> std::optional<N5cHandle> {
         dmLocation& location = NeedLocation(mission, arguments, 0, "checkpoints.find");
         const auto index = static_cast<std::uint32_t>(arguments.Integer(1));
         // A negative index is refused here as well: -1 has become 4294967295 by the cast.
         if (index >= location.checkPoints.Count())
             return {};
         return MakeCheckPoint(location, index);
     }>},
    {.name = "clear", .call = CallLive<[](Mission& mission, const CallArguments& arguments) {
                          // Without an argument the check points of the whole world go, not just
                          // those where the player is.
                          if (arguments.Has(0))
                              NeedLocation(mission, arguments, 0, "checkpoints.clear").checkPoints.Clear();
                          else
                              ForEachLocation(*mission.game.world,
                                              [](dmLocation& location) { location.checkPoints.Clear(); });
                          return N5cHandle();
                      }>},
};

} // namespace

N5cHandle MakeObjectsValue(Mission& mission) {
    return N5cHandle::New<N5cWorldList<Objects>>(mission.game.world.get());
}
N5cHandle MakeBasesValue(Mission& mission) {
    return N5cHandle::New<N5cWorldList<BasePoints>>(mission.game.world.get());
}
N5cHandle MakeCheckPointsValue(Mission& mission) {
    return N5cHandle::New<N5cBoundObject<MissionReference>>(&mission, CheckPointsMembers);
}
