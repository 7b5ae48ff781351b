/*
 * Draws the instruments of a cabin into one picture, lays that picture over the faces of the
 * cabin's model and turns the pointer into presses on its buttons. The constructor gives each
 * instrument a place in the picture, either as it lies on one board or packed in rows for separate
 * meshes. Places are centre and size as parts of the picture, with y going down. FindCursor maps
 * the pointer into the same coordinates, so mouse and drawing share the places. DrawInstruments
 * refreshes the picture and then shows it, and commands go to the game through its HudMenu.
 */
#include "player/button_cabin.h"

#include "engine/core/cross.h"
#include "engine/core/string_table.h"
#include "engine/gui/font.h"
#include "engine/render/nodes.h"
#include "engine/render/render_target_scope.h"
#include "engine/render/scene_lights.h"
#include "engine/render/texture_loading.h"
#include "game/hud.h"
#include "game/input/action_bindings.h"
#include "game/menu_commands.h"
#include "game/running_game.h"
#include "player/board_light.h"
#include "player/cabin_colours.h"
#include "player/marks.h"
#include "player/node_stand.h"
#include "player/ship_tarn.h"
#include "ships/ship.h"
#include "weaponry/weapons.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <ranges>
#include <string>

namespace {

constexpr DWORD Chosen = DevMakeColor(0, 255, 255, 255), White = DevMakeColor(255, 255, 255, 255),
                Alarm = DevMakeColor(255, 90, 70, 255);

// What each button sends, and what stands on it.
constexpr struct {
    // The index in this table is also the index in buttons and the number in the model's node
    // name, less one.
    int command;
    const char* text;
} Buttons[] = {{HudCommand::FirstOrder, "hud_board_free"},
               {HudCommand::FirstOrder + 1, "hud_board_object"},
               {HudCommand::FirstOrder + 2, "hud_board_into"},
               {HudCommand::FirstOrder + 3, "hud_board_wing"},
               {HudCommand::FirstCategory, "hud_board_friends"},
               {HudCommand::FirstCategory + 1, "hud_board_enemies"},
               {HudCommand::FirstCategory + 2, "hud_board_stations"},
               {HudCommand::FirstCategory + 3, "hud_board_hostiles"},
               {HudCommand::FirstCategory + 4, "hud_targets_gates"},
               {HudCommand::FirstCategory + 5, "hud_board_others"},
               {HudCommand::PutOutFires, "hud_service_fire"},
               {HudCommand::InstallEquipment, "hud_service_install"},
               {HudCommand::OpenPhone, "hud_service_call"},
               {HudCommand::OpenMap, "hud_service_map"},
               {HudCommand::OpenInfo, "hud_service_tasks"}};
constexpr int FirstService = 10; // from here on they act when they are let go

constexpr float SeenAcross = 0.577f, SeenUp = 0.433f; // metres from the middle, a metre ahead

} // namespace

CabinaHud::CabinaHud(ShipTarn& ship, const std::string& model, const std::string& imagesFolder)
    : CabinaBase(ship, model)
    , screen(LetTurn(FindNode("tv"), 0))
    , caller(FindNode("gtv"))
    , lamp(FindNode("Omni01"))
    , dials(ship)
    , quads("Hud") {
    // Pairs each node's name with the member that receives its place. The two layouts write
    // through these pointers and leave out names that the model doesn't have.
    Places places{{"sistems", &systems},
                  {"main_menu", &targets},
                  {"skorost", &flight},
                  {"weapon", &weapons},
                  {"kren_tong", &dial}};
    for (int i = 0; i < ButtonCount; ++i)
        places.emplace_back(N5String::Format("knopka_%02d", i + 1).CharPtr(),
                            &buttons[static_cast<std::size_t>(i)]);
    // Another model may have a group of that name round its meshes.
    const bool haveMeshes = std::ranges::any_of(places, [this](const auto& place) {
        const N5tNode* const node = FindNode(place.first.c_str());
        return node && HasMeshes(*node);
    });
    if (FindNode("Panel") && !haveMeshes)
        LayOutBoard(places);
    else
        LayOutMeshes(places);
    // Comes after the layout, which makes the faces and their parts of the picture.
    Fill(strip, faces);
    if (caller) {
        // Kept relative to the screen, so that GetCallerStand can multiply it by the screen's
        // present transform and the caller's picture turns along with the screen.
        callerStand = FindStand(*caller) * Inverse(ComputeNodeWorldTransform(screen));
        caller->enabled = 0; // there is nobody, or his picture
    }
    Fill(callerFace, {{{}, {0.5f, 0.5f, 1, -1}}}); // its last row comes first
    // DrawButtons uses a look as the index into looks, so these names must stand in the order of
    // the looks.
    constexpr const char* files[] = {"out", "ovr", "prs", "dwn"};
    for (std::size_t i = 0; i < looks.size(); ++i)
        looks[i].reset(LoadTextureFile((imagesFolder + "\\Buttons_Cabina_" + files[i] + ".tga").c_str()));
}

