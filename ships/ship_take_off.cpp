/*
 * Releases a ship from its station and, if wanted, shows a film of its departure. TakeOff does the
 * common part, PutAtExit sets the ship before the first exit, and PlayFilm either runs a script,
 * which finds its data in the global table of the script machine, or falls back on a plain view
 * from beside the way. While the film lasts, WatchFilm moves the ship and decides when it is over.
 * EndTakeOffFilm then returns the ship to flight and posts an event.
 */
#include "engine/script/table.h"
#include "engine/script/vectors.h"
#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "objects/inner_object.h"
#include "objects/object_value.h"
#include "objects/physics/body_frame.h"
#include "platform/files.h"
#include "ships/film_view.h"
#include "ships/ship.h"
#include "ships/ship_docking.h"
#include "ships/ship_events.h"
#include "stations/station_kinds.h"
#include "world/location_object.h"

// Out of a station, and the film of it.

namespace {

constexpr float GlideSpeed = 40; // metres per second, out of the station

N5cHandle Globals() { return N5cVM::Instance()->GetGlobalTable(); }

void RemoveGlobal(const char* name) { Globals()->RemoveMember(*N5cHandle::New<N5cString>(name)); }

void DescribeExit(const N5cHandle& table, const Exterior::Exit& exit) {
    table.Member("PositionExit").Set(N5cHandle::New<N5cVector>(Widen(exit.position)));
    table.Member("MatrixExit").Set(N5cHandle::New<N5cMatrix>(exit.matrix));
}

// What the film's script finds.
void DescribeExits(const Exterior& exterior) {
    // There must be at least one exit, which TakeOff checks before it gets here.
    const N5cHandle globals = Globals(), others = N5cHandle::New<N5cTable>();
    globals.Member("AnimationType").Set("Exit");
    globals.Member("ObjectName").Set(exterior.GetName());
    const auto& exits = exterior.GetExits();
    DescribeExit(globals, exits.front());
    // The first exit stands in the globals themselves, so the others are numbered from 0: exits[1]
    // has the key 0.
    for (std::size_t i = 1; i < exits.size(); ++i) {
        const N5cHandle other = N5cHandle::New<N5cTable>();
        DescribeExit(other, exits[i]);
        others.MemberByKey(N5cHandle::New<N5cNumber>(static_cast<double>(i - 1))).Set(other);
    }
    globals.Member("AdditionalExits").Set(others);
    if (!globals.HasMember("ExteriorCallbackName"))
        return;
    // The name leads to another global, whose value is stored as ExteriorCallback. If there is
    // none of that name, ExteriorCallback stays as it was.
    const N5String callback = globals.Member("ExteriorCallbackName").GetString();
    if (globals.HasMember(callback.CharPtr()))
        globals.Member("ExteriorCallback").Set(globals.Member(callback.CharPtr()));
}

} // namespace

void ShipDocking::TakeOff(bool playFilm, bool leaveInterior) {
    // Done before the site is looked up, so a ship without a station still changes to flight.
    Become(State::Flying);
    ship.OnTakingOff();
    Exterior* const exterior = GetSite();
    if (!exterior)
        return;
    ship.Refuel();
    const N5cHandle event = MakeShipEvent("ShipTakeOff", ship);
    event.Member("site").Set(MakeObjectValue(exterior->GetDescription()));
    N5cVM::Instance()->PostEvent(event);
    // Only the player has an interior to leave, and he stays in it if neither the film nor the
    // caller asks him out.
    if (InnerObject* inside =
            ship.IsPlayer() && (playFilm || leaveInterior) ? ship.game.innerObject : nullptr) {
        inside->Leave();
        ship.game.innerObject = nullptr;
    }
    checkPoint = 0; // but the way stays its own until it is out
    exterior->ShowNextCheckPoint(checkPoint);
    hull = exterior;
    // Ships of others fly out along the check points if there are at least three. With fewer they
    // just stay in flight, and without a film they are not moved to the exit.
    if (!playFilm && !ship.IsPlayer() && exterior->GetCheckPoints().size() >= 3)
        Become(State::Leaving);
    if (exterior->GetExits().empty() || !(playFilm || ship.IsPlayer()))
        return;
    PutAtExit(*exterior);
    if (playFilm)
        PlayFilm(*exterior);
}

