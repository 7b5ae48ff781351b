/*
 * Keeps the people of one room: takes in the characters whose persona names this room, opens their
 * models, binds their animations and draws them with their lights and shadows. Characters must
 * outlive the people made from them, and their animations have to let go of a scene before it is
 * destroyed. Draw decides who is seen; Update hands that to the animations, and DrawAgain relies
 * on it, so DrawAgain comes after Draw. While a film places people, their own animations and
 * places are left out.
 */
#include "interiors/room_people.h"

#include "effects/kept_states.h"
#include "engine/gui/strip.h"
#include "engine/render/device.h"
#include "engine/render/frustum.h"
#include "engine/render/scene_lights.h"
#include "engine/render/texture_loading.h"
#include "game/running_game.h"
#include "interiors/room.h"
#include "people/characters.h"
#include "platform/log.h"
#include "world/world.h"

#include <algorithm>
#include <cmath>

namespace {

// Hair is lit from one side only.
const DrawCallback DrawWithHair = [](N5tNode& node, int code, int pass) {
    N5tMaterial* const material = node.GetMaterial();
    if (!material)
        return 0;
    const bool isHair = node.name.CompareCString("hair") == 0;
    // Code 0 begins the material, 2 applies one pass, and other codes end it. A pass returns here,
    // before the lights are touched.
    if (code == 2)
        return int(material->ApplyPass(static_cast<unsigned>(pass), &node));
    // Light 1 goes off when hair begins and on when it ends, so that the rest of the body has it
    // again.
    if (isHair)
        SetLightEnabled(code != 0, 1);
    if (code == 0)
        return static_cast<int>(material->Begin());
    material->EndEffect();
    return 0;
};

bool IsInView(const RoomPeople::Person& person) {
    const N5tNode* const root = person.scene.firstRoot;
    if (!root)
        return false;
    N5mMatrix view, projection;
    DevGetTransform(TransformView, view);
    DevGetTransform(TransformProjection, projection);
    N5tFrustum frustum;
    // With the person's place multiplied in, the frustum is in the model's own space, so the
    // sphere of the root can be tested as it is.
    frustum.Build(person.GetPlace() * view, projection, true);
    return frustum.TestSphere(root->centre, root->radius) != 0;
}

bool IsFarAway(const RoomPeople::Person& person) {
    constexpr float far = 500; // metres from the middle of the room
    return person.GetPlace().t.Length() > far;
}

void NoteIfUnseen(const Persona& persona, const dmWorld& world) {
    // An empty location is no mistake: such a character is not meant to be anywhere. For the
    // others a missing room is reported before a missing model.
    if (persona.location.IsEmpty())
        return;
    if (!world.HasRoom(persona.location))
        LogOnce(std::string(persona.name) + " is nowhere: there is no room called '" +
                std::string(persona.location) + "'");
    else if (persona.model.IsEmpty())
        LogOnce(std::string(persona.name) + " has no model: nobody sees him in '" +
                std::string(persona.location) + "'");
}

} // namespace

// ---- One of them

N5mMatrix RoomPeople::Person::GetPlace() const {
    // A film moves the people itself, so the persona's place must not be added to that.
    if (isFilmed)
        return {};
    N5mMatrix place;
    place.RotationZ(character.persona.rotation);
    place.t = character.persona.position;
    return place;
}

N5mVector RoomPeople::Person::GetHead() const {
    // A focus point is returned as it is and so must already be in the room's space. Otherwise the
    // head is guessed from the model's sphere: a centre at a height of 0.9 and a radius of 1 give
    // 1.65, which is then brought to the person's place. Without a model it is 1.6.
    if (character.persona.focusPoint)
        return *character.persona.focusPoint;
    const N5tNode* const root = scene.firstRoot;
    N5mVector head = root ? root->centre + N5mVector{0, 0, root->radius * 0.75f} : N5mVector{0, 0, 1.6f};
    return head.TransformPointSelf(GetPlace());
}

// ---- Coming and going

RoomPeople::RoomPeople(InteriorRoom& room)
    : room(room)
    , shadowTexture(LoadTextureFile("Resources/Rooms/shadow.tga")) {
    // A square of side 1 around the origin, so that DrawSpots can scale it directly to metres.
    const auto square = N5wMakeQuad({-0.5f, 0.5f, -0.5f, 0.5f}, N5wWholeTexture);
    shadow.reset(DevMakeVertexBuffer(square.data(), sizeof square, N5wQuadVertex::Format));
}

RoomPeople::~RoomPeople() {
    for (const auto& person : people)
        person->character.animations.SetScene(nullptr);
}

