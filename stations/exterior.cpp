/*
 * Handles the outside of a station: the check points and exits read from its ini file, the line of
 * ships waiting for the dock, and the beacons that mark the way in. The record gives the file
 * name, loading then fills the lists, and until that is done the getters return empty ones. Check
 * points are kept from the outermost to the dock, and the way out, the entry and the beacons all
 * rely on that order. One ship at a time holds the way; the others must keep asking or they lose
 * their place.
 */
#include "engine/core/ini_cache.h"
#include "engine/render/device.h"
#include "engine/render/node.h"
#include "engine/render/resource_cache.h"
#include "objects/game_scene.h"
#include "objects/object_loading.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/model_tests.h"
#include "ships/ship.h"
#include "ships/ship_docking.h"
#include "stations/station_kinds.h"
#include "world/location_system.h"
#include "world/station.h"
#include "world/station_info.h"
#include "world/world.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <string>

Exterior::Exterior(GameScene& game)
    : ArtificialObject(game)
    , SolidBody(static_cast<ArtificialObject&>(*this)) {}

Exterior::~Exterior() {
    LeaveList();
    Unload();
}

// ---- Where ships go

// The loader writes them.
const std::vector<Exterior::CheckPoint>& Exterior::GetCheckPoints() const {
    static const std::vector<CheckPoint> none;
    return IsLoaded() ? checkPoints : none;
}

const std::vector<Exterior::Exit>& Exterior::GetExits() const {
    static const std::vector<Exit> none;
    return IsLoaded() ? exits : none;
}

TVector<double> Exterior::ToLocation(const N5mVector& place) const {
    return GetPosition() + Widen(ToWorld(GetOrientation(), place));
}

N5mVector Exterior::GetWayOut() const {
    const auto& points = GetCheckPoints();
    // Needs at least one check point, so the station must be loaded. The direction runs from the
    // second point to the outermost; with a single point it runs from the station's centre to that
    // point.
    return WithLength(points.size() > 1 ? points[0].position - points[1].position : points[0].position, 1);
}

// The entry lies 300 beyond the outermost check point.
N5mVector Exterior::GetEntry() const { return GetCheckPoints()[0].position + GetWayOut() * 300; }

N5mVector Exterior::FindBerth(const LiveObject& ship) const {
    constexpr int count = 10;
    constexpr float aside = 800, room = 300;
    const N5mVector out = GetWayOut();
    // The small second product keeps the result from vanishing when the way out runs along the y
    // axis. The first product is then zero, and the second gives {0, 0, 0.01}, which is stretched
    // to 800.
    const N5mVector right = WithLength(Cross({0, 1, 0}, out) + Cross({0.01f, 0, 0}, out), aside);
    N5mVector best;
    double least = std::numeric_limits<double>::infinity();
    for (int i = 0; i < count; ++i) {
        // Ten berths, 36 degrees apart, stand on a circle round the entry, at right angles to the
        // way out. Neighbours are about 494 apart, so a ship in the middle of one does not block
        // the next.
        const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / count;
        const N5mVector berth = GetEntry() + right * std::cos(angle) + Cross(out, right) * std::sin(angle);
        const TVector<double> place = ToLocation(berth);
        const bool isTaken = std::ranges::any_of(AllCollection<DynamicShip>::Array, [&](const auto* other) {
            return other != &ship && (other->GetPosition() - place).Length() < room;
        });
        // A taken berth is made very distant instead of being left out, so when all are taken the
        // nearest one is still returned.
        const double distance = (ship.GetPosition() - place).Length() + (isTaken ? 1e6 : 0);
        if (distance < least) {
            least = distance;
            best = berth;
        }
    }
    return best;
}

float Exterior::MeasureNearness(const N5mVector& place) const {
    // Without a usable ovaloid nothing is near. This also keeps the divisions below away from
    // zero.
    if (!IsLoaded() || std::min({ovaloidRadii.x, ovaloidRadii.y, ovaloidRadii.z}) < 0.01f)
        return std::numeric_limits<float>::infinity();
    const N5mVector away = place - ovaloidCentre;
    const N5mVector part{away.x / ovaloidRadii.x, away.y / ovaloidRadii.y, away.z / ovaloidRadii.z};
    // The result is squared: 1 on the ovaloid's surface, less inside. With a radius of 100 along
    // x, a place 200 from the centre on that axis gives 4.
    return part.LengthSquared();
}

// ---- Its hull

bool Exterior::Surrounds(const TVector<double>& place) const {
    N5tNode* const model = IsInstantiating() ? nullptr : GetModelNode();
    return model && IsInsideModel(*this, *model, place);
}

