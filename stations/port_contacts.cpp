/*
 * Puts ships on the port's places or at its exit, answers sweeps and hits, and offers the towers
 * as targets. ParkShip first gives places to ships that already stand there, then moves the
 * newcomer to a free one, and hands it to LaunchShip when none is left. A hit goes from OnHit
 * through ApplyHit into the armour. Places and armour nodes lie in the port's own frame, so points
 * are converted with ToLocation on the way out and ToBody on the way in.
 */
#include "engine/script/vm.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/model_tests.h"
#include "ships/ship.h"
#include "stations/port.h"
#include "world/station.h"

#include <charconv>
#include <iterator>
#include <numbers>

// How a port is met: by ships that land, by shots, by whoever aims at it.

// ---- Places for ships

static constexpr N5mVector ParkingPlaces[] = {
    {76.8f, 79.67f, 40.895f},   {38.58f, 79.67f, 40.895f},   {-4.77f, 79.67f, 40.895f},
    {-46.94f, 79.67f, 40.895f}, {140.42f, 104.23f, 40.895f}, {19.9f, -88.5f, 25.494f},
    {-34.5f, -88.5f, 25.494f},  {-84.6f, -88.5f, 25.494f},   {-136.8f, -88.5f, 25.494f},
    {-180.3f, 24.1f, 25.504f},
};

int Port::GetParkingPlaceCount() const { return static_cast<int>(std::size(ParkingPlaces)); }
N5mVector Port::GetParkingPlacePosition(int index) const {
    return index >= 0 && index < GetParkingPlaceCount() ? ParkingPlaces[index] : N5mVector();
}

void Port::LaunchShip(Ship& ship) {
    dmLocationObject* const record = ship.GetDescription();
    if (!record)
        return;
    UpdatePlacement(true);
    ship.SetPosition(ToLocation(exitPosition));
    ship.SetOrientation(GetShipOrientation());
    if (!IsOnGround())
        return;
    record->OnGround = 1;
    ship.PlaceOnGround();
}

// The exit's matrix lies as the model does, with Z up.
N5mQuaternion Port::GetShipOrientation() const {
    // Three turns follow one another: a quarter turn that brings the ship to the Z-up frame of the
    // exit, the exit's own, and the port's. Turns don't commute, so their order matters.
    N5mQuaternion orientation = N5mQuaternion::FromAngles(std::numbers::pi_v<float> / 2, 0, 0);
    orientation.MultiplyInPlace(N5mQuaternion().FromMatrix(exitMatrix));
    return orientation.MultiplyInPlace(GetOrientation());
}

// Whoever stood there before this place was loaded hasn't taken his place yet.
void Port::FindParkedShips(const Ship& newcomer) {
    // A ship stands on a place when it is nearer to it than both radii together: with radii of 10
    // and 15, nearer than 25. AssignParkingPlace then looks for the nearest free place by itself.
    for (DynamicShip* const other : AllCollection<DynamicShip>::Array)
        for (int place = 0; place < GetParkingPlaceCount() && other != &newcomer; ++place)
            if (!GetParkedShip(place) &&
                (other->GetPosition() - ToLocation(GetParkingPlacePosition(place))).Length() <
                    other->GetRadius() + newcomer.GetRadius())
                AssignParkingPlace(*other);
}