void CabinaHud::LayOutBoard(const Places& places) {
    const N5mMatrix board = FindStand(*FindNode("Panel"));
    for (const auto& [name, place] : places)
        if (N5tNode* const node = FindNode(name.c_str())) {
            const N5mMatrix stand = FindStand(*node);
            // Measured along the board's half axes, a place runs from -1 to 1. Half way to the
            // right and half way up gives x = (1 + 0.5) / 2 = 0.75 and y = (1 - 0.5) / 2 = 0.25.
            const N5mVector away = stand.t - board.t;
            *place = {(1 + GetPart(away, board.x)) / 2, (1 - GetPart(away, board.y)) / 2,
                      GetPart(stand.x, board.x), GetPart(stand.y, board.y)};
        }
    // The board is a single face that shows the whole picture.
    faces = {{board, {0.5f, 0.5f, 1, 1}}};
    picture = MakePicture(0.93f, 0.21f);
}

// In rows, each as large as it is on the screen.
void CabinaHud::LayOutMeshes(const Places& places) {
    constexpr float apart = 0.01f; // part of the picture
    constexpr float rim = 0.02f;   // metres of both sides together, where nothing is written
    // The share that remains inside the rim. With half a width of 0.1 m it is 1 - 0.02 / 0.2 =
    // 0.9. Small meshes lose 15 percent at the most, so that room for text remains.
    const auto getInside = [](float half) { return 1 - std::min(rim / (2 * half), 0.15f); };
    // The pen: x and top are where the next place begins, bottom is the lowest edge so far.
    float x = apart, top = apart, bottom = apart;
    for (const auto& [name, place] : places) {
        const std::size_t first = faces.size();
        for (const std::string& shown :
             {name, "d_" + name, "d_" + name + "01"}) // buttons, and what is on them
            if (N5tNode* const node = FindNode(shown.c_str()))
                faces.push_back({FindStand(*node), {}});
        // Without a mesh the name takes no room in the row.
        if (faces.size() == first)
            continue;
        // The last mesh found gives the size, and the others of the same name show the same part
        // of the picture.
        const N5mMatrix& stand = faces.back().stand;
        const float away = std::max(stand.t.Length(), 0.1f), halfWidth = stand.x.Length(),
                    halfHeight = stand.y.Length();
        // Half a width of 0.1 m at a distance of 1 m takes 0.1 / 0.577 = 0.17 of the picture. So
        // the picture has more points for what looks larger. The limit lets the widest mesh fit
        // into a row of its own.
        const float width = std::min(halfWidth / (SeenAcross * away), 1 - 2 * apart),
                    height = std::min(halfHeight / (SeenUp * away), 1.0f);
        // No more room beside the last one: a new row begins under the lowest edge.
        if (x + width + apart > 1) {
            x = apart;
            top = bottom + apart;
        }
        *place = {x + width / 2, top + height / 2, width, height};
        x += width + apart;
        bottom = std::max(bottom, top + height);
        // The faces get the full place before the rim is taken off. The picture then covers the
        // whole mesh, while text keeps away from its edge. Buttons aren't cut and react up to
        // their edge.
        for (std::size_t i = first; i < faces.size(); ++i)
            faces[i].part = *place;
        if (!name.starts_with("knopka")) {
            place->width *= getInside(halfWidth);
            place->height *= getInside(halfHeight);
        }
    }
    // There is no picture then, and the methods that need one test for that.
    if (faces.empty())
        return;
    // The height is known only now. Where the rows end at 0.59, the whole is 0.6, and a y of 0.3
    // becomes 0.5. Places and faces must be changed alike, or the mouse and the drawing would no
    // longer agree.
    const float whole = bottom + apart;
    const auto fit = [&](CabinPlace& place) {
        place.y /= whole;
        place.height /= whole;
    };
    for (const auto& [name, place] : places)
        fit(*place);
    for (Face& face : faces)
        fit(face.part);
    picture = MakePicture(1, std::min(whole, 2.0f));
}