void RoomPeople::PlaceAll() {
    const CharactersEnum* const all = room.GetStoryPeople();
    // Place is called for everybody in the story, also for those who belong elsewhere, because it
    // removes those who have left.
    for (std::size_t i = 0; all && i < all->GetCount(); ++i) {
        Place(all->At(i));
        NoteIfUnseen(all->At(i).persona, *room.game.world);
    }
}

void RoomPeople::Place(Character& character) {
    // Can be called again at any time. Someone who is already here with the same model is left
    // alone and his animations go on; a changed model or location removes him first.
    const bool belongs = !character.persona.model.IsEmpty() && character.persona.location == room.name;
    if (const Person* there = Find(character); belongs && there && there->model == character.persona.model)
        return;
    Remove(character); // or he comes anew, with another model
    if (!belongs)
        return;
    character.NoteMissingDialog();
    auto person = std::make_unique<Person>(character);
    const RoomTextures textures;
    // This copy lets a later call notice that the persona has been given another model.
    person->model = character.persona.model;
    person->scene.Open(person->model.CharPtr(), OpenCompressed);
    if (person->scene.firstBone)
        person->mouth.emplace(*person->scene.firstBone);
    // The person lives on the heap, so the address of his scene stays valid when the list takes
    // him over and grows.
    BindScenes(*person);
    people.push_back(std::move(person));
}

// He moves together with what he sits on.
void RoomPeople::BindScenes(Person& person) {
    for (std::size_t i = 0; i < room.objects.GetCount(); ++i)
        if (N5tScene* scene = room.objects[i].GetAnimatedScene())
            person.character.animations.AddScene(*scene);
    person.character.animations.SetScene(&person.scene);
}

void RoomPeople::BindScenesAnew() {
    // Needed whenever an object with an animated scene comes or goes. The old binding is dropped
    // first, so that no scene of a removed object stays in it.
    for (const auto& person : people) {
        person->character.animations.SetScene(nullptr);
        BindScenes(*person);
    }
}

void RoomPeople::Remove(const Character& character) {
    const auto found =
        std::ranges::find_if(people, [&](const auto& person) { return &person->character == &character; });
    if (found == people.end())
        return;
    (*found)->character.animations.SetScene(nullptr);
    people.erase(found);
}

RoomPeople::Person* RoomPeople::Find(const Character& character) const {
    const auto found =
        std::ranges::find_if(people, [&](const auto& person) { return &person->character == &character; });
    return found == people.end() ? nullptr : found->get();
}

// ---- Films, which place everybody

void RoomPeople::TakeLaterPoses() {
    for (const auto& person : people)
        person->character.animations.ApplyLater(true);
}

void RoomPeople::PrepareForFilm(N5skHash& targets) {
    TakeLaterPoses();
    for (const auto& person : people)
        targets.AddScene(&person->scene);
}

void RoomPeople::RestartAnimations() {
    for (const auto& person : people)
        person->character.animations.Restart();
}

// ---- A frame

void RoomPeople::Update() {
    // In a film the people's own animations stand still, or they would work against it. Mouths go
    // on moving either way.
    const bool isFilm = room.film.PlacesPeople();
    for (const auto& person : people) {
        person->isFilmed = isFilm;
        if (!isFilm)
            person->character.animations.Update(person->isSeen);
        if (person->mouth)
            person->mouth->Update(room.game.clock.frameTime);
    }
}

// Right below: lamps hang from the ceiling.
void RoomPeople::DrawSpots() {
    // The spot lies 1.5 centimetres above the person's position, since at the height of the floor
    // the two surfaces would flicker through each other.
    constexpr float width = 1.1f, overFloor = 0.015f; // metres
    const KeptStates kept;
    DevApplyStagePreset(0);
    DevSetDepthTest(1);
    // Depth is tested but not written: things in front still cover a spot, and spots that overlap
    // do not cut each other off.
    DevGetDevice()->SetRenderState(D3DRS_ZWRITEENABLE, 0);
    DevSetRenderState(StateLighting, 0);
    DevSetRenderState(StateCull, D3DCULL_NONE);
    DevSetTexture(shadowTexture.get(), 0);
    for (const auto& person : people) {
        N5mMatrix place;
        place.Scaling(width, width, 1);
        place.t = person->character.persona.position + N5mVector{0, 0, overFloor};
        DevPushWorldMatrix(place, 1);
        DevDrawVertexBuffer(shadow.get(), sizeof(N5wQuadVertex), N5wQuadVertex::Format, D3DPT_TRIANGLESTRIP,
                            0, 2);
        DevPopWorldMatrix();
    }
}

