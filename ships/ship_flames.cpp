/*
 * Shows what a ship's engines do, as flames at the nozzles, lights and a trail. Load builds the
 * effects from the ship's type, and BindModel ties them to a model. Update turns engine states and
 * the pilot's turning into intensities, where 0 is off, 1 is idling and 2 is full power, and adds
 * a point to the trail. Render draws only what belongs to working systems. An effect the type
 * doesn't describe stays null, so each use tests for it.
 */
#include "ships/ship_flames.h"

#include "objects/game_scene.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "objects/seen_distance.h"
#include "ships/ship_parts.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace {

// A ship without nozzles in its description has no flames.
template <class Fire>
std::unique_ptr<Fire> Make(const typename Fire::Prototype& type, bool distorts) {
    if (type.fires.empty())
        return nullptr;
    auto fire = std::make_unique<Fire>();
    fire->Init(type, distorts, nullptr);
    fire->SetEnabled(true);
    return fire;
}

// Points of light at the nozzles.
class Shine final : public FlameLights {
public:
    explicit Shine(Ship& ship)
        : ship(ship) {}
    void AddFlameLight(const N5mVector& place, float strength) override {
        constexpr int flame = 2;
        ship.AddFlash(ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), place)), strength, flame);
    }

private:
    Ship& ship;
};

} // namespace

void ShipFlames::Load(const Ship::Prototype& newType) {
    // The type is kept by pointer, and so is each flame description inside it for BindModel: it
    // has to stay in place as long as these flames use it.
    type = &newType;
    const bool distorts = ship.IsPlayer();
    orbital = Make<PhotonFire>(type->orbitalFire, distorts);
    planetary = Make<PlanetaryFire>(type->planetaryFire, distorts);
    booster = Make<Booster>(type->boosterFire, distorts);
    manoeuvres.clear();
    for (const auto& [channel, flame] : type->manoeuvreFires)
        if (auto fire = Make<PlanetaryFire>(flame, distorts))
            manoeuvres.push_back({channel, &flame, std::move(fire)});
    MakeTrace(GetTraceKind());
}

void ShipFlames::BindModel(N5tNode* model) {
    if (!type)
        return;
    if (orbital)
        orbital->Rebind(type->orbitalFire, model);
    if (planetary)
        planetary->Rebind(type->planetaryFire, model);
    if (booster)
        booster->Rebind(type->boosterFire, model);
    for (const Manoeuvre& flame : manoeuvres)
        flame.fire->Rebind(*flame.type, model);
}

// ---- The trail

// Those who fly with the player are seen as he is.
unsigned ShipFlames::GetTraceKind() const {
    constexpr unsigned ofPlayer = 15, ofOthers = 17; // positions among the details
    const bool isNew = !ship.IsLoaded();             // on the loader thread: it looks at no other ship
    // While loading, a member of the player's wing gets the detail of others. The first Update
    // afterwards sees the difference and makes the trail anew.
    const bool inWing = !isNew && ship.GetPhysicalGroup() != PhysicalObject::NoGroup;
    const DynamicShip* const player = inWing ? FindPlayerDynamicShip() : nullptr;
    const bool isWithPlayer = player && player->GetPhysicalGroup() == ship.GetPhysicalGroup();
    return ship.game.details.GetLevel(ship.IsPlayer() || isWithPlayer ? ofPlayer : ofOthers, 2);
}

void ShipFlames::MakeTrace(unsigned kind) {
    enum { None = 0, Ribbon = 1 };
    // Whatever returns early below leaves the ship without a trail. The kind is noted all the
    // same, or Update would try again in every frame.
    trace.reset();
    traceKind = kind;
    if (!type || !orbital || kind == None)
        return;
    // A type without a flat texture falls back to the ribbon, whatever the details ask for.
    const bool isRibbon = kind == Ribbon || type->flatTraceTexture.IsEmpty();
    const N5String& name = isRibbon ? type->traceTexture : type->flatTraceTexture;
    if (name.IsEmpty())
        return;
    IDirect3DTexture9* const texture = LoadEffectTexture(name.CharPtr());
    if (isRibbon)
        trace = std::make_unique<InversionTrace>(texture);
    else
        trace = std::make_unique<FlatInversionTrace>(texture);
}

// ---- Every frame

float ShipFlames::GetPower() const {
    // The first and third values idle at 1, the others at 0, so 1 is taken off to compare them. An
    // engine state of 1.4 beside a forward fraction of 0.25 gives 0.4.
    return std::clamp(std::max({ship.GetOrbitalEngineState() - 1, ship.GetForwardFraction(),
                                ship.photonThrust - 1, ship.planetaryThrust}),
                      0.0f, 1.0f);
}

bool ShipFlames::LandsOnFlames() const {
    const TarnLocation* const place = ship.game.starSystem.get();
    return ship.GetPhysicsMode() == PhysicsMode::Arcade && ship.nearSurface && place &&
           !place->GetAsteroids();
}

float ShipFlames::GetManoeuvrePower(int channel) const {
    // Turning needs no engine thrust to be seen: any noticeable wish shows the flame at full
    // power.
    if (turning[channel] > 0.01f)
        return 2;
    float fraction = ship.GetEngine(channel).GetThrustFraction();
    // The upper channel takes over the thrust of the lower one, which shows nothing: 0.3 up and
    // 0.2 down give 0.5, an intensity of 1.5.
    if (LandsOnFlames() && channel == EngineUp) // slower or faster, they hold it
        fraction += ship.GetEngine(EngineDown).GetThrustFraction();
    else if (LandsOnFlames() && channel == EngineDown)
        fraction = 0;
    // Below a speed of 10 the brakes fade in proportion: at 4, full braking counts as 0.4 and
    // gives 1.4.
    if (channel == RevPlanetary || channel == RevOrbital) // brakes, which have less to do at the end
        fraction *= std::min(0.1f * ship.GetSpeed(), 1.0f);
    return fraction > 0.001f ? 1 + fraction : 0;
}

