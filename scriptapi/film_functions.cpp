/*
 * These functions run films for scripts: a free camera, animations that move the game's objects,
 * and the player's seat and cockpit. Whether a film runs is told by `mission.film`, which holds
 * the camera; StartFilm fills it and StopFilm empties it. Changes to the camera go there first and
 * are then copied to the views of the player's ship. MakeFilmValue gives scripts the film's
 * members only while it is set. The functions for the seat and the cockpit work without a film.
 */
#include "engine/script/vectors.h"
#include "game/running_game.h"
#include "mission/mission.h"
#include "objects/object_animation.h"
#include "objects/physics/body_frame.h"
#include "player/ship_tarn.h"
#include "scriptapi/record_members.h"
#include "scriptapi/scenario_functions.h"
#include "scriptapi/whereabouts.h"
#include "scriptapi/world_object.h"
#include "world/ship.h"

// Films that scripts show with the game's own objects, and where the player looks from.

using Arguments = CallArguments;

// ---- The camera. Another ship of the player takes it over from the mission.

template <auto Field>
static std::optional<N5cHandle> ReadCamera(Mission& mission) {
    // A script can still hold the camera value after the film has ended, so this is tested at each
    // read.
    if (!mission.film)
        return {};
    return FieldToScript((*mission.film).*Field);
}

// False means that no film runs or that the value doesn't fit the field. The ship's views are left
// alone in both cases.
template <auto Field>
static bool WriteCamera(Mission& mission, const N5cHandle& value) {
    if (!mission.film || !AssignChecked((*mission.film).*Field, value))
        return false;
    // The ship has its own copy of the camera. Without this step the change would stay in the
    // mission and the current ship would go on with the old one.
    if (ShipTarn* ship = mission.game.playerShip)
        ship->views.film = *mission.film;
    return true;
}

// Builds the entry of one camera field, so that all six share the same check for a running film
// and the same copy to the ship.
template <auto Field>
static constexpr ScenarioMember CameraMember(const char* name) {
    return {.name = name,
            .read = ReadLive<ReadCamera<Field>>,
            .write = WriteLive<WriteCamera<Field>>,
            .hasParts = true};
}

static constexpr ScenarioMember CameraMembers[] = {
    CameraMember<&FilmCamera::position>("position"),
    CameraMember<&FilmCamera::direction>("direction"),
    CameraMember<&FilmCamera::up>("up"),
    CameraMember<&FilmCamera::fov>("fov"),
    CameraMember<&FilmCamera::nearPlane>("nearPlane"),
    CameraMember<&FilmCamera::farPlane>("farPlane"),
};

// ---- scenario.film

N5cHandle MakeInteriorToken(Mission& mission) {
    // A value without members, bound to the mission: the span of members is empty.
    return N5cHandle::New<N5cBoundObject<MissionReference>>(MissionReference(&mission),
                                                            std::span<const ScenarioMember>());
}

// Assigning to `camera` or `interior` as a whole is accepted and changes nothing. The camera is
// changed through its own members.
static constexpr ScenarioMember FilmMembers[] = {
    {.name = "shipVisible",
     .read = ReadLive<[](Mission& mission) {
         return ScriptNumber(mission.game.playerShip && mission.game.playerShip->IsVisible());
     }>,
     .write = WriteLive<[](Mission& mission, const N5cHandle& value) {
         if (mission.game.playerShip)
             mission.game.playerShip->SetVisible(value.GetNumber() != 0);
     }>},
    {.name = "camera",
     .read = ReadLive<[](Mission& mission) {
         return N5cHandle::New<N5cBoundObject<MissionReference>>(MissionReference(&mission), CameraMembers);
     }>,
     .write = WriteLive<[](Mission&, const N5cHandle&) {}>,
     .hasParts = true},
    {.name = "interior",
     .read = ReadLive<MakeInteriorToken>,
     .write = WriteLive<[](Mission&, const N5cHandle&) {}>},
    {.name = "jump", .call = CallLive<JumpPlayer>},
    {.name = "record", .call = CallLive<[](Mission& mission, const Arguments&) {
                           mission.game.StartFilmRecording();
                           return N5cHandle();
                       }>},
    {.name = "stopRecord", .call = CallLive<[](Mission& mission, const Arguments&) {
                               mission.game.StopFilmRecording();
                               return N5cHandle();
                           }>},
};

// Without a film there is no value at all, so scripts reach `jump` and `record` here only between
// StartFilm and StopFilm.
std::optional<N5cHandle> MakeFilmValue(Mission& mission) {
    if (!mission.film)
        return {};
    return N5cHandle::New<N5cBoundObject<MissionReference>>(MissionReference(&mission), FilmMembers);
}

// Until a script places it, the camera looks at the player's ship from behind.
static FilmCamera LookAtShip(const ShipTarn* ship) {
    // Without a ship, or with one that has no record, the camera keeps its default values.
    FilmCamera camera;
    if (!ship || !ship->GetDescription())
        return camera;
    // In the ship's own axes: 15 up and 60 back. The direction is the opposite, (0, -15, 60), so
    // position plus direction is the ship itself. It isn't brought to length 1; it is about 62
    // long.
    const N5mVector back{0, 15, -60}; // metres
    const Whereabouts where = Locate(*ship->GetDescription());
    // Turns a way from the ship's axes into those of the location, and widens it to the precision
    // of positions there.
    const auto toLocation = [&](const N5mVector& way) { return Widen(ToWorld(where.orientation, way)); };
    camera.position = where.position + toLocation(back);
    camera.direction = toLocation(-back);
    camera.up = toLocation({0, 1, 0});
    return camera;
}