void ShipDocking::PutAtExit(const Exterior& exterior) {
    const Exterior::Exit& exit = exterior.GetExits().front();
    N5mQuaternion orientation;
    // The exit is described in the frame of the station, so its rotation is combined with the
    // station's to get the one in the world.
    N5mQuaternion().FromMatrix(exit.matrix).Multiply(orientation, exterior.GetOrientation());
    Place(exterior, exit.position, orientation);
    StopEngines();
    LeaveWay();
    GoTo(0);
    // The ship is already outside, so the hold on the station that TakeOff has just set is given
    // up at once.
    hull = {};
    if (ship.GetGearPosition() < 0.0001f)
        ship.ToggleLandingGear();
}

void ShipDocking::PlayFilm(Exterior& exterior) {
    const N5String& film = exterior.GetExteriorFilm();
    // A film that is named but whose file is missing is treated like none.
    Become(film.IsEmpty() || !FileExists(film) ? State::InUsualFilm : State::InFilm);
    filmWasShown = false;
    if (ship.GetPhysicsMode() == PhysicsMode::Arcade) // there a thrust is a speed
        ship.GetEngine(FwdPlanetary).current = GlideSpeed;
    // Must come before the script runs, which reads these globals.
    DescribeExits(exterior);
    if (state == State::InUsualFilm)
        ShowUsualFilm();
    else
        N5cVM::Instance()->RunFile(film);
}

// From beside its way, until it has passed.
void ShipDocking::ShowUsualFilm() {
    // Without a view nothing is shown, and WatchFilm ends the state after its waiting time.
    FilmView* const view = ship.GetFilmView();
    if (!view)
        return;
    view->BeginFilm();
    // In the ship's axes: 32 m aside, 9 m up and 110 m ahead. At GlideSpeed the ship draws level
    // after 110 / 40 = 2.75 seconds, within the 4 that WatchFilm allows.
    view->film.position = ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), {32, 9, 110}));
    view->film.up = Widen(ToWorld(ship.GetOrientation(), {0, 1, 0}));
    view->film.fov = 0.9f;
    view->film.nearPlane = 1;
    view->film.farPlane = 200000; // whatever the last film wanted
}

void ShipDocking::SkipFilm() {
    // Ends the view but not the state: the next WatchFilm sees that a film was shown and is gone,
    // and finishes the take-off.
    if (state == State::InUsualFilm)
        if (FilmView* view = ship.GetFilmView())
            view->EndFilm();
}

// Whatever the film's script does or leaves undone, the player gets his ship back.
void ShipDocking::WatchFilm(float time) {
    constexpr float latestStart = 1, usual = 4, longest = 30; // seconds
    stateTime += time;
    // The ship is carried forward here by its position: half a second moves it 20 m.
    ship.SetPosition(ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), {0, 0, GlideSpeed * time})));
    FilmView* const view = ship.GetFilmView();
    const bool isShown = view && view->ShowsFilm();
    filmWasShown = filmWasShown || isShown;
    if (isShown && state == State::InUsualFilm)
        view->film.direction = ship.GetPosition() - view->film.position;
    // A film that runs too long is cut off. One that is still running, or hasn't begun within the
    // first second, is waited for. In all other cases the take-off ends.
    if (isShown && stateTime > (state == State::InUsualFilm ? usual : longest))
        view->EndFilm();
    else if (isShown || (!filmWasShown && stateTime < latestStart))
        return;
    EndTakeOffFilm();
}

void ShipDocking::EndTakeOffFilm() {
    // Makes a second call harmless: the event is posted once for each film.
    if (!IsInFilm())
        return;
    Become(State::Flying);
    // The speed at which the film moved the ship, so that it flies on without a jerk.
    ship.SetVelocity(ToWorld(ship.GetOrientation(), {0, 0, GlideSpeed}));
    // The global table outlives the film, so a callback left there would still be found by the
    // next one.
    if (Globals().HasMember("ExteriorCallback"))
        RemoveGlobal("ExteriorCallback");
    if (Globals().HasMember("ExteriorCallbackName"))
        Globals().Member("ExteriorCallbackName").Set("");
    N5cVM::Instance()->PostEvent(MakeShipEvent("EndTakeOffFilm", ship));
}

N5mMatrix FilmCamera::GetProjectionMatrix() const {
    N5mMatrix projection;
    return N5mMatrix::PerspectiveFov(projection, fov, 4. / 3, nearPlane, farPlane);
}