// Its lowest point touches the deck.
void Port::ParkShip(Ship& ship, int playerNumber) {
    UpdatePlacement(true);
    FindParkedShips(ship);
    std::vector<int> vacant;
    // The ship's own place counts as vacant, so one that is parked again isn't turned away from a
    // full port.
    for (int i = 0; i < GetParkingPlaceCount(); ++i)
        if (const LiveObject* const parked = GetParkedShip(i); !parked || parked == &ship)
            vacant.push_back(i);
    if (!vacant.empty()) {
        // The number wraps round: with places 1, 4 and 7 vacant, player 0 gets 1, player 2 gets 7
        // and player 3 gets 1 again.
        const int chosen = vacant[static_cast<std::size_t>(playerNumber) % vacant.size()];
        // The ship has to be moved before AssignParkingPlace is called, since that takes the free
        // place nearest to where the ship is.
        ship.SetPosition(ToLocation(GetParkingPlacePosition(chosen)));
    }
    const int place = AssignParkingPlace(ship);
    if (place == NoPlace)
        return LaunchShip(ship);
    constexpr float above = 10, below = 20; // metres, that the deck lies from the place at most
    const N5mVector middle = GetParkingPlacePosition(place);
    const TVector<double> top = ToLocation(middle + N5mVector{0, 0, above});
    RayHit deck;
    // Set beforehand, so that there is a point to stand on where the segment meets no deck.
    deck.point = ToLocation(middle);
    TestSegment(top, ToLocation(middle - N5mVector{0, 0, below}), deck, AllCollisionKinds);
    // Y points up in the ship's frame. With its lowest collision point at -3 the ship is set 3
    // above the deck; if no point lies below 0, it isn't raised.
    float lowest = 0;
    for (const N5mVector& point : ship.GetCollisionPoints())
        lowest = std::min(lowest, point.y);
    // Has to come before the position, which turns the ship's height by this orientation.
    ship.SetOrientation(GetShipOrientation());
    ship.SetPosition(deck.point + Widen(ToWorld(ship.GetOrientation(), {0, -lowest, 0})));
    ship.SetVelocity({});
    ship.SetCollidable(this);
}

// ---- Contacts

// Pilots fly round the port, but not so widely that they miss what they have to reach there.
bool Port::TestSphere(const Sweep& sweep, SweepHit& hit) {
    // KeepPointsClear is asked only about hits that the body has found, and can turn them down.
    return SolidBody::TestSphere(sweep, hit) && KeepPointsClear(sweep, hit);
}

void Port::OnHit(const WeaponHit& hit) {
    if (!IsAlive() || !IsHitBy(hit) || !GetDescription())
        return;
    const float damage = GetDamage(hit);
    // Stands only until the hit has been dealt with: DamagePortWeapon reads it when a gun breaks
    // under ApplyHit.
    lastAttacker = hit.attacker;
    N5cVM::Instance()->PostEvent(MakeHitEvent(*this, "port", hit, damage));
    ApplyHit(ToBody(GetOrientation(), (hit.point - GetPosition()).ToFloat()), damage,
             GetEnergyShare(*hit.weapon));
    lastAttacker = {};
}

void Port::ApplyHit(const N5mVector& point, float damage, float energyShare) {
    const dmPort* const record = GetPortRecord();
    // With GodsMode the armour isn't touched, though OnHit has posted its event by then.
    if (IsAlive() && record && !record->GodsMode)
        armour.Hit(point, damage, energyShare, record->DefenceShield);
}

// ---- Towers as targets. Group 0 is all of them.

bool Port::IsTargetInGroup(int index, int group) const {
    // Each tower is a group of its own, numbered one above its index because 0 is taken.
    return group == 0 || group == GetTargetGroup(index);
}

int Port::GetTargetGroupByName(std::string_view name) const {
    constexpr std::string_view all = "Weapons", one = "Weapon";
    if (IsSameWord(name, all))
        return 0;
    if (!IsSameWord(name.substr(0, one.size()), one))
        return None;
    // "Weapon0" gives group 1, the first tower, and "Weapon2" gives group 3. Without digits after
    // the word the number stays 0.
    int number = 0;
    std::from_chars(name.data() + one.size(), name.data() + name.size(), number);
    return number + 1;
}

MultitargetObject::TargetPoint Port::GetTargetPoint(int index) const {
    // Without a tower to point at, the port as a whole is the target.
    if (!IsLoaded() || index < 0 || index >= GetTargetCount())
        return {GetPosition(), GetRadius()};
    const TowerGuns& tower = *GetTowers()[static_cast<std::size_t>(index)];
    const TVector<double> position = tower.GetPosition();
    // A tower keeps no damage for this itself: it shows that of the armour node nearest to it,
    // looked up in the port's frame.
    return {position, tower.GetRadius(), tower.IsDestroyed(),
            armour.GetDamage(armour.system.FindNearestNode(
                ToBody(GetOrientation(), (position - GetPosition()).ToFloat())))};
}