// A film that already runs keeps its camera: starting again doesn't move it back behind the ship.
N5cHandle StartFilm(Mission& mission, const Arguments&) {
    if (mission.game.film.recordsMission)
        mission.game.StartFilmRecording();
    if (!mission.film)
        mission.film = LookAtShip(mission.game.playerShip);
    mission.KeepFilming();
    return {};
}

// Recording is stopped before the test for a film, so that happens even when no film runs.
N5cHandle StopFilm(Mission& mission, const Arguments&) {
    if (mission.game.film.recordsMission)
        mission.game.StopFilmRecording();
    if (!mission.film)
        return {};
    mission.KeepFilming(); // the player may just have got another ship
    mission.film.reset();
    // A script may have hidden the ship through `shipVisible`. It is shown again here, whatever it
    // was before the film.
    if (ShipTarn* ship = mission.game.playerShip) {
        ship->views.EndFilm();
        ship->SetVisible(true);
    }
    return {};
}

// ---- Films that move objects

static LiveObject* FindLive(const N5cHandle& value) {
    const dmLocationObject* const record = AsWorldObject(value);
    return record ? FindObjectByDescription(*record) : nullptr;
}

// The animation, its scene, { name of a node => object }, an object or a position and a matrix where the
// scene stands, a camera of the scene, an object that carries it.
N5cHandle PlayObjectFilm(Mission& mission, const Arguments& arguments) {
    constexpr char function[] = "scenario.objectFilm";
    ObjectAnimation::Frame frame;
    // The arguments after the fourth depend on its kind. With an object there, the camera is
    // argument 4 and the carrier 5; with a position, the matrix is 4, the camera 5 and the carrier
    // 6.
    std::uint32_t next = 4;
    if (const LiveObject* place = FindLive(arguments.At(3))) {
        frame.position = place->GetPosition();
        frame.orientation = place->GetOrientation();
    } else {
        // Anything that isn't a live object is read as a position, so a record without a live
        // object ends up here as well.
        frame.position = arguments.NeedVector(3, function);
        const N5cMatrix* const matrix = AsMatrixValue(arguments.At(next).Get());
        if (!matrix)
            arguments.Refuse(next, function, "class N5mMatrix");
        frame.orientation.FromMatrix(matrix->matrix);
        ++next;
    }
    const N5String camera = arguments.Text(next);
    // The carrier may be left out; the frame is then attached to nothing.
    frame.attachedTo = FindLive(arguments.At(next + 1));

    // The key names the node and the value is the object it moves. Values without a live object
    // are skipped, and the film plays with the others.
    TArray<ObjectAnimation::Object> objects;
    const N5cHandle table = arguments.At(2);
    for (std::uint32_t i = 0; i < table.Count(); ++i)
        if (LiveObject* object = FindLive(table.ValueAt(i)))
            objects.Add({table.KeyAt(i).GetString(), object});
    // An empty camera name is passed as null, which stands for no camera of the scene.
    mission.game.AddTask(new ObjectAnimation(arguments.Text(0).CharPtr(), arguments.Text(1).CharPtr(),
                                             objects, frame, camera.IsEmpty() ? nullptr : camera.CharPtr()));
    return {};
}

// ---- The player's seat

N5cHandle EnterTower(Mission& mission, const Arguments&) {
    if (mission.game.playerShip)
        mission.game.playerShip->views.NextTower();
    return {};
}

// Tests the view first, because Next would lead away from FromShip if the player is already there.
N5cHandle ExitTower(Mission& mission, const Arguments&) {
    ShipTarn* const ship = mission.game.playerShip;
    if (ship && ship->observerType != ShipTarn::FromShip)
        ship->views.Next();
    return {};
}

// Models that stand in the cockpit. The ship's record keeps them for saved games.
N5cHandle AddCabinScene(Mission& mission, const Arguments& arguments) {
    // The record and the cabin are served separately. A ship without a cabin at the moment still
    // gets the scene into its record.
    const N5String file = arguments.NeedText(0, "scenario.addCabinScene");
    ShipTarn* const ship = mission.game.playerShip;
    if (dmShip* record = ship ? ship->GetShipRecord() : nullptr)
        record->CabinaRenderElements.Add({file});
    if (ship && ship->GetCabin())
        ship->GetCabin()->AddScene(file);
    return {};
}

// Both have to be emptied: the record alone would leave the models standing in the cabin, and the
// cabin alone would leave them in the saved game.
N5cHandle ClearCabinScenes(Mission& mission, const Arguments&) {
    ShipTarn* const ship = mission.game.playerShip;
    if (dmShip* record = ship ? ship->GetShipRecord() : nullptr)
        record->CabinaRenderElements.Clear();
    if (ship && ship->GetCabin())
        ship->GetCabin()->ClearScenes();
    return {};
}
