#include "universe/star_system.h"

#include "engine/render/device.h"
#include "engine/script/vm.h"
#include "objects/flight/dynamic_ship.h"
#include "objects/game_scene.h"
#include "objects/scene_light.h"
#include "universe/asteroid_place.h"
#include "universe/scanner.h"
#include "universe/sky.h"
#include "universe/tarn_gig.h"
#include "universe/tarn_small.h"
#include "universe/tarn_star.h"
#include "universe/tarn_world.h"
#include "world/location_system.h"
#include "world/world.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double FarPlane = 4e6; // kilometres

std::unique_ptr<Place> MakePlace(GameScene& game, dmLocation& location) {
    if (location.kind == LocationKind::Asteroid)
        return std::make_unique<TarnAsteroid>(game, static_cast<dmAsteroid&>(location));
    auto& planet = static_cast<dmPlanet&>(location);
    switch (planet.Type) {
    case dmPlanet::Earth:
        return std::make_unique<TarnWorld>(game, planet);
    case dmPlanet::Gigant:
        return std::make_unique<TarnGig>(game, planet);
    case dmPlanet::Small:
        return std::make_unique<TarnSmall>(game, planet);
    case dmPlanet::Star:
        return std::make_unique<TarnStar>(game, planet);
    default:
        return nullptr;
    }
}

D3DCOLORVALUE ToColour(DWORD colour, float strength = 1) {
    const auto channel = [&](int shift) {
        return static_cast<float>(colour >> shift & 0xFF) * strength / 255;
    };
    return {channel(0), channel(8), channel(16), 1};
}

N5mMatrix Back(const N5mMatrix& turn) {
    N5mMatrix inverse;
    return N5mMatrix::Inverse(inverse, turn);
}

// Answers where there is no location.
class Nowhere : public TarnLocation {
    float Radius() const override { return 0; }
    float SurfaceDistance(const TVector<double>&, Collidable**) override { return 0; }
};

class TarnSystem : public TarnLocation {
public:
    TarnSystem(GameScene& game, dmLocationSystem& system, const dmLocation* seenFrom)
        : game(game)
        , system(system) {
        for (dmLocation& location : system.locations) {
            places.push_back(MakePlace(game, location));
            if (seenFrom ? &location == seenFrom : location.FindObject(game.playerObjectName) != nullptr)
                current = places.size() - 1;
        }
        if (system.RenderSpecialStar)
            if (dmPlanet* shown = system.world->FindPlanet(system.SpecialStarName.View()))
                sunStar = FindOrMakeStar(*shown);
        hasStar = system.RenderSpecialStar || FindMeantStar();
        if (Place* place = Current())
            place->Activate();
        nearest = current;
    }
    ~TarnSystem() override {
        if (Place* place = Current())
            place->Deactivate();
    }

    // ---- Where the player is answers

    dmLocation* GetDescription() const override { return Here().GetDescription(); }
    ArtificialObjectList* GetObjects() override { return Here().GetObjects(); }
    const AsteroidSurfaces* GetAsteroids() const override { return Here().GetAsteroids(); }
    float Radius() const override { return Here().Radius(); }
    float AvoidanceMargin() const override { return Here().AvoidanceMargin(); }
    float SurfaceDistance(const TVector<double>& position, Collidable** surface) override {
        return Here().SurfaceDistance(position, surface);
    }
    float BeltDistance(const TVector<double>& position) const override {
        return Here().BeltDistance(position);
    }
    float TraceObjects(const TVector<double>& position, Collidable** surface) override {
        return Here().TraceObjects(position, surface);
    }
    void Advance(float time) override {
        Here().Advance(time);
        for (const auto& place : places)
            if (place)
                place->AdvanceAfar(time);
        if (otherStar)
            otherStar->AdvanceAfar(time);
    }
    void FollowPlayer() override {
        if (nearest != current)
            SwitchLocation(nearest);
    }
    float RotationRate(const TVector<double>& position) const override {
        return Here().RotationRate(position);
    }
    N5mVector Gravity(const TVector<double>& position) const override { return Here().Gravity(position); }
    N5mVector AtmosphereDensity(const TVector<double>& position) const override {
        return Here().AtmosphereDensity(position);
    }
    float Heat(const TVector<double>& position) const override { return Here().Heat(position); }
    int DetailLevel(const TVector<double>& position) const override { return Here().DetailLevel(position); }
    float AtmosphereFactor(const TVector<double>& position) const override {
        return Here().AtmosphereFactor(position);
    }
    float SpaceFactor(const TVector<double>& position) const override { return Here().SpaceFactor(position); }
    N5mMatrix GetOrientation() const override { return Here().GetOrientation(); }
    TVector<double> GetPosition() const override { return Here().GetPosition(); }
    ClipPlanes GetFlightClipPlanes() const override { return Here().GetFlightClipPlanes(); }
    ClipPlanes GetViewClipPlanes() const override { return Here().GetViewClipPlanes(); }
    bool GetSkyLight(Light& light) const override { return Here().GetSkyLight(light); }
    DWORD AmbientColor(const TVector<double>& position) const override {
        return Here().AmbientColor(position);
    }
    void DrawSunAndFlares(bool sunShown) override { Here().DrawSunAndFlares(sunShown); }
    void ApplyAltitudeFog(const TVector<double>& position) override { Here().ApplyAltitudeFog(position); }
    void PrepareSurfaceAt(const TVector<double>& position) override {
        isPrepared = true;
        for (const auto& place : places)
            if (place)
                place->DrawUnseen();
        Here().PrepareSurfaceAt(position);
    }
    void RebuildSurfaceAtCamera() override {
        if (!isPrepared) // the game has begun in a room
            PrepareSurfaceAt(game.camera.systemPosition);
    }
    void RestoreDeviceObjects() override { Here().RestoreDeviceObjects(); }