void ShipFlames::Update(float time) {
    if (orbital) {
        orbital->SetIntensity(std::max({ship.GetOrbitalEngineState(), ship.photonThrust, 0.0f}));
        orbital->Update(time);
    }
    if (planetary) {
        const float power = std::max(ship.GetForwardFraction(), ship.planetaryThrust);
        planetary->SetIntensity(power > 0.001f ? 1 + power : 0);
        planetary->Update(time);
    }
    if (booster) {
        // The condition becomes 1 or 0: it shows only while the forward orbital engine is all but
        // off.
        booster->SetIntensity(ship.IsAfterburnerWorking() && ship.GetEngine(FwdOrbital).current < 0.001f);
        booster->Update(time);
    }
    for (const Manoeuvre& flame : manoeuvres) {
        flame.fire->SetIntensity(GetManoeuvrePower(flame.channel));
        flame.fire->Update(time);
    }
    // The wishes hold for one frame, so ShowTurning has to be called again before each Update.
    std::ranges::fill(turning, 0.0f);
    if (const unsigned kind = GetTraceKind(); kind != traceKind)
        MakeTrace(kind);
    if (!trace)
        return;
    // There is a first nozzle, because a trail is only made with an orbital flame, and that only
    // with nozzles. Its sideways offset is left out below, which keeps the trail in the ship's
    // middle plane.
    const N5mVector nozzle = type->orbitalFire.fires[0].offset;
    const bool burns = ship.GetParts().hullFire.GetIntensity() >= 0.1f;
    trace->AddPoint(ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), {0, nozzle.y, nozzle.z})),
                    burns ? 0 : GetPower());
    trace->Update(time);
}

void ShipFlames::ShowFullPower(const std::function<void()>& draw) {
    BaseFire* const engines[] = {orbital.get(), planetary.get()};
    float before[std::size(engines)] = {};
    for (std::size_t i = 0; i < std::size(engines); ++i)
        if (engines[i]) {
            before[i] = engines[i]->GetIntensity();
            engines[i]->SetIntensity(2);
        }
    // MakeTrace deletes the current trail, so the real one is set aside first and comes back
    // unchanged after drawing.
    std::unique_ptr<BaseInversionTrace> own = std::move(trace);
    MakeTrace(traceKind);
    constexpr double length = 100; // metres
    // The far point goes in first, as the older one. Both lie along the world's z axis, whichever
    // way the ship is turned.
    for (const double behind : {length, 0.0})
        if (trace)
            trace->AddPoint(ship.GetPosition() - TVector<double>{0, 0, behind}, 1);
    draw();
    trace = std::move(own);
    for (std::size_t i = 0; i < std::size(engines); ++i)
        if (engines[i])
            engines[i]->SetIntensity(before[i]);
}

void ShipFlames::Ignite() {
    if (orbital)
        orbital->Ignite();
}

void ShipFlames::ShowTurning(const N5mVector& turn) {
    const auto show = [this](float value, int positive, int negative) {
        // An axis at zero leaves its channels alone, so it doesn't erase an earlier wish of this
        // frame. A turn of 0.1 gives 0.5, and from 0.2 on it is 1.
        if (value != 0)
            turning[value > 0 ? positive : negative] = std::min(5 * std::abs(value), 1.0f);
    };
    show(turn.x, PitchDown, PitchUp);
    show(turn.y, YawRight, YawLeft);
    show(turn.z, RollLeft, RollRight);
}

// ---- Drawing

void ShipFlames::Render() {
    const bool planetaryWorks = ship.IsSystemWorking(PlanetaryEngines);
    Shine shine(ship);
    if (planetary && planetaryWorks)
        planetary->Render(&shine);
    if (orbital && ship.IsSystemWorking(OrbitalEngines))
        orbital->Render(&shine);
    if (booster && planetaryWorks && ship.IsSystemWorking(FuelSystem))
        booster->Render();
    constexpr float far = 600; // metres: the small flames are less than a pixel
    const bool showsAll = ship.IsThinAirOrSlow();
    // When the ship is neither slow nor in thin air, only channels from EngineUp on are drawn, so
    // this relies on the order of the channels.
    if (FindSeenDistance() < far)
        for (const Manoeuvre& flame : manoeuvres)
            if (showsAll || flame.channel >= EngineUp)
                flame.fire->Render();
    if (!trace)
        return;
    N5mQuaternion back;
    // The trail's points are places in the world, but the ship's matrix is set while drawing: the
    // inverse turn and the position let the trail undo it.
    ship.GetOrientation().Inverse(back).ToMatrix(trace->frame);
    trace->origin = ship.GetPosition();
    trace->Render();
}

// Tests the same systems as Render, so that an engine without a flame doesn't distort the view
// either.
void ShipFlames::RenderDistortion() {
    if (planetary && ship.IsSystemWorking(PlanetaryEngines))
        planetary->RenderDistortion();
    if (orbital && ship.IsSystemWorking(OrbitalEngines))
        orbital->RenderDistortion();
}
