/*
 * Collects what may get a mark on the display, and answers questions of place and name for such
 * objects. Search goes through the selected point, the live objects with their parts, and the
 * location's check points; each becomes a Candidate that Add drops when the planet hides it,
 * unless it is selected. The selection, the aimed part and the hiding of attackers are read once
 * at the start, so that one search judges all objects alike. The free functions below also serve
 * other code that needs the same view of an object.
 */
#include "player/surroundings.h"

#include "ai/wing.h"
#include "engine/core/string_table.h"
#include "engine/render/node.h"
#include "game/running_game.h"
#include "objects/location.h"
#include "objects/physics/model_tests.h"
#include "player/aimed_part.h"
#include "player/ship_tarn.h"
#include "stations/cruiser.h"
#include "world/location.h"
#include "world/selection.h"
#include "world/ship.h"
#include "world/station.h"
#include "world/world.h"

#include <algorithm>
#include <utility>

namespace {

// What the groups of targets are called, by their numbers.
const char* GetPartName(int group, const LiveObject& object, const dmLocationObject& record) {
    static constexpr const char* names[] = {"hud_part_engines",       "hud_part_generator",
                                            "hud_part_communication", "hud_part_shield",
                                            "hud_part_hangar",        "hud_part_turret"};
    // Places in the list above; the turret is last and stands in for every number without a name.
    constexpr int shield = 3, turret = 5;
    if (record.kind != ObjectKind::Station)
        return Localise(names[turret]);
    // Asked before the number is looked at, since a main gun would otherwise get the name of its
    // group.
    if (const auto* cruiser = dynamic_cast<const Cruiser*>(&object); cruiser && cruiser->IsMainGun(group))
        return Localise("hud_part_main_gun");
    if (group == shield && record.typeRecord && record.typeRecord->Name == "AsterShip")
        return Localise("hud_part_dome");
    // A group of -1 or 7 becomes a turret, so the list is never read outside its ends.
    return Localise(names[group >= 0 && group < turret ? group : turret]);
}

// Made for a single search: Run moves the result out of it.
class Search {
public:
    // Needs a player's ship. The fields are set in the order of their declaration, and player must
    // come before own and hidesAttackers, which read it.
    explicit Search(const RunningGame& game)
        : game(game)
        , player(*game.playerShip)
        , own(player.GetDescription())
        , selected(GetSelectedWorldObject())
        , location(game.starSystem ? game.starSystem->GetDescription() : nullptr)
        , aimedPart(GetAimedPart())
        , hidesAttackers(player.warnings.HidesAttackers()) {}

    std::vector<Candidate> Run() {
        AddPoint();
        for (std::uint32_t i = 0; i < AllCollection<LiveObject>::Array.Count(); ++i)
            if (LiveObject& object = *AllCollection<LiveObject>::Array[i]; object.GetDescription())
                AddObject(object, *object.GetDescription());
        AddCheckPoints();
        // A field isn't moved by itself on return; without this the whole list would be copied.
        return std::move(found);
    }

private:
    // All that have a side are against an outlaw.
    int GetSide(int hostility) const {
        // For a player whose own record is Enemy, a Friend becomes an Enemy and a Neutral stays
        // so. For all others the hostility is kept, within 0 to 2.
        return std::clamp(own && own->Hostility == Enemy && hostility != Neutral ? +Enemy : hostility, 0, 2);
    }

    void Add(Candidate candidate) {
        // Worked out here for every kind of candidate, so the callers needn't set it.
        candidate.mark.hidden = IsBehindPlanet(game, candidate.position);
        if (!candidate.mark.hidden || candidate.mark.selected)
            found.push_back(candidate);
    }

    void AddPoint() {
        const SelectedWorldPoint* point = GetSelectedWorldPoint();
        if (!point)
            return;
        Candidate candidate{point->position, point->radius, {}, nullptr};
        candidate.mark.side = GetSide(point->hostility);
        candidate.mark.marked = candidate.mark.selected = true;
        Add(candidate);
    }