bool Exterior::CollidesWith(PhysicalObject& object) {
    auto* const ship = dynamic_cast<Ship*>(&object);
    // A ship whose docking places it within this station passes through the hull; everything else
    // collides.
    return !ship || !ship->GetDocking().IsWithin(*this);
}

// Pilots fly round it, but not so widely that they miss what they have to reach there.
bool Exterior::TestSphere(const Sweep& sweep, SweepHit& hit) {
    // The second test works on the hit that the first one fills in, so the order matters.
    return SolidBody::TestSphere(sweep, hit) && KeepPointsClear(sweep, hit);
}

// ---- Whom it lets in

bool Exterior::StillAsks(const Guest& guest) const {
    constexpr double patience = 2; // seconds
    // A guest drops out when its ship is gone or has not asked for 2 seconds of game time, so
    // nobody has to sign off.
    return !guest.ship.IsNull() && game.clock.gameTime - guest.asked < patience;
}

bool Exterior::IsAwaited() const {
    return std::ranges::any_of(guests, [this](const Guest& guest) { return StillAsks(guest); });
}

// Returns 0 when the ship may go in, otherwise its place in the line, counted from 1.
int Exterior::AskForWay(LiveObject& ship, float waited) {
    // The ship's old entry goes first, so that it is not counted as standing before itself. Lapsed
    // guests go next, or they would hold up the line.
    const bool asksAgain = std::erase_if(guests, [&](const Guest& guest) { return guest.ship == &ship; }) > 0;
    std::erase_if(guests, [this](const Guest& guest) { return !StillAsks(guest); });
    if (dockingShip == &ship)
        return 0;
    // The line is kept with the longest wait first. If 50, 30 and 10 are waiting and a ship comes
    // with 40, it goes in before the 30, and the answer is 2. With equal waits the newcomer stands
    // behind.
    const auto place =
        std::ranges::find_if(guests, [&](const Guest& guest) { return guest.waited < waited; });
    const int before = static_cast<int>(place - guests.begin());
    // Not at once: after a saved game others, who have waited longer, ask in the same frame.
    if (before == 0 && asksAgain && dockingShip.IsNull()) {
        // The ship is not put back in the line; from now on the test above answers it with 0 until
        // it leaves the way.
        dockingShip = &ship;
        return 0;
    }
    guests.insert(place, {&ship, waited, game.clock.gameTime});
    return before + 1;
}

void Exterior::LeaveWay(const LiveObject& ship) {
    // Only the ship that holds the way can give it up, so a call for another one changes nothing.
    if (dockingShip != &ship)
        return;
    dockingShip = {};
    // No beacon is marked as the next one any more.
    nextCheckPoint = NoCheckPoint;
}

void Exterior::EnableAllEnters(dmWorld& world, bool on) {
    // Both the live stations and the records must change. A live station writes its own flag over
    // its record when it saves, and one that enters the scene later reads it from there.
    for (std::uint32_t i = 0; i < AllCollection<Exterior>::Array.Count(); ++i)
        AllCollection<Exterior>::Array[i]->SetCheckPointsEnabled(on);
    for (dmLocationSystem& system : world.systems)
        for (dmLocation& location : system.locations)
            for (std::uint32_t i = 0; i < location.GetObjectCount(); ++i)
                if (auto* station = dynamic_cast<dmStation*>(location.GetObject(i)))
                    station->EnterEnabled = on;
}

// ---- The record

void Exterior::InitFromDescription(dmLocationObject* record) {
    InitExteriorPart(record);
    // This must come last, because OnLoading reads the file named in the part above.
    Load({});
}

void Exterior::InitExteriorPart(dmLocationObject* record) {
    ArtificialObject::InitFromDescription(record);
    const dmEquipmentInfo* const type = record ? record->typeRecord : nullptr;
    iniFile = type ? type->Model : N5String();
    if (const auto* exterior = dynamic_cast<const dmExteriorInfo*>(type))
        film = exterior->ExteriorFilm;
    if (const auto* station = dynamic_cast<const dmStation*>(record))
        enterEnabled = station->EnterEnabled != 0;
}

void Exterior::SaveToDescription() {
    ArtificialObject::SaveToDescription();
    if (auto* station = dynamic_cast<dmStation*>(GetDescription()))
        station->EnterEnabled = enterEnabled;
}

// ---- The model's description

