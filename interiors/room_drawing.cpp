/*
 * Draws one frame of a room and finds out what the cursor is on. RenderAndPick leads: it applies
 * the film, picks, draws the room, hands the picked number to PointAt and lets the effects draw on
 * top. Pick and PointAt share one numbering, so the lists of people and objects must not change
 * between them. A click goes from PointAt to Choose, which keeps it in choice and tells the
 * scripts, who may drop it; GoTo then moves the eye for a choice. The room's scene is drawn
 * several times with different callbacks, each time through DrawScene.
 */
#include "effects/explosion_billboards.h"
#include "effects/screen_effect.h"
#include "engine/gui/system.h"
#include "engine/render/scene_lights.h"
#include "engine/script/live_members.h"
#include "engine/script/vm.h"
#include "game/running_game.h"
#include "interiors/interior.h"
#include "interiors/interior_menu.h"
#include "interiors/room.h"
#include "mission/mission.h"
#include "objects/scenario.h"
#include "people/character.h"
#include "world/interior.h"

#include <algorithm>
#include <cctype>

// The picture of a room, and what is under the cursor in it.

namespace {

// Drawn after everything else.
bool IsSeeThrough(N5tNode& node) {
    // A node without a material has an empty name and so counts as opaque, but DrawByMaterial then
    // draws nothing for it.
    const N5tMaterial* const material = node.GetMaterial();
    const std::string_view name = material ? material->name.View() : std::string_view();
    // A part of the name is enough, and case matters: 'GLASS_01' matches, 'glass' doesn't.
    return std::ranges::any_of(
        std::initializer_list<std::string_view>{"GLASS", "DEFAULT", "COVERING_BUMPTTR"},
        [&](std::string_view part) { return name.find(part) != name.npos; });
}

int DrawByMaterial(N5tNode& node, int code, int pass) {
    N5tMaterial* const material = node.GetMaterial();
    if (!material)
        return 0;
    // Code 0 begins the effect and answers with the number of its passes, 1 ends it, and any other
    // code applies the given pass.
    if (code == 0)
        return static_cast<int>(material->Begin());
    if (code == 1)
        material->EndEffect();
    else
        material->ApplyPass(static_cast<unsigned>(pass), &node);
    return 1;
}

} // namespace

// This callback and the next share out the nodes between them by answering 0 passes at code 0. The
// other codes go through untested, so that an effect once begun can also be ended.
const DrawCallback InteriorRoom::OpaqueMaterialCallback = [](N5tNode& node, int code, int pass) {
    return code == 0 && IsSeeThrough(node) ? 0 : DrawByMaterial(node, code, pass);
};
const DrawCallback InteriorRoom::TransparentMaterialCallback = [](N5tNode& node, int code, int pass) {
    return code == 0 && !IsSeeThrough(node) ? 0 : DrawByMaterial(node, code, pass);
};

namespace {

class RoomFog {
public:
    // The fog lasts as long as this object. DrawRoom returns early for a hidden room, and the
    // destructor switches the fog off there too. Without a record, or with one that has no fog,
    // neither end touches the device.
    explicit RoomFog(const dmInteriorRoom* record)
        : on(record && record->Fog) {
        if (!on)
            return;
        const std::uint8_t* colour = record->FogColor;
        DevSetLinearFog(DevMakeColor(colour[0], colour[1], colour[2], 255), record->FogNear, record->FogFar);
        DevSetFogEnabled(1);
    }
    ~RoomFog() {
        if (on)
            DevSetFogEnabled(0);
    }

private:
    const bool on;
};

} // namespace

void InteriorRoom::DrawScene(DWORD flags, DrawExtra extra) {
    if (!scene.firstRoot)
        return;
    // The fans turn their parts for this one draw and put them back afterwards, so no pass starts
    // from a scene that is already turned.
    for (RotationFan& fan : fans)
        fan.Apply();
    scene.firstRoot->Draw(flags, extra);
    for (RotationFan& fan : fans)
        fan.Restore();
}