CabinaHud::~CabinaHud() {
    if (picture)
        ReleaseRenderTargets(picture);
}

void CabinaHud::Update(float time, float strain) {
    CabinaBase::Update(time, strain);
    // Goes to 0 while a caller's picture is there and to 1 without one; DrawModel turns the screen
    // by it.
    folded = std::clamp(folded + (ship.caller.GetPicture() ? -time : time), 0.0f, 1.0f);
}

// ---- The mouse

bool CabinaHud::FindCursor(float& x, float& y) const {
    if (!picture || !IsPointing(ship.app))
        return false;
    const ScreenView view{ship.GetCockpitMatrix(), ship.GetProjectionMatrix()};
    const N5mVector pointer = ship.GetPointer() * 0.01f, ray = view.GetRay(pointer.x, pointer.y);
    float nearest = std::numeric_limits<float>::max();
    // Meets the ray with each face's plane and keeps the nearest hit, so a face hidden behind
    // another doesn't answer. x and y are written just for a hit.
    for (const auto& [stand, part] : faces) {
        const N5mVector normal = Cross(stand.x, stand.y);
        const float away = stand.t.DotWith(normal) / ray.DotWith(normal);
        // Put as a negation so that a NaN is refused as well, which 0 / 0 gives when the ray runs
        // within the face's plane.
        if (!(away > 0 && away < nearest)) // nor beside it
            continue;
        const N5mVector met = ray * away - stand.t;
        const float across = GetPart(met, stand.x), up = GetPart(met, stand.y);
        if (std::abs(across) > 1 || std::abs(up) > 1)
            continue;
        nearest = away;
        // In a part with centre 0.3 and width 0.2, a hit at across = 0.5 is at 0.35. Up is
        // subtracted because y goes down in the picture.
        x = part.x + part.width * across / 2;
        y = part.y - part.height * up / 2;
    }
    return nearest < std::numeric_limits<float>::max();
}

int CabinaHud::FindButton() const {
    float x = 0, y = 0;
    if (!FindCursor(x, y))
        return None;
    const auto found =
        std::ranges::find_if(buttons, [&](const CabinPlace& button) { return button.Has(x, y); });
    return found == buttons.end() ? None : static_cast<int>(found - buttons.begin());
}

void CabinaHud::Send(int button) const {
    if (ship.app.hudMenu)
        ship.app.hudMenu->Send(Buttons[button].command);
}

bool CabinaHud::Press() {
    const int button = FindButton();
    // Service buttons are only remembered here and send their command in LetGo; the others send it
    // at once.
    if (button >= FirstService)
        held = button;
    else if (button != None) {
        Send(button);
        // Relies on the categories having lower command numbers than the orders.
        if (Buttons[button].command < HudCommand::FirstOrder) // another list begins at its top
            firstTarget = 0;
    }
    return button != None;
}

