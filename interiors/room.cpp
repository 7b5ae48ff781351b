/*
 * Runs the room in which the player is: opens its model, starts its script or restores its saved
 * state, and advances its parts at each update. The constructor loads the model; Begin follows,
 * places the people and only then lets a film go on. The view is the film's while that has a
 * camera, otherwise the room camera's, and eye position and look direction are taken from the same
 * matrix. The gamma table found at the start is the base for the room's look and is put back at
 * the end.
 */
#include "interiors/room.h"

#include "engine/gui/system.h"
#include "engine/render/scene_lights.h"
#include "engine/render/texture_loading.h"
#include "engine/script/vm.h"
#include "game/input/input_system.h"
#include "game/running_game.h"
#include "interiors/interior.h"
#include "mission/mission.h"
#include "objects/scenario.h"
#include "people/characters.h"
#include "platform/files.h"
#include "world/interior.h"
#include "world/read_values.h"

#include <cmath>

InteriorRoom::InteriorRoom(const Plan& plan)
    : N5aTask("room", 150, 0)
    , name(plan.name)
    , game(*RunningGame::Get())
    , interior(plan.interior)
    , objects(*this)
    , people(*this)
    , film(*this)
    , animations(*this)
    , talk(*this) {
    DevGetGammaTable(gammaBefore);
    {
        // Lives only to the end of this block, so it spans the loading of both the model and the
        // reflections.
        const RoomTextures textures;
        if (!plan.model.empty())
            scene.Open(plan.model.c_str(), plan.compressed ? DWORD(OpenCompressed) : 0);
        constexpr char shared[] = "Resources\\InteriorReflect.dds"; // by all rooms, if there is one
        if (FileExists(shared))
            reflections.reset(LoadTextureFile(shared));
    }
    if (!scene.firstRoot)
        return;
    objects.AddSelectableNodes(*scene.firstRoot);
    FindRotationFans(*scene.firstRoot, fans, "RotationFan");
}

void InteriorRoom::Begin(const Plan& plan) {
    if (const dmInteriorRoom* record = interior.GetCurrentRoomRecord())
        objects.AddDescribed(*record); // before the script, which may change them
    N5cHandle saved;
    // Restoring neither posts RoomEnter nor runs the script. On a fresh visit the handle stays
    // empty, also for the film below.
    if (plan.restoring) {
        saved = FindMember(FindMember(game.vm->GetGlobalTable(), "InnerObject"), "RoomData");
        if (saved)
            ReadRoomData(saved);
    } else {
        PostRoomEvent("RoomEnter");
        if (!plan.script.empty())
            game.vm->RunFile(plan.script);
    }
    if (CharactersEnum* everybody = GetStoryPeople())
        everybody->SetRoom(&talk);
    people.PlaceAll();
    film.GoOn(FindMember(saved, "Film")); // it moves them
}

InteriorRoom::~InteriorRoom() {
    SetEnvironmentTexture(nullptr); // which may be ours
    ForgetReferences();
    DevSetGammaTable(gammaBefore);
    DevApplyGamma();
    // The parts of the room still exist here, as members are destroyed only after this body.
    if (film.IsPlaying())
        film.Finish();
    PostRoomEvent("RoomExit");
}

void InteriorRoom::PostRoomEvent(const char* type) const {
    const N5cHandle event = MakeEvent(type);
    event.Member("name").Set(N5String(name));
    game.vm->PostEvent(event);
}

void InteriorRoom::Update() {
    const float time = game.clock.frameTime;
    // With frames at 2, the first update counts down to 1 and the second one goes. The choice is
    // emptied before GoTo runs, so one made in there would not be wiped.
    if (choice && --choice->frames <= 0)
        GoTo(*std::exchange(choice, {}));
    for (RotationFan& fan : fans)
        fan.Advance(time); // a radian a second
    objects.Update();
    film.Update();
    animations.Update();
    camera.isFilmed = game.IsCutScene();
    // When the keys don't belong to the room, the camera gets an empty set of them; the cursor
    // still reaches it.
    camera.Update(time, N5wGetCursorPos(),
                  IsFree() && game.KeysTurnRoom() ? game.inputSystem->GetHeld().keys : std::bitset<256>());
    talk.Update(time);
    people.Update();
}

CharactersEnum* InteriorRoom::GetStoryPeople() const {
    const Mission* const mission = game.scenario ? game.scenario->GetMission() : nullptr;
    return mission ? mission->characters.get() : nullptr;
}

// While somebody talks during a film, a skip goes to the talk; the film is finished only by a skip
// in silence.
void InteriorRoom::Skip() { film.IsPlaying() && !talk.IsTalking() ? film.Finish() : talk.Skip(); }

bool InteriorRoom::OnInput(std::uint32_t type, std::int32_t index, float value) {
    constexpr int firstDigit = 2, lastDigit = 10;
    // Key 2 is answer 1 and key 10 is answer 9. The camera is told of the input in either case.
    const bool isAnswer = type == KeyDown && index >= firstDigit && index <= lastDigit && talk.IsTalking();
    if (isAnswer)
        talk.TakeDigit(index - firstDigit + 1);
    camera.OnInput(type, value, game.clock.frameTime);
    return isAnswer;
}

// ---- The eye

N5mMatrix InteriorRoom::GetViewMatrix() const {
    return film.GetCamera() ? film.GetCamera()->camera : camera.GetView();
}

N5mMatrix InteriorRoom::GetProjection() const {
    const N5tView* const view = film.GetCamera();
    if (!view)
        return camera.GetProjection();
    N5mMatrix projection;
    // The film's view gives the field of view and both planes; its aspect is passed over for that
    // of the room camera.
    const auto& [fov, aspect, nearPlane, farPlane] = view->parameters;
    return N5mMatrix::PerspectiveFov(projection, fov, RoomCamera::Aspect, nearPlane, farPlane);
}

// ---- The picture as a whole

void InteriorRoom::ApplyGamma() const {
    // A gamma of 1 keeps the table found at the start. Otherwise a curve replaces all three
    // channels: with gamma 2, entry 128 becomes (128 / 255) squared, about 0.25. The floor of 0.01
    // matters because an exponent of 0 would make every entry 1.
    GammaTable table = gammaBefore;
    if (look.gamma != 1)
        for (int i = 0; i < 256; ++i)
            table.red[i] = table.green[i] = table.blue[i] =
                std::min(1.f, std::pow(static_cast<float>(i) / 255, std::max(look.gamma, 0.01f)));
    DevSetGammaTable(table);
    DevApplyGamma();
}

N5mVector InteriorRoom::GetCurrentEyePosition() const {
    N5mMatrix fromCamera;
    return N5mMatrix::Inverse(fromCamera, GetViewMatrix()).t;
}

N5mVector InteriorRoom::GetLookDirection() const {
    const N5mMatrix view = GetViewMatrix();
    // The third column of the view matrix is the axis of depth, in the room's coordinates.
    return {view.x.z, view.y.z, view.z.z};
}