void InteriorRoom::DrawRoom() {
    const RoomFog fog(interior.GetCurrentRoomRecord());
    const N5mMatrix view = GetViewMatrix();
    DevSetTransform(TransformView, view);
    DevSetTransform(TransformProjection, GetProjection(), 1);
    DevSetTransform(TransformWorld, {});
    DevSetDepthTest(1);
    PrepareShadows();
    lights.Apply(view);
    DrawScene(DrawWithCallback, &OpaqueMaterialCallback);
    if (!IsHidden())
        people.Draw();
    // Set again here and before the glass, so that neither group depends on the lights left behind
    // by the drawing before it.
    lights.Apply(view);
    objects.Draw(0, {});
    animations.Draw(0, {});
    lights.Apply(view);
    // Glass comes after the people, objects and animations, since blending can only show what is
    // already in the picture.
    DrawScene(DrawWithCallback, &TransparentMaterialCallback);
    if (IsHidden())
        return;
    // Shadows darken the room that has been drawn, and the blur works on the picture with the
    // shadows in it, hence the order.
    DrawShadows();
    DrawFocusAndBloom();
}

void InteriorRoom::PrepareShadows() {
    // A hidden room, a film that places the people and the option being off all lead to an empty
    // list; the projector is called all the same.
    const bool hasAny = !IsHidden() && !film.PlacesPeople() && game.details.IsEnabled(Details::ObjectShadows);
    shadows.DrawCasters(hasAny ? people.GetCasters() : std::vector<LightProjector::Caster>());
}

void InteriorRoom::DrawShadows() {
    if (film.PlacesPeople())
        return;
    // Spots under the people take the place of cast shadows when those are switched off. A film
    // that places the people has neither.
    if (!game.details.IsEnabled(Details::ObjectShadows))
        return people.DrawSpots();
    shadows.Darken([this](const DrawCallback& darken) { DrawScene(DrawWithCallback, &darken); });
}

void InteriorRoom::DrawFocusAndBloom() {
    ScreenEffect* const effect = game.screenEffect.get();
    if (!effect || !game.details.IsEnabled(Details::Effects))
        return;
    int flags = 0;
    if ((look.isFocused || talk.IsTalking()) && game.details.IsEnabled(Details::Focus)) {
        // The room's own focus goes before that of a talk. In a talk the distance is the length of
        // the way to the speaker, and look.focusDistance serves if there is none.
        const std::optional<N5mVector> way = look.isFocused ? std::nullopt : talk.GetWayToSpeaker();
        const float focus = way ? way->Length() : look.focusDistance;
        // Without a callback nothing is drawn for the depth, but the pass is ended either way.
        if (const DrawCallback* measure = effect->BeginDepthPass(focus, look.focusDepth)) {
            DrawScene(DrawWithCallback, measure);
            objects.Draw(DrawWithCallback, measure);
            people.DrawAgain(*measure);
        }
        effect->EndDepthPass();
        flags |= ScreenEffect::DepthOfField;
    }
    if (game.details.IsEnabled(Details::Bloom))
        flags |= ScreenEffect::Bloom;
    effect->strength = look.bloomStrength;
    // The kernel size is a float in the room and loses its fraction here: 4.8 gives 4.
    effect->kernel = static_cast<int>(look.bloomKernelSize);
    effect->DrawBlur(flags);
}

void InteriorRoom::RenderAndPick() {
    if (reflections)
        SetEnvironmentTexture(reflections.get());
    // Comes before both picking and drawing, so that both see the same state of the film.
    film.Apply();
    const bool picks = IsFree() && !talk.IsTalking() && !(game.interiorMenu && game.interiorMenu->IsShown());
    // Before the room: its answer waits for all that has been drawn.
    const DWORD picked = picks && !game.capturingSavePicture ? Pick() : 0;
    DrawRoom();
    // A picture for a saved game gets no names and leaves the cursor alone. When picking is ruled
    // out, the cursor goes back to normal, so it doesn't keep the look of the last thing under it.
    if (game.capturingSavePicture)
        ;
    else if (picks)
        PointAt(picked);
    else if (game.interiorMenu)
        game.interiorMenu->SetCursorLook(InteriorMenu::CursorLook::Normal);
    // The tasks get the matrices that are set on the device at this point, not ones worked out
    // anew.
    N5mMatrix view, projection;
    DevGetTransform(TransformView, view);
    DevGetTransform(TransformProjection, projection);
    game.RenderTasks(view, projection, 0, ExplosionElement::RoomMask);
    // The second round is for distortion alone, so it needs the screen effect, the option and at
    // least one running MegaExplosionEmbmPart.
    if (!game.screenEffect || !game.details.IsEnabled(Details::Effects) ||
        !game.FindTask<MegaExplosionEmbmPart>())
        return;
    // Must live until the end of the function, so that the tasks below draw within it.
    const DistortionScope bending(*game.screenEffect);
    game.RenderTasks(view, projection, 0, ExplosionElement::RoomDistortionMask);
}