void CabinaHud::LetGo() {
    const int button = FindButton();
    // The exchange stands first, so that the hold ends even when the pointer has left the buttons,
    // in which case nothing is sent.
    if (std::exchange(held, None) != None && button >= FirstService)
        Send(button);
}

bool CabinaHud::Scroll(int rows) {
    float x = 0, y = 0;
    if (!FindCursor(x, y) || !targets.Has(x, y))
        return false;
    // The lower limit alone. DrawTargets sets the upper one, as it knows the list's length.
    firstTarget = std::max(firstTarget + rows, 0);
    return true;
}

// ---- Drawing

// As he sees it who looks straight ahead. What hangs above his eyes is in nobody's way.
float CabinaHud::FindTop(float left, float right) const {
    // Finds the upper edge of the faces between left and right on the screen, 0 being its top and
    // 1 its bottom. 1 comes back when nothing stands there.
    float top = 1;
    for (const auto& [stand, part] : faces) {
        float begin = 1, end = 0, highest = 1;
        for (const float across : {-1.0f, 1.0f})
            for (const float up : {-1.0f, 1.0f}) {
                const N5mVector corner = stand.t + stand.x * across + stand.y * up;
                // A corner 0.2885 m to the right and 1 m ahead is at 0.5 + 0.5 * 0.5 = 0.75. The
                // least distance keeps corners beside or behind the eye from dividing by zero or
                // changing sides.
                const float away = std::max(corner.z, 0.1f), x = 0.5f + 0.5f * corner.x / (SeenAcross * away);
                begin = std::min(begin, x);
                end = std::max(end, x);
                highest = std::min(highest, 0.5f - 0.5f * corner.y / (SeenUp * away));
            }
        if (stand.t.y < 0 && begin < right && end > left)
            top = std::min(top, highest);
    }
    return top;
}

N5mMatrix CabinaHud::GetCallerStand() const { return callerStand * ComputeNodeWorldTransform(screen); }

float CabinaHud::GetCallerBottom() const {
    const ScreenView view = GetView();
    const N5mMatrix stand = GetCallerStand();
    constexpr float margin = 0.01f;
    float bottom = 0;
    // The corner that is lowest on the screen decides, as the picture may hang at a slant. Without
    // a node for the caller the result is 0.
    for (const float across : {-1.0f, 1.0f})
        for (const float along : {-1.0f, 1.0f})
            bottom = std::max(bottom, view.Project(stand.t + stand.x * across + stand.y * along).y + margin);
    return caller ? bottom : 0;
}

void CabinaHud::DrawModel(DWORD flags, DrawExtra extra) {
    const auto* const light = dynamic_cast<const N5tLight*>(lamp);
    const D3DCOLORVALUE inside = light ? light->light.Diffuse : D3DCOLORVALUE{0.3f, 0.3f, 0.3f, 1};
    // Must be made before the ambient light is set below: it remembers the scene's light and
    // brings it back at the end. Made later, it would leave the cabin's light in the scene.
    const BoardLight board;
    SetAmbientColor(inside.r, inside.g, inside.b, CurrentSceneLights().ambient.a);
    constexpr float widest = 1.3089969f; // 75 degrees
    N5mMatrix turn;
    NodePose pose;
    pose.node = screen;
    // Fully folded, the screen is turned by 75 degrees.
    pose.Apply(turn.RotationY(-widest * folded));
    CabinaBase::DrawModel(flags, extra);
    // Drawn before the pose is restored, because GetCallerStand reads the screen's transform as it
    // is turned now.
    if (IDirect3DTexture9* const head = ship.caller.GetPicture(); head && caller && !extra.callback)
        DrawPicture(GetCallerStand(), callerFace, *head);
    pose.Restore();
}