    // ---- Light

    void GetSunLight(Light& light) const override {
        const Place* place = Current();
        if (!place)
            return;
        system.SunDirection.TransformDirection(light.direction, Back(place->GetOrientation()));
        light.colour = system.SunDiffuse;
        light.ambient = system.SunAmbient;
        const float part =
            game.GetPlayer() ? GetSunPart(game.GetPlayer()->GetPosition(), Widen(light.direction)) : 1;
        const auto dim = [&](int shift) {
            return static_cast<DWORD>(static_cast<float>(light.colour >> shift & 0xFF) * part);
        };
        light.colour = DevMakeColor(dim(0), dim(8), dim(16), light.colour >> 24);
    }

    bool HasStar() const override { return hasStar; }
    void ExplodeStar() override {
        if (TarnStar* const star = FindMeantStar())
            star->ExplodeStar();
    }
    bool IsStarFlashing() const override { return FindFlashingStar(); }
    float StarFlashLevel() const override {
        const TarnStar* const flashing = FindFlashingStar();
        const TarnStar* const star = flashing ? flashing : FindMeantStar();
        return star ? star->StarFlashLevel() : 0;
    }

    // ---- Drawing

    void PreRender(const View& view) override {
        bodies.clear();
        if (!Current())
            return;
        FindBodies(view);
        const auto isAhead = [](const Seen& body) { return body.view.HasAhead(body.place->Radius()); };
        if (view.mode == View::Everything && std::ranges::any_of(bodies, isAhead))
            Current()->CoverBodies(view);
        for (const Seen& body : bodies)
            if (body.isInSight)
                body.place->DrawBody(body.view);
    }

    bool HidesSky() const override {
        return std::ranges::any_of(bodies, [](const Seen& body) {
            const double radius = body.place->SolidRadius();
            return radius > 0 && body.isInSight && body.view.IsFilledBy(radius);
        });
    }

    void Render(const View& view) override {
        // A reflection is drawn in two frames, and others between them.
        if (view.mode == View::BodiesOnly && Current()) {
            bodies.clear();
            FindBodies(view);
        }
        Place* place = Current();
        if (!place || bodies.empty())
            return;
        if (view.mode == View::Everything)
            nearest = bodies.front().index;
        if (sunStar)
            sunStar->DrawAsSun(bodies.front().view, game.light.TowardsSun());
        if (sunStar && sunStar->IsWhite())
            return;
        if (view.mode == View::Everything)
            place->DrawBehindClouds(view);
        std::for_each(bodies.rbegin(), bodies.rend(), [&](const Seen& body) { // those behind first
            if (!body.isInSight)
                return;
            if (&body == &bodies.front() && view.mode == View::Everything)
                body.place->DimBehindClouds(BeforeFarBodies(body.view), FindSkyDiscs());
            BodyView around = body.view;
            around.MoveBack(-0.5);
            body.place->DrawAround(around);
        });
        if (std::any_of(bodies.begin(), bodies.end(),
                        [](const Seen& body) { return body.place->IsWhite(); })) {
            DevClear(ClearTarget, DevMakeColor(255, 255, 255, 255));
            return;
        }
        if (view.mode == View::Everything)
            place->Render(view);
    }

private:
    // Of several: the one shown as the sun, else the one where the player is.
    TarnStar* FindMeantStar() const {
        TarnStar* star = sunStar ? sunStar : dynamic_cast<TarnStar*>(Current());
        for (std::size_t i = 0; !star && i < places.size(); ++i)
            star = dynamic_cast<TarnStar*>(places[i].get());
        return star;
    }