// ---- What can be clicked: the people, by their numbers from 1 on, then the objects

DWORD InteriorRoom::GetFirstObjectNumber() const { return static_cast<DWORD>(people.GetCount()) + 1; }

DWORD InteriorRoom::Pick() {
    // This runs before DrawRoom, so it has to set the view, the world and the lights for itself.
    const N5mMatrix view = GetViewMatrix();
    DevSetTransform(TransformView, view);
    DevSetTransform(TransformWorld, {});
    lights.Apply(view);
    return picking.Pick(GetProjection(), N5wGetCursorPos(), [&] {
        for (std::size_t i = 0; i < people.GetCount(); ++i) {
            SetPickNumber(static_cast<DWORD>(i) + 1);
            RoomPeople::DrawForPicking(people[i]);
        }
        for (std::size_t i = 0; i < objects.GetCount(); ++i)
            if (objects[i].IsSelectable()) {
                // Objects that can't be selected are passed over but still use up a number, so a
                // number leads straight back to its index. With three people objects[1] gets 5,
                // and Choose works out 5 - 3 - 1 = 1.
                SetPickNumber(static_cast<DWORD>(i) + GetFirstObjectNumber());
                objects[i].DrawPlacedForPicking();
            }
    });
}

namespace {

std::string GetWholeName(const Character& character) {
    return std::string(character.persona.firstName + " " + character.persona.lastName);
}

// Named in what is still to be done.
bool IsWanted(const Character& character, const Scenario* scenario) {
    const Mission* const mission = scenario ? scenario->GetMission() : nullptr;
    const std::string name(character.persona.firstName);
    // An empty first name would be found at any blank, so it is ruled out.
    return mission && !name.empty() && std::ranges::any_of(mission->goals, [&](const MissionTask& goal) {
               // The added blanks let a name match at the very start of the text and put a
               // character after one at its end. For 'Ann', ' Ask Ann. ' matches at 4, and the
               // character at 8 is a dot, so it counts; in 'Annabel' a letter follows, so it
               // doesn't.
               const std::string text = " " + std::string(goal.text) + " ";
               const std::size_t at = text.find(" " + name);
               return goal.visible && goal.state == MissionTask::Active && at != text.npos &&
                      !std::isalpha(static_cast<unsigned char>(text[at + 1 + name.size()]));
           });
}

} // namespace

void InteriorRoom::PointAt(DWORD number) {
    const DWORD first = GetFirstObjectNumber();
    const bool isPerson = number > 0 && number < first, isObject = number >= first;
    // A person without a dialog still gets a name beside the cursor, but can't be clicked.
    const bool isTalker = isPerson && people[number - 1].character.HasDialog();
    if (game.interiorMenu)
        game.interiorMenu->SetCursorLook(isTalker   ? InteriorMenu::CursorLook::Talk
                                         : isObject ? InteriorMenu::CursorLook::Use
                                                    : InteriorMenu::CursorLook::Normal);
    NameWanted(isPerson ? &people[number - 1] : nullptr);
    if (isPerson) {
        constexpr float besideCursor = 0.03f;
        const N5wPoint cursor = N5wGetCursorPos();
        // The factor brings the cursor's place to the scale of the text, 0 to 1 across the screen:
        // 50 becomes 0.5, and the name starts at 0.53.
        WriteName(people[number - 1].character, cursor.x * 0.01f + besideCursor,
                  cursor.y * 0.01f + besideCursor, 0xFFFFFFFF);
    }
    camera.PointAt(isTalker || isObject);
    // TakeClick stands first so that it is called even with nothing under the cursor. Choose
    // relies on a number above 0, which the second test ensures.
    if (camera.TakeClick() && (isTalker || isObject))
        Choose(number);
}