// Only near by: each of them is drawn three times, and blurred.
bool RoomPeople::HasFineFace(Person& person) {
    constexpr float near = 4; // metres
    // Prepare stands last, so it runs just for those who pass the other tests.
    return person.character.persona.advancedFace && room.game.details.IsEnabled(Details::Faces) &&
           (person.GetHead() - room.GetCurrentEyePosition()).Length() < near && faces.Prepare(person.scene);
}

// Between the eye and whoever speaks: he would fill the picture. Those beside them stay.
bool RoomPeople::IsInTheWay(const Person& person) const {
    constexpr float apart = 0.3f, wide = 0.6f; // metres
    if (!room.talk.IsTalking() || room.film.GetCamera())
        return false;
    const std::optional<N5mVector> toSpeaker = room.talk.GetWayToSpeaker();
    const N5mVector way = person.GetHead() - room.GetCurrentEyePosition();
    // The margin also keeps the speaker from hiding himself. If the way to him has no length, the
    // right side is negative and the function ends here, before the division.
    if (!toSpeaker || way.Length() > toSpeaker->Length() - apart)
        return false;
    // The point on the line to the speaker that is as far from the eye as this head. With the
    // speaker 3 metres ahead, a head 1.5 ahead and 0.4 aside is about 0.4 from that point and is
    // hidden; one 1 metre aside is about 1.04 from it and stays.
    const N5mVector covered = *toSpeaker * (way.Length() / toSpeaker->Length());
    return std::hypot(way.x - covered.x, way.y - covered.y) < wide; // however tall they are
}

void RoomPeople::Draw() {
    // The face drawer reports whether it has handled the node; if not, the node is drawn like
    // everyone else's.
    const DrawCallback withFineFace = [this](N5tNode& node, int code, int pass) {
        int result = 0;
        return faces.Draw(node, code, pass, result) ? result : DrawWithHair(node, code, pass);
    };
    for (const auto& person : people) {
        person->isSeen = IsInView(*person) && !IsInTheWay(*person);
        if (!person->isSeen)
            continue;
        // Lights depend on where the head is, so they are set anew for each person before drawing.
        room.lights.ApplyToPerson(person->GetHead());
        DevPushWorldMatrix(person->GetPlace(), 1);
        person->scene.firstRoot->Draw(DrawWithCallback | DrawUnculled,
                                      HasFineFace(*person) ? &withFineFace : &DrawWithHair);
        DevPopWorldMatrix();
    }
}

// Goes by the choice of the last Draw and uses the same places and flags, so the second drawing
// covers the first exactly.
void RoomPeople::DrawAgain(const DrawCallback& callback) const {
    for (const auto& person : people)
        if (person->isSeen) {
            DevPushWorldMatrix(person->GetPlace(), 1);
            person->scene.firstRoot->Draw(DrawWithCallback | DrawUnculled, &callback);
            DevPopWorldMatrix();
        }
}

// Must come after Draw, which sets isSeen from the player's view. A camera may show those far
// away, so their animations have to count them as seen.
void RoomPeople::WatchThoseFarAway() {
    for (const auto& person : people)
        person->isSeen |= IsFarAway(*person);
}

void RoomPeople::DrawThoseFarAway() {
    // Does not ask isSeen, which speaks of the player's view and not of the camera's. The root is
    // tested here instead.
    for (const auto& person : people)
        if (N5tNode* const root = person->scene.firstRoot; root && IsFarAway(*person)) {
            room.lights.ApplyToPerson(person->GetHead());
            DevPushWorldMatrix(person->GetPlace(), 0);
            root->Draw(DrawWithCallback | DrawUnculled, &DrawWithHair);
            DevPopWorldMatrix();
        }
}

// Far away no shadow falls into the room.
std::vector<LightProjector::Caster> RoomPeople::GetCasters() const {
    std::vector<LightProjector::Caster> casters;
    // People out of view are included, since their shadows can still fall into it.
    for (const auto& person : people)
        if (N5tNode* const root = person->scene.firstRoot; root && !IsFarAway(*person)) {
            const N5mMatrix place = person->GetPlace();
            N5mVector centre = root->centre;
            centre.TransformPointSelf(place);
            // The nearest character light gives the direction of the shadow; without one, the
            // first light of the room does.
            const RoomLights::CharacterLight* const own = room.lights.FindNearest(centre);
            const D3DVECTOR& light = own ? own->Light0.Direction : room.lights.lights[0].Direction;
            casters.push_back({*root, place, {light.x, light.y, light.z}, centre, root->radius});
        }
    return casters;
}

void RoomPeople::DrawForPicking(Person& person) {
    // False also for someone without a model, so the root can be dereferenced below.
    if (!IsInView(person))
        return;
    DevPushWorldMatrix(person.GetPlace(), 1);
    DrawPickable(*person.scene.firstRoot);
    DevPopWorldMatrix();
}