void Exterior::OnLoading() {
    constexpr const char* sections[] = {"Model",  "Repulsion",     "CheckPoints", "Collision",
                                        "Lights", "PhotonFire",    "Weapons",     "Cannons",
                                        "Damage", "ApproachLights"};
    IniNoteSections(iniFile, sections);
    modelName = ReadModelPath(iniFile, "Model");
    if (IniGetN5String(beaconFile, iniFile, "Model", "CheckPoint") && !beaconFile.IsEmpty())
        beaconFile = GetPathFolder(iniFile) + beaconFile;
    IniGetVector(ovaloidCentre, iniFile, "Repulsion", "OvaloidForceBackPosition");
    IniGetVector(ovaloidRadii, iniFile, "Repulsion", "OvaloidForceBackRadius");
    ReadExits();
    ReadCheckPoints();
}

void Exterior::ReadExits() {
    exits.clear();
    // Reads one exit and returns false when its position is missing. The row comes before the
    // exit's number in the key, so MatrixExitR21 is row 2 of exit 1.
    const auto read = [this](const std::string& number) {
        Exit exit;
        if (!IniGetVector(exit.position, iniFile, "Repulsion", "PositionExit" + number))
            return false;
        for (unsigned row = 0; row < 4; ++row)
            IniGetVector(exit.matrix.Row(row), iniFile, "Repulsion",
                         "MatrixExitR" + std::to_string(row) + number);
        exits.push_back(exit);
        return true;
    };
    // A file has either a single exit without a number or exits numbered from 0. The next number
    // is the count read so far, so the first gap ends the list.
    if (read(""))
        return;
    while (read(std::to_string(exits.size()))) {
    }
    // The list is never left empty: without an entry in the file there is one default exit.
    if (exits.empty())
        exits.emplace_back();
}

// The file begins at the dock.
void Exterior::ReadCheckPoints() {
    checkPoints.clear();
    CheckPoint point;
    // The names run CheckPoint0, CheckPoint1 and so on up to the first one missing, with keys such
    // as CheckPoint1Radius and CheckPoint1Mat0 beside them.
    for (std::string name = "CheckPoint0"; IniGetVector(point.position, iniFile, "CheckPoints", name);
         name = "CheckPoint" + std::to_string(checkPoints.size())) {
        IniGetFloat(point.radius, iniFile, "CheckPoints", name + "Radius");
        // The same point serves for the whole loop, so the orientation of the one before must be
        // cleared.
        point.orientation = {};
        for (unsigned row = 0; row < 3; ++row)
            IniGetVector(point.orientation.Row(row), iniFile, "CheckPoints",
                         name + "Mat" + std::to_string(row));
        checkPoints.push_back(point);
    }
    // After this the dock is last and the outermost point is first.
    std::ranges::reverse(checkPoints);
}

// ---- Drawing

void Exterior::CreateShadow() {
    ArtificialObject::CreateShadow();
    ResourceCache* const store = GetModelStore();
    if (!store || beaconFile.IsEmpty())
        return;
    const DeviceScope scope(modelName.CharPtr());
    // The new model is acquired before the old one is released, so a repeated call does not let go
    // of the beacon in between.
    store->ReleaseModel(std::exchange(beacon, store->AcquireModel(beaconFile.CharPtr())));
}

void Exterior::ReleaseShadow() {
    ArtificialObject::ReleaseShadow();
    if (ResourceCache* store = GetModelStore())
        store->ReleaseModel(std::exchange(beacon, nullptr));
}

void Exterior::Render(DWORD flags, DrawExtra extra) {
    ArtificialObject::Render(flags, extra);
    const dmLocationObject* const record = GetDescription();
    if (!IsInstantiating() && beacon && enterEnabled && record && record->Hostility != Enemy)
        DrawBeacons(flags, extra);
}

// The last two show the way into the dock, where the ship flies by itself. The next one has more rings.
void Exterior::DrawBeacons(DWORD flags, DrawExtra extra) {
    constexpr int undrawn = 2, moreRings = 3;
    const auto& points = GetCheckPoints();
    const int count = static_cast<int>(points.size());
    // Three points or fewer show no beacons. With six, those at 3, 2, 1 and 0 are drawn.
    if (count <= undrawn + 1)
        return;
    for (int i = count - undrawn - 1; i >= 0; --i) {
        const CheckPoint& point = points[static_cast<std::size_t>(i)];
        DevPushWorldMatrix(point.orientation * N5mMatrix().Translation(point.position), 1);
        beacon->Draw(flags, extra);
        // The extra rings have sizes 0.8, 0.6 and 0.4. They are scaled inside the beacon's own
        // matrix, so that one may be popped only after the last ring.
        for (int ring = 1; i == nextCheckPoint && ring <= moreRings; ++ring) {
            const float size = 1 - 0.2f * static_cast<float>(ring);
            DevPushWorldMatrix(N5mMatrix().Scaling(size, size, size), 1);
            beacon->Draw(flags, extra);
            DevPopWorldMatrix();
        }
        DevPopWorldMatrix();
    }
}