// Over the heads of those of whom the tasks speak.
void InteriorRoom::NameWanted(const RoomPeople::Person* named) const {
    constexpr float overHead = 0.2f; // metres
    constexpr DWORD colour = DevMakeColor(130, 240, 250, 255);
    const N5mMatrix view = GetViewMatrix(), projection = GetProjection();
    for (std::size_t i = 0; i < people.GetCount(); ++i) {
        const Character& character = people[i].character;
        if (&people[i] == named) // beside the cursor
            continue;
        N5mVector seen = people[i].GetHead() + N5mVector{0, 0, overHead};
        seen.TransformPointSelf(view);
        // What is level with the eye or behind it has no place on the screen, and the division
        // below needs z above 0. The font is checked here too, as its width is asked for before
        // WriteName.
        if (!game.font || seen.z <= 0 || !character.HasDialog() || !IsWanted(character, game.scenario.get()))
            continue;
        const float width = game.font->GetTextWidth(GetWholeName(character));
        // Dividing by z gives -1 to 1 around the middle of the screen, which becomes 0 to 1; y is
        // turned over because text counts downwards. Taking off half the width centres the name.
        WriteName(character, 0.5f + 0.5f * seen.x * projection.x.x / seen.z - width / 2,
                  0.5f - 0.5f * seen.y * projection.y.y / seen.z, colour);
    }
}

void InteriorRoom::WriteName(const Character& character, float x, float y, DWORD colour) const {
    if (!game.font)
        return;
    DevApplyStagePreset(0);
    game.font->DrawText(x, y, colour, GetWholeName(character));
}

namespace {

// A script's call drops the choice, unless its first argument is true. The room is held weakly,
// since a script may keep the event for longer than the room lives.
constexpr ScriptMember<WeakReference<InteriorRoom>> Cancel = {
    .name = "cancel", .call = CallLive<[](InteriorRoom& room, const CallArguments& arguments) {
                          if (!arguments.Flag(0))
                              room.ForgetChoice();
                          return N5cHandle();
                      }>};

} // namespace

// Scripts hear of it and have a frame to say that the eye stays where it is.
void InteriorRoom::Choose(DWORD number) {
    constexpr int untilThen = 3; // frames
    // Stored before the event goes out, so that cancel has something to forget. An earlier choice
    // is replaced.
    choice = Choice{{}, {}, untilThen};
    const N5cHandle event = N5cHandle::New<N5cTable>();
    const bool isPerson = number <= people.GetCount();
    event.Member("type").Set(isPerson ? "CharacterClicked" : "ObjectClicked");
    if (isPerson) {
        Character& character = people[number - 1].character;
        choice->person = &character;
        event.Member("characterName").Set(character.persona.name);
        // Without a maker the scripts get the name alone.
        if (characterValueMaker)
            event.Member("character").Set(characterValueMaker(character));
    } else {
        RoomObject& object = objects[number - people.GetCount() - 1];
        choice->object = &object;
        event.Member("objectName").Set(object.name);
    }
    event.Member("cancel").Set(N5cHandle::New<N5cBoundMember<WeakReference<InteriorRoom>>>(this, Cancel));
    game.vm->PostEvent(event);
}

// In front of a person, or to where a thing is, looking back. Parts of the walls have no place of their own.
void InteriorRoom::GoTo(const Choice& chosen) {
    people.TakeLaterPoses();
    // An object that is gone by now gives null, and one at the origin counts as having no place;
    // in both cases the eye stays.
    if (chosen.person) {
        talk.TalkTo(*chosen.person.Get());
    } else if (const RoomObject* const object = chosen.object.Get();
               object && object->position.LengthSquared() > 0) {
        // Kept before the eye moves, as the look back goes from the new place to the old one: from
        // x = 0 to x = 3 the direction is -3 along x.
        const N5mVector before = camera.eye;
        camera.GoTo(object->position);
        camera.SetDirection(before - camera.eye);
    }
}