void CabinaHud::DrawInstruments() {
    N5fFont* const font = ship.app.font.get();
    if (!picture || !font)
        return;
    {
        // The inner block ends this scope before DrawPicture, since a texture can't be drawn into
        // and read from at once.
        const RenderTargetScope target(*picture->Own(0));
        DevClear(ClearTarget, DevMakeColor(6, 16, 22, 255));
        DevApplyStagePreset(0);
        DevSetDepthTest(0);
        dials.DrawHorizon(dial.x, dial.y, dial.height);
        // Before the texts, which lie on the buttons.
        DrawButtons();
        font->BeginBatch();
        DrawLabels();
        DrawSystems();
        DrawTargets();
        DrawFlight();
        DrawWeapons();
        DevApplyStagePreset(0);
        // The collected text has to be written while the picture is still the target.
        font->FlushBatch();
        DevSetDepthTest(1);
    }
    DrawPicture({}, strip, *picture->Own(0));
}

void CabinaHud::DrawButtons() {
    const HudMenu* const menu = ship.app.hudMenu.get();
    const int under = FindButton();
    const auto getLook = [&](int i) {
        // The first match wins: a button held under the pointer looks pressed even if it is
        // switched on, and one that is on doesn't change under the pointer.
        return i == under && held == i                  ? Pressed
               : menu && menu->IsOn(Buttons[i].command) ? Down
               : i == under                             ? Over
                                                        : Out;
    };
    // One round for each look, so that the buttons with the same texture are drawn together.
    for (int look = Out; look < LookCount; ++look) {
        for (int i = 0; i < ButtonCount; ++i)
            if (const CabinPlace& place = buttons[static_cast<std::size_t>(i)]; getLook(i) == look)
                quads.Add({place.x, place.y, place.width, place.height / ScreenQuads::Aspect});
        quads.Draw(looks[static_cast<std::size_t>(look)].get());
    }
}

void CabinaHud::DrawLabels() const {
    N5fFont& font = *ship.app.font;
    for (int i = 0; i < ButtonCount; ++i) {
        const CabinPlace& place = buttons[static_cast<std::size_t>(i)];
        const std::string text = ship.app.actionBindings->NameInputsOnButton(Localise(Buttons[i].text));
        const float width = font.GetTextWidth(text), room = 0.94f * place.width;
        // A text of 0.235 in a room of 0.188 is written at 0.8 of the font's height. A shorter one
        // keeps its size, and the larger divisor also covers an empty text.
        const float size = font.GetHeight() * room / std::max(width, room); // smaller where it is too long
        if (width <= room)
            font.DrawText(place.x - width / 2, place.y - size / 2, BoardText, text);
        else
            font.DrawTextScaled(place.x - room / 2, place.y - size / 2, size, BoardText, text);
    }
}

int CabinaHud::CountRows(const CabinPlace& place) const {
    // The small allowance saves a row that almost fits: a height of 0.195 with lines of 0.05 holds
    // four rows and not three.
    return static_cast<int>((place.height + 0.01f) / ship.app.font->GetHeight());
}

void CabinaHud::WriteRows(const CabinPlace& place, const std::vector<Row>& rows) const {
    N5fFont& font = *ship.app.font;
    const float line = font.GetHeight(), space = font.GetTextWidth(" "), left = place.x - place.width / 2;
    // The widest row sets one size for the whole list, and rows that are cut off below count too.
    // In a place 0.3 wide, a row of 0.4 brings lines of 0.04 down to 0.03.
    float widest = place.width;
    for (const auto& [name, value] : rows)
        widest = std::max(widest, font.GetTextWidth(name.text) + space + font.GetTextWidth(value.text));
    const float size = line * place.width / widest;
    const auto write = [&](float x, float y, const Cell& cell) {
        if (size == line)
            font.DrawText(x, y, cell.colour, cell.text);
        else
            font.DrawTextScaled(x, y, size, cell.colour, cell.text);
    };
    // The spacing stays that of full lines, so smaller text is moved down by half the difference
    // to stand in the middle of its line.
    float y = place.y - place.height / 2 + (line - size) / 2;
    for (const auto& [name, value] : rows | std::views::take(CountRows(place))) {
        write(left, y, name);
        // Values end at the right edge, so their width is taken at the size in which they are
        // written.
        write(left + place.width - font.GetTextWidth(value.text) * size / line, y, value);
        y += line;
    }
}