    void AddObject(LiveObject& object, const dmLocationObject& record) {
        if (&record == own)
            return;
        // Comes before the test of the flags, so chosen parts of a station are marked even when
        // the station itself isn't.
        AddStationParts(object, record);
        if (record.flags == 0 && &record != selected)
            return;
        const auto [middle, radius] = FindFramedPlace(object);
        Candidate candidate{middle, radius, {}, dynamic_cast<const DynamicShip*>(&object)};
        Mark& mark = candidate.mark;
        mark.object = &object;
        mark.type = record.typeRecord;
        mark.side = GetSide(record.Hostility);
        mark.selected = &record == selected;
        mark.marked = mark.selected || (record.flags & dmLocationObject::SelectedBold);
        mark.attacks = player.warnings.IsAttacker(object);
        // Uses the side, not the record's hostility: for an outlaw nobody leads a waiting wing.
        mark.leads = mark.side == Friend && LeadsWaitingWing(object, record);
        mark.unseen = mark.attacks && hidesAttackers;
        // Must come before the mark passes to an aimed part below, or the ship's damage would be
        // lost.
        if (const auto* const ship = dynamic_cast<const Ship*>(&object); ship && mark.marked)
            mark.damage = std::min(ship->GetDamageRatio(), 1.0f);
        // A hidden attacker is left out, unless the player has selected it.
        if (mark.unseen && !mark.selected)
            return;
        const MultitargetObject* parts = mark.selected ? object.GetMultitarget() : nullptr;
        if (parts && aimedPart != MultitargetObject::None) {
            mark.marked = false; // the part is
            // Set after unseen was worked out, so it can't hide the selected object.
            mark.attacks = true;
            AddPart(object, record, aimedPart, Mark::ChosenPart);
        }
        Add(candidate);
    }

    static bool LeadsWaitingWing(const LiveObject& object, const dmLocationObject& record) {
        const auto* const ship = dynamic_cast<const dmShip*>(&record);
        const auto* const live =
            ship && ship->LeaderWaitPlayer ? dynamic_cast<const Ship*>(&object) : nullptr;
        return live && Wing::FindLedBy(*live);
    }

    void AddStationParts(LiveObject& object, const dmLocationObject& record) {
        const auto* station = dynamic_cast<const dmStation*>(&record);
        const MultitargetObject* parts = station ? object.GetMultitarget() : nullptr;
        // Parts are null for whatever isn't a station, which ends the loop before station is used.
        for (std::uint32_t i = 0; parts && i < station->SelectedSubsystems.Count(); ++i) {
            const int part = static_cast<int>(station->SelectedSubsystems[i]);
            // Skips numbers beyond the object's targets. The aimed part of the selected object is
            // left to AddObject, or it would be marked twice.
            if (part < parts->GetTargetCount() && !parts->GetTargetPoint(part).destroyed &&
                !(&record == selected && part == aimedPart))
                AddPart(object, record, part, Mark::StationPart);
        }
    }

    // The object must have targets; both callers check that. An aimed part may be destroyed
    // already and is then marked as such.
    void AddPart(LiveObject& object, const dmLocationObject& record, int part, Mark::Sort sort) {
        const MultitargetObject& parts = *object.GetMultitarget();
        const MultitargetObject::TargetPoint point = parts.GetTargetPoint(part);
        Candidate candidate{point.position, point.radius, {}, nullptr};
        Mark& mark = candidate.mark;
        mark.object = &object;
        mark.type = record.typeRecord;
        mark.side = GetSide(record.Hostility);
        mark.sort = sort;
        mark.partName = GetPartName(parts.GetTargetGroup(part), object, record);
        mark.destroyed = point.destroyed;
        mark.damage = point.damage;
        mark.turnedAway = IsTurnedAway(object, parts, part);
        Add(candidate);
    }