    // It is seen from everywhere, also by who has gone on to another one.
    const TarnStar* FindFlashingStar() const {
        if (sunStar && sunStar->IsStarFlashing())
            return sunStar;
        for (const auto& place : places)
            if (auto* const star = dynamic_cast<const TarnStar*>(place.get()); star && star->IsStarFlashing())
                return star;
        return nullptr;
    }

    // One that is a member of the system must not burst twice.
    TarnStar* FindOrMakeStar(dmPlanet& shown) {
        for (const auto& place : places)
            if (auto* const member = dynamic_cast<TarnStar*>(place.get());
                member && member->GetDescription() == &shown)
                return member;
        otherStar = std::make_unique<TarnStar>(game, shown);
        return otherStar.get();
    }

    Place* Current() const { return current < places.size() ? places[current].get() : nullptr; }

    TarnLocation& Here() {
        Place* place = Current();
        return place ? static_cast<TarnLocation&>(*place) : nowhere;
    }
    const TarnLocation& Here() const { return const_cast<TarnSystem*>(this)->Here(); }

    // In the shadow of the body where the player is there is no sun. Its edge is 20 kilometres wide.
    float GetSunPart(const TVector<double>& ship, const TVector<double>& lightWay) const {
        const double distance = ship.Length() * 0.001;
        if (distance == 0)
            return 1;
        const double towards = -ship.DotWith(lightWay) / (ship.Length() * lightWay.Length());
        if (towards >= 0)
            return 1;
        const double fromAxis = std::sqrt(std::max(1 - towards * towards, 0.0)) * distance;
        return static_cast<float>(std::clamp((fromAxis - (Radius() - 10)) / 20, 0.0, 1.0));
    }

    // ---- Frames of reference

    struct Seen {
        Place* place;
        std::size_t index;
        BodyView view;
        double distance; // kilometres, from its surface
        bool isInSight = false;
    };

    Seen See(std::size_t index, const View& view, const N5mVector& towardsSun) const {
        Place& place = *places[index];
        N5mMatrix toEye = view.matrix;
        toEye.t = {};
        Seen seen{&place, index, {}, 0};
        BodyView& body = seen.view;
        body.camera = view.camera;
        body.towardsSun = towardsSun;
        if (index != current) {
            const N5mMatrix here = Current()->GetOrientation(), there = place.GetOrientation();
            const N5mMatrix between = here * Back(there);
            const TVector<double> camera = Current()->PointToSystem(view.camera) - place.GetPosition();
            camera.TransformPoint(body.camera, Back(there));
            towardsSun.TransformDirection(body.towardsSun, between);
            toEye = Back(between) * toEye;
        }
        body.toEye = toEye;
        seen.distance = body.camera.Length() - place.Radius();
        return seen;
    }

    // The nearest first.
    void FindBodies(const View& view) {
        N5mVector towardsSun;
        NormalizeFloatVector(towardsSun, game.light.TowardsSun());
        for (std::size_t i = 0; i < places.size(); ++i)
            if (places[i])
                bodies.push_back(See(i, view, towardsSun));
        // Of equals the current one is the nearest.
        std::sort(bodies.begin(), bodies.end(), [&](const Seen& a, const Seen& b) {
            return a.distance != b.distance ? a.distance < b.distance
                                            : a.index == current && b.index != current;
        });
        // All of them share their depths, so that they cover each other and the sun.
        const double above = Current()->SurfaceDistance(view.camera * 1000, nullptr) * 0.001;
        const double nearestPart = bodies.front().place->FindNearest(bodies.front().view.camera);
        // Over the ground it suits ships that are half a kilometre away, too.
        const double nearPlane = above < 100
                                     ? std::min(std::clamp(above / 200, 0.0015, 0.3),
                                                Current()->FindNearestHull(view.camera * 1000) * 0.001)
                                     : std::min(nearestPart * 0.4, 1000.0);
        // The far plane hardly matters to depths, but culling needs one that floats can tell from infinity.
        Current()->SetBodyPlanes({nearPlane * 1000, 2e6});
        N5mMatrix projection;
        N5mMatrix::PerspectiveFov(projection, view.fieldOfView, view.aspect, nearPlane, FarPlane);
        const float mapLight = GetScannerLight(game);
        std::size_t behind = bodies.size();
        for (Seen& body : bodies) {
            body.view.projection = projection;
            // Seen from the ground the sky would cover it, too.
            constexpr double farAway = 1000; // kilometres
            body.view.isFar = body.distance > farAway;
            body.view.MoveBack(-static_cast<double>(behind--));
            body.view.sun = ToColour(system.SunDiffuse);
            body.view.ambient = ToColour(system.SunAmbient, 0.3f); // nights are darker than shadows
            body.view.showsAir = game.details.IsEnabled(Details::Atmosphere);
            body.view.showsClouds = game.details.IsEnabled(Details::Clouds);
            body.view.showsShadows =
                view.mode == View::Everything && game.details.IsEnabled(Details::ObjectShadows);
            body.view.isReflection = view.mode == View::BodiesOnly;
            body.view.mapLight = mapLight;
            body.isInSight = IsInSight(body.view, body.place->OuterRadius(), view);
        }
    }