void CabinaHud::DrawSystems() const {
    constexpr std::pair<int, const char*> shown[] = {{LifeSystem, "hud_system_life"},
                                                     {NavigationSystem, "hud_system_navigation"},
                                                     {EnergySystem, "hud_system_energy"},
                                                     {OrbitalEngines, "hud_system_orbital"},
                                                     {PlanetaryEngines, "hud_system_planetary"},
                                                     {FuelSystem, "hud_system_fuel"}};
    std::vector<Row> rows;
    for (const auto& [system, name] : shown) {
        // Rounded to whole percent: a damage of 0.333 leaves 67. From 25 downwards the number is
        // in the alarm colour, and a system that doesn't work shows a word in its place.
        const auto left = static_cast<int>(100 * (1 - ship.GetSystemArmourDamage(system)) + 0.5f);
        const bool works = ship.IsSystemWorking(system);
        rows.push_back({{Localise(name), BoardLabel},
                        {works ? std::to_string(left) : Localise("hud_system_broken"),
                         works && left > 25 ? BoardText : Alarm}});
    }
    WriteRows(systems, rows);
}

void CabinaHud::DrawTargets() {
    if (!ship.app.hudMenu)
        return;
    const std::vector<HudMenu::Row> known = ship.app.hudMenu->GetTargets();
    // Another list may be shorter than the one that was scrolled.
    const int seen = static_cast<int>(targets.height / ship.app.font->GetHeight());
    // Of 30 targets with room for 8, the first shown is at most number 22. A list shorter than the
    // room always begins at 0.
    firstTarget = std::clamp(firstTarget, 0, std::max(static_cast<int>(known.size()) - seen, 0));
    std::vector<Row> rows;
    for (std::size_t i = static_cast<std::size_t>(firstTarget); i < known.size(); ++i)
        rows.push_back({{known[i].text, known[i].isSelected ? Chosen : White}, {}});
    WriteRows(targets, rows);
}

void CabinaHud::DrawFlight() const {
    const UnitTexts units;
    std::vector<Row> rows{{{Localise("hud_speed"), BoardLabel},
                           {std::string(FormatSpeed(GetShownSpeed(ship), units)), BoardText}}};
    // The row is left out while the ship doesn't know its height.
    if (ship.KnowsHeight())
        rows.push_back({{Localise("hud_altitude"), BoardLabel},
                        {std::string(FormatHeight(ship.altitude, units)), BoardText}});
    WriteRows(flight, rows);
}

// Where there isn't room for all, those that he fires are seen.
void CabinaHud::DrawWeapons() const {
    const Weapons& all = ship.GetWeapons();
    std::vector<const Weapon*> shown;
    // Weapons without info are passed over, so the rows below can use GetInfo without another
    // test.
    for (int i = 0; i < all.Count(); ++i)
        if (all[i].kind != Weapon::Special && all[i].GetInfo() && !all[i].GetInfo()->HudIgnore)
            shown.push_back(&all[i]);
    // WriteRows cuts the list at its end, so the activated ones move to the front and both groups
    // keep their order. With room for all, the ship's own order stays.
    if (std::ssize(shown) > CountRows(weapons))
        std::ranges::stable_partition(shown, &Weapon::IsActivated);
    std::vector<Row> rows;
    for (const Weapon* weapon : shown) {
        // A disabled weapon is shown in the alarm colour even when it is activated.
        const DWORD colour = !weapon->IsEnabled() ? Alarm : weapon->IsActivated() ? Chosen : BoardLabel;
        rows.push_back({{std::string(weapon->GetInfo()->ShortName), colour},
                        {weapon->UsesAmmo() ? std::to_string(weapon->GetAmmo()) : std::string(),
                         weapon->GetAmmo() > 0 ? BoardText : Alarm}});
    }
    WriteRows(weapons, rows);
}