    // A shot at the part would meet another one of the object's.
    bool IsTurnedAway(const LiveObject& object, const MultitargetObject& parts, int part) const {
        // While the model is still being made there is nothing to hit, and the part counts as
        // facing the player.
        N5tNode* const model = object.IsInstantiating() ? nullptr : object.GetModelNode();
        RayHit hit;
        return model &&
               IntersectModel(object, *model, player.GetPosition(), parts.GetTargetPoint(part).position,
                              hit) &&
               !parts.IsPartStruckAt(part, hit.point);
    }

    void AddCheckPoints() {
        for (std::uint32_t i = 0; location && i < location->checkPoints.Count(); ++i) {
            Candidate candidate{location->checkPoints[i].Position, 0, {}, nullptr};
            candidate.mark.sort = Mark::CheckPoint;
            Add(candidate);
        }
    }

    const RunningGame& game;
    const ShipTarn& player;
    const dmLocationObject* const own;
    const dmLocationObject* const selected;
    const dmLocation* const location;
    const int aimedPart;
    const bool hidesAttackers;
    std::vector<Candidate> found;
};

} // namespace

std::vector<Candidate> FindCandidates(const RunningGame& game) { return Search(game).Run(); }

// Positions are measured from the planet's centre, so the line of sight is tested against a sphere
// round zero. Asteroids are no such sphere and hide nothing here.
bool IsBehindPlanet(const RunningGame& game, const TVector<double>& position) {
    const dmLocation* const location = game.starSystem ? game.starSystem->GetDescription() : nullptr;
    if (!location || location->kind == LocationKind::Asteroid)
        return false;
    // One metre less than the radius, so that a line that just grazes the ground stays clear.
    const double radius = game.starSystem->Radius() * 1000. - 1;
    const TVector<double> eye = game.playerShip->GetPosition(), way = position - eye;
    const double length = way.Length();
    // Eye and place are the same; the division below would be by zero.
    if (length <= 0)
        return false;
    // From 2 radii on one side to 2 on the other gives 8 / 16 = 0.5, the centre itself. From 10 to
    // 5 radii on the same side gives 50 / 25 = 2, cut to 1.
    const double nearest = std::clamp(-eye.DotWith(way) / (length * length), 0.0, 1.0); // to the centre
    // At 0 or 1 the point nearest to the centre is an end of the line, so the planet doesn't lie
    // between.
    return nearest > 0 && nearest < 1 && (eye + way * nearest).Length() < radius;
}

bool IsHighAbove(const RunningGame& game, const TVector<double>& position) {
    constexpr double high = 50000; // metres
    // Compares distances from the centre: with the player at 6,000,000 metres, something must be
    // beyond 6,050,000.
    return position.Length() > game.playerShip->GetPosition().Length() + high;
}

FramedPlace FindFramedPlace(const LiveObject& object) {
    const N5tNode* const model = object.IsInstantiating() ? nullptr : object.GetModelNode();
    if (!model)
        return {object.GetPosition(), object.GetRadius()};
    // The radius counts from the position, so it shrinks by the way to the middle: 50 with a
    // centre 20 away leaves 30.
    return {GetModelCentre(object, *model), object.GetRadius() - model->centre.Length()};
}

// A gate without a location, a world, a link or an object at the other end has no namesake.
const dmLocationObject* FindNamesake(const dmLocationObject& record) {
    if (record.kind != ObjectKind::Gate)
        return &record;
    const dmWorld* const world = record.location ? record.location->world : nullptr;
    const N5String* const exit = world ? world->FindGateLink(record.Name) : nullptr;
    return exit ? world->FindObject(*exit) : nullptr;
}

N5String GetShownName(const dmLocationObject& record) {
    const dmLocationObject* const named = FindNamesake(record);
    // A brand goes before the name.
    return !named ? N5String() : named->Brand.IsEmpty() ? named->Name : named->Brand;
}