    // Steps have brought them nearer than they are: whatever has no step would lie behind them.
    BodyView BeforeFarBodies(BodyView view) const {
        view.isFar = true;
        view.MoveBack(-static_cast<double>(bodies.size()));
        return view;
    }

    // Of all but the nearest body, with what is round them.
    std::vector<SkyDisc> FindSkyDiscs() const {
        std::vector<SkyDisc> discs;
        for (std::size_t i = 1; i < bodies.size(); ++i) {
            const double distance = bodies[i].view.camera.Length(), reach = bodies[i].place->OuterRadius();
            if (!bodies[i].isInSight || distance <= reach)
                continue;
            discs.push_back({{}, std::asin(reach / distance)});
            NormalizeFloatVector(discs.back().towards, bodies[i].view.Place(1).t);
        }
        return discs;
    }

    static bool IsInSight(const BodyView& body, double radius, const View& view) {
        const N5mMatrix place = body.Place(1);
        const double distance = body.camera.Length(), reach = radius * 1.05;
        if (distance <= reach)
            return true;
        // The corners of the picture lie a little farther from its middle than its sides.
        const double edge = std::atan(std::tan(view.fieldOfView / 2) * std::hypot(1, 1 / view.aspect));
        const double angle = std::acos(std::clamp(place.t.z / distance, -1.0, 1.0));
        return angle < edge + std::asin(reach / distance);
    }

    // ---- From one location to its neighbour

    void SwitchLocation(std::size_t index) {
        Place &from = *places[current], &to = *places[index];
        from.Deactivate();
        from.GetObjects()->ReleaseAll();
        MovePlayer(from, to);
        current = index;
        game.locationIndex = static_cast<int>(index);
        to.Activate();

        const N5cHandle event = MakeEvent("WorldChange");
        event.Member("to").Set(to.GetDescription()->Name.CharPtr());
        game.vm->PostEvent(event);
    }

    void MovePlayer(Place& from, Place& to) {
        dmLocation &left = *from.GetDescription(), &entered = *to.GetDescription();
        if (dmLocationObject* record = left.FindObject(game.playerObjectName))
            entered.AddObject(left.RemoveObject(record));
        if (!game.GetPlayer())
            return;
        DynamicShip& ship = *game.GetPlayer();
        const N5mMatrix turn = from.GetOrientation() * Back(to.GetOrientation());
        const TVector<double> place = from.PointToSystem(ship.GetPosition() * 0.001) - to.GetPosition();
        TVector<double> position;
        place.TransformPoint(position, Back(to.GetOrientation()));
        ship.SetPosition(position * 1000);
        N5mMatrix orientation;
        ship.GetOrientation().ToMatrix(orientation);
        N5mQuaternion turned;
        ship.SetOrientation(turned.FromMatrix(orientation * turn));
        N5mVector velocity;
        ship.SetVelocity(ship.GetVelocity().TransformDirection(velocity, turn));
    }

    GameScene& game;
    dmLocationSystem& system;
    std::vector<std::unique_ptr<Place>> places; // in the order of their records; some may be null
    std::unique_ptr<TarnStar> otherStar;        // no member of the system
    TarnStar* sunStar = nullptr;                // shown in the place of the sun
    std::vector<Seen> bodies;                   // in this picture
    std::size_t current = 0;
    std::size_t nearest = 0; // in the last picture
    Nowhere nowhere;
    bool hasStar = false;
    bool isPrepared = false; // see PrepareSurfaceAt
};

} // namespace

std::unique_ptr<TarnLocation> MakeStarSystem(GameScene& game, dmLocationSystem& system) {
    return std::make_unique<TarnSystem>(game, system, nullptr);
}

std::unique_ptr<TarnLocation> MakeDistantStarSystem(GameScene& game, dmLocationSystem& system,
                                                    const dmLocation& seenFrom) {
    return std::make_unique<TarnSystem>(game, system, &seenFrom);
}
