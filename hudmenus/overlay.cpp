#include "app/game_app.h"
#include "app/input/mouse_settings.h"
#include "engine/core/ini_cache.h"
#include "engine/gui/font.h"
#include "engine/render/texture_loading.h"
#include "engine/script/vm.h"
#include "hudmenus/hud.h"
#include "hudmenus/marks.h"
#include "hudmenus/screen_quads.h"
#include "hudmenus/sight_panel.h"
#include "objects/physics/body_frame.h"
#include "player/ship_tarn.h"
#include "ships/ship_parts.h"
#include "universe/location.h"
#include "weaponry/weapons.h"
#include "world/location.h"
#include "world/selection.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace {

// The pictures, by what they are for. Those of sides stand in the order of Neutral, Friend and Enemy.
enum Picture : std::size_t {
    NeutralArrow,
    FriendArrow,
    EnemyArrow,
    NeutralCorner,
    FriendCorner,
    EnemyCorner,
    SteeringArrow,
    LastSteeringArrow,
    AimingCross,
    CheckPointMark,
    CheckPointArrow,
    PictureCount,
};
constexpr const char* PictureFiles[] = {"nav_yellow", "nav_green",  "nav_red",       "gab_yellow",
                                        "gab_green",  "gab_red",    "arrow",         "arrow_red",
                                        "krest",      "checkPoint", "checkPoint_nav"};
static_assert(std::size(PictureFiles) == PictureCount);

constexpr DWORD SideColours[] = {DevMakeColor(255, 255, 0, 255), DevMakeColor(16, 230, 0, 255),
                                 DevMakeColor(255, 0, 0, 255)};
constexpr DWORD CheckPointColour = DevMakeColor(0, 255, 255, 255);
constexpr float LeastSize = 0.06f; // of a frame
constexpr int SideCount = 3;

constexpr DWORD WithAlpha(DWORD colour, std::uint8_t alpha) {
    return (colour & 0xFFFFFF) | DWORD(alpha) << 24;
}
constexpr DWORD White(std::uint8_t alpha) { return WithAlpha(0xFFFFFF, alpha); }

// How much is shown of each side, from everything to nothing.
enum Mode : int { DebugTexts = 0, Distances = 1, Names = 2, Frames = 3, Nothing = 4 };

// Something that may get a mark.
struct Candidate {
    TVector<double> position;
    float radius = 0;
    Mark mark;
    const DynamicShip* ship = nullptr;
};

class Overlay final : public HUD {
public:
    explicit Overlay(GameApp& game)
        : game(game)
        , quads("Hud")
        , panel(game) {
        const DeviceScope scope("Hud");
        for (std::size_t i = 0; i < PictureCount; ++i)
            pictures[i] =
                LoadTextureFile(("Resources\\HudElements\\" + std::string(PictureFiles[i]) + ".tga").c_str());
        IniGetInt(mostArrows, game.settingsPath, "SETTINGS", "HudMaxNumberArrows");
        IniGetFloat(arrowsRadius, game.settingsPath, "SETTINGS", "HudArrowsRotateRadius");
        IniGetFloat(arrowSize, game.settingsPath, "SETTINGS", "HudSmallArrowLength");
        IniGetFloat(arrowStep, game.settingsPath, "SETTINGS", "HudLenBetweenArrow");
    }
    ~Overlay() override {
        for (IDirect3DTexture9*& picture : pictures)
            DevReleaseTexture(picture);
    }

    void Draw(Pass pass) override;
    void DrawSight(const ShipTarn& ship) override { panel.Draw(ship, units); }

    // ---- Outlines

    bool Accepts(StaticObject& object, int& kind) override {
        const dmLocationObject* record = silhouettes ? object.GetDescription() : nullptr;
        if (record)
            kind = record->Hostility == Neutral ? 0 : 1;
        return record != nullptr;
    }
    void BeginStencilMark() override;
    void EndStencilMark() override;

    // ---- How much is shown

    void Reset() override { modes.fill(Distances); }
    void NextHudMode() override { ChangeModes(1, Distances); }
    void PrevHudMode() override { ChangeModes(-1, Nothing); }
    void ToggleSilhouettes() override { silhouettes = !silhouettes; }
    void ToggleHeightRenderType() override { sameHeightOnly = !sameHeightOnly; }

private:
    std::vector<Candidate> Collect() const;
    bool IsBehindPlanet(const TVector<double>& position) const;
    bool IsAtShownHeight(const Candidate& candidate) const;
    ScreenView::Place Project(const TVector<double>& position) const;
    float GetSize(const Candidate& candidate, const ScreenView::Place& place) const;

    void DrawArrows();
    void DrawSquares();
    void DrawSteering();
    void DrawLead(const Candidate& candidate);
    void DrawTrail(const Candidate& candidate);
    void DrawSquare(const Square& square);
    void DrawCaption(const Square& square, DWORD colour);
    N5String GetCaption(const Square& square) const;
    void LockWeapons(const std::vector<Candidate>& candidates);
    void DrawArrow(const Arrow& arrow);
    void ChangeModes(int step, int insteadOfDebug);

    GameApp& game;
    ScreenQuads quads;
    SightPanel panel;
    const UnitTexts units;
    std::array<IDirect3DTexture9*, PictureCount> pictures{};
    std::array<int, SideCount> modes{Distances, Distances, Distances};
    bool silhouettes = false;
    bool sameHeightOnly = false;
    float leadFade = 0; // 1: the aiming cross stands where to aim
    ScreenView view;    // of this frame

    // The row of arrows that shows how the mouse steers, per cent of the screen.
    int mostArrows = 3;
    float arrowsRadius = 1.5f, arrowSize = 3.5f, arrowStep = 2.5f;
};

void Overlay::Draw(Pass pass) {
    const ShipTarn* ship = game.playerShip;
    if (!ship)
        return;
    view = {ship->GetViewMatrix(), ship->GetProjectionMatrix()};
    DevApplyStagePreset(0);
    DevSetDepthTest(0);
    if (pass == Steering)
        DrawSteering();
    else if (pass == Arrows)
        DrawArrows();
    else
        DrawSquares();
    DevSetDepthTest(1);
}

// ---- What there is to mark

// A script or the player has selected it.
std::vector<Candidate> Overlay::Collect() const {
    std::vector<Candidate> found;
    const ShipTarn& player = *game.playerShip;
    const dmLocationObject* own = player.GetDescription();
    const bool outlaw = own && own->Hostility == Enemy; // all that have a side are against him
    const auto sideOf = [&](int hostility) {
        return std::clamp(outlaw && hostility != Neutral ? +Enemy : hostility, 0, 2);
    };

    if (const SelectedWorldPoint* point = GetSelectedWorldPoint()) {
        Candidate candidate{point->position, point->radius, {}, nullptr};
        candidate.mark.side = sideOf(point->hostility);
        candidate.mark.marked = candidate.mark.selected = true;
        found.push_back(candidate);
    }
    const dmLocationObject* selected = GetSelectedWorldObject();
    for (std::uint32_t i = 0; i < AllCollection<StaticObject>::Array.Count(); ++i) {
        const StaticObject& object = *AllCollection<StaticObject>::Array[i];
        const dmLocationObject* record = object.GetDescription();
        if (!record || record == own || (record->flags == 0 && record != selected))
            continue;
        Candidate candidate{
            object.GetPosition(), object.GetRadius(), {}, dynamic_cast<const DynamicShip*>(&object)};
        candidate.mark.object = &object;
        candidate.mark.type = record->typeRecord;
        candidate.mark.side = sideOf(record->Hostility);
        candidate.mark.selected = record == selected;
        candidate.mark.marked = candidate.mark.selected || (record->flags & dmLocationObject::SelectedBold);
        if (candidate.mark.selected || !IsBehindPlanet(candidate.position))
            found.push_back(candidate);
    }
    const dmLocation* location = game.starSystem ? game.starSystem->GetDescription() : nullptr;
    for (std::uint32_t i = 0; location && i < location->checkPoints.Count(); ++i) {
        Candidate candidate{location->checkPoints[i].Position, 0, {}, nullptr};
        candidate.mark.checkPoint = true;
        found.push_back(candidate);
    }
    return found;
}

// The ground lies between it and the player.
bool Overlay::IsBehindPlanet(const TVector<double>& position) const {
    const dmLocation* location = game.starSystem ? game.starSystem->GetDescription() : nullptr;
    if (!location || location->kind == LocationKind::Asteroid)
        return false;
    const double radius = game.starSystem->Radius() * 1000. - 1;
    const TVector<double> eye = game.playerShip->GetPosition(), way = position - eye;
    const double length = way.Length();
    if (length <= 0)
        return false;
    const double nearest = std::clamp(-eye.DotWith(way) / (length * length), 0.0, 1.0); // to the centre
    return nearest > 0 && nearest < 1 && (eye + way * nearest).Length() < radius;
}

bool Overlay::IsAtShownHeight(const Candidate& candidate) const {
    if (!sameHeightOnly || candidate.mark.marked)
        return true;
    constexpr double low = 100000, high = 50000; // metres
    const double ground = game.starSystem ? game.starSystem->Radius() * 1000. : 0;
    const double its = candidate.position.Length() - ground,
                 own = game.playerShip->GetPosition().Length() - ground;
    return (its < low && own < low) || (its > high && own > high);
}

ScreenView::Place Overlay::Project(const TVector<double>& position) const {
    const ShipTarn& ship = *game.playerShip;
    return view.Project(ToBody(ship.GetOrientation(), (position - ship.GetPosition()).ToFloat()));
}

float Overlay::GetSize(const Candidate& candidate, const ScreenView::Place& place) const {
    const float depth = std::max(std::abs(place.depth), 0.001f);
    return std::max(candidate.radius * view.projection.x.x / depth, LeastSize);
}

// ---- Arrows at the border

void Overlay::DrawArrows() {
    std::vector<Arrow> arrows;
    for (const Candidate& candidate : Collect()) {
        const ScreenView::Place place = Project(candidate.position);
        const float margin = GetSize(candidate, place) / 2;
        const auto isInside = [margin](float at) { return at >= -margin && at <= 1 + margin; };
        const auto away = static_cast<float>((candidate.position - game.playerShip->GetPosition()).Length());
        constexpr float farthest = 100000;
        if ((place.depth > 0 && isInside(place.x) && isInside(place.y)) || away >= farthest ||
            modes[static_cast<std::size_t>(candidate.mark.side)] == Nothing)
            continue;
        Arrow arrow{candidate.mark, std::abs(place.depth), away};
        const bool behind = place.depth < 0; // it was mirrored once by the projection already
        arrow.x = behind ? 1 - place.x : place.x;
        arrow.y = behind ? 1 - place.y : place.y;
        AddArrow(arrows, arrow);
    }
    for (const Arrow& arrow : arrows)
        DrawArrow(arrow);
}

void Overlay::DrawArrow(const Arrow& arrow) {
    constexpr float border = 0.475f;
    const float x = arrow.x - 0.5f, y = arrow.y - 0.5f;
    const float longest = std::max({std::abs(x), std::abs(y), 0.001f});
    const float part = border / longest * (arrow.marked ? 0.96f : 1);
    const float size = arrow.marked ? 0.075f : 0.05f;
    const bool bright = arrow.selected || arrow.checkPoint;
    quads.Add({0.5f + x * part, 0.5f + y * part, size, size, std::atan2(y, x),
               White(bright ? 255 : HudAlphaForDistance(arrow.distance))});
    quads.Draw(
        pictures[arrow.checkPoint ? +CheckPointArrow : NeutralArrow + static_cast<std::size_t>(arrow.side)]);
}

// ---- Frames round what is seen

void Overlay::DrawSquares() {
    std::vector<Square> squares;
    const std::vector<Candidate> candidates = Collect();
    for (const Candidate& candidate : candidates) {
        const ScreenView::Place place = Project(candidate.position);
        if (candidate.mark.selected)
            DrawTrail(candidate);
        if (place.depth <= 0 || !IsAtShownHeight(candidate))
            continue;
        const float size = GetSize(candidate, place);
        Square square{candidate.mark, size, size,
                      static_cast<float>((candidate.position - game.playerShip->GetPosition()).Length()),
                      true};
        square.x = place.x;
        square.y = place.y;
        if (std::abs(place.x - 0.5f) < 0.5f + size / 2 && std::abs(place.y - 0.5f) < 0.5f + size / 2)
            AddSquare(squares, square);
        if (candidate.ship && candidate.mark.selected && candidate.mark.side == Enemy)
            DrawLead(candidate);
    }
    LockWeapons(candidates);
    if (game.font)
        game.font->BeginBatch();
    for (const Square& square : squares)
        DrawSquare(square);
    if (game.font) {
        DevApplyStagePreset(0);
        game.font->FlushBatch();
    }
}

void Overlay::DrawSquare(const Square& square) {
    if (modes[static_cast<std::size_t>(square.side)] == Nothing)
        return;
    const bool bright = square.selected || square.checkPoint;
    const std::uint8_t alpha = bright ? 255 : HudAlphaForDistance(square.GetDistance());
    DrawCaption(square, WithAlpha(square.checkPoint ? CheckPointColour : SideColours[square.side], alpha));
    if (square.checkPoint) {
        quads.Add({square.x, square.y, 0.03f, 0.03f, 0, White(alpha)});
        return quads.Draw(pictures[CheckPointMark]);
    }
    IDirect3DTexture9* const corner = pictures[NeutralCorner + static_cast<std::size_t>(square.side)];
    TextureLevelDesc size{};
    if (corner)
        DevGetTextureLevelDesc(size, corner, 0);
    // What fills the picture needs no frame round it.
    constexpr float closeUp = 0.675f;
    const float width = square.width > closeUp ? 0.03f : square.width,
                height = square.width > closeUp ? 0.03f : square.height;
    const ScreenQuads::Shape frame{square.x, square.y, width, height, 0, White(alpha)};
    quads.AddCorners(frame, static_cast<float>(size.width), 0);
    if (square.marked)
        quads.AddCorners(frame, static_cast<float>(size.width), 5);
    quads.Draw(corner);
}

N5String Overlay::GetCaption(const Square& square) const {
    const int mode = modes[static_cast<std::size_t>(square.side)];
    std::string text;
    const auto add = [&text](const N5String& line) {
        if (!line.IsEmpty())
            text += (text.empty() ? "" : "\n") + std::string(line);
    };
    if (mode <= Distances)
        add(FormatDistance(square.GetDistance(), units));
    if (mode < Frames && square.count > 1)
        add(N5String::Format("%d %s", square.count, units.pieces.CharPtr()));
    const dmLocationObject* record = square.object ? square.object->GetDescription() : nullptr;
    if (mode < Frames && record) {
        if (!record->Brand.IsEmpty() && square.count == 1)
            add(record->Brand);
        else if (square.type && record->ShowHudType && square.showsType)
            add(square.type->HUDType);
    }
    if (mode == DebugTexts && square.object)
        add(square.object->GetDebugText({}));
    return text;
}

void Overlay::DrawCaption(const Square& square, DWORD colour) {
    const N5String text = GetCaption(square);
    if (!game.font || text.IsEmpty())
        return;
    const float width = game.font->GetTextWidth(text);
    float x = square.x + square.width / 2, y = square.y - square.height * 2 / 3;
    if (x + width > 1)
        x = square.x - square.width / 2 - width;
    if (y < 0)
        y += square.height * ScreenQuads::Aspect - game.font->GetHeight();
    if (y > 0)
        game.font->DrawText(x, y, colour, text);
}

// Where to aim, so that the shots and the target meet.
void Overlay::DrawLead(const Candidate& candidate) {
    const ShipTarn& ship = *game.playerShip;
    const Weapons& weapons = ship.GetParts().weapons;
    const float speed = weapons.GetAverageShotSpeed(Weapon::Primary),
                range = weapons.GetMaxRange(Weapon::Primary);
    const N5mVector way = (candidate.position - ship.GetPosition()).ToFloat();
    N5mVector lead;
    if (range <= 0 || speed <= 0 ||
        !PredictHit(way, candidate.ship->GetVelocity() - ship.GetVelocity(), speed, lead))
        return;
    const float time = std::max(game.clock.frameTime, 0.0001f), kept = 1 - std::pow(0.3f, 0.07f / time);
    leadFade = kept * leadFade + (1 - kept) * (way.Length() < range ? 1.0f : 0.0f);
    const ScreenView::Place place =
        view.Project(ToBody(ship.GetOrientation(), way + (lead - way) * leadFade));
    if (place.depth <= 0)
        return;
    const auto light = static_cast<std::uint8_t>(255 * (0.5f + 0.5f * leadFade));
    quads.Add({place.x, place.y, 0.02f, 0.02f, 0, DevMakeColor(light, light, light, light)});
    quads.Draw(pictures[AimingCross]);
}

// Small arrows from the middle towards what is selected and not ahead.
void Overlay::DrawTrail(const Candidate& candidate) {
    const ScreenView::Place place = Project(candidate.position);
    float x = place.x - 0.5f, y = place.y - 0.5f;
    if (place.depth < 0) {
        const float length = std::max(std::hypot(x, y), 0.001f);
        x *= -1.5f / length;
        y *= -1.5f / length;
    }
    const float length = std::hypot(x, y);
    constexpr float ahead = 0.1414f;
    if (length < ahead)
        return;
    const int count = std::min(static_cast<int>(length * 10), 10);
    for (int i = 1; i <= count; ++i) {
        const float part = 0.1f * static_cast<float>(i) / length,
                    size = 0.04f * static_cast<float>(i + 1) / static_cast<float>(i + 2);
        quads.Add({0.5f + x * part, 0.5f + y * part, size, size, std::atan2(y, x), White(160)});
    }
    quads.Draw(pictures[NeutralArrow + static_cast<std::size_t>(candidate.mark.side)]);
}

// Missiles lock on to the selected enemy as long as he is ahead and in reach.
void Overlay::LockWeapons(const std::vector<Candidate>& candidates) {
    Weapons& weapons = game.playerShip->GetWeapons();
    bool locks = false;
    for (const Candidate& candidate : candidates) {
        const ScreenView::Place place = Project(candidate.position);
        if (!candidate.mark.selected || candidate.mark.side != Enemy || !candidate.mark.object ||
            place.depth <= 0 || std::abs(place.x - 0.5f) > 0.5f || std::abs(place.y - 0.5f) > 0.5f)
            continue;
        const double away = (candidate.position - game.playerShip->GetPosition()).Length();
        if (2 * weapons.GetMaxRange(Weapon::Secondary) <= away)
            continue;
        weapons.SetTargetAll(const_cast<StaticObject*>(candidate.mark.object));
        locks |= weapons.StartLockSecondary();
    }
    if (!locks)
        weapons.StopLockSecondary(false);
}

// ---- How the mouse steers

void Overlay::DrawSteering() {
    const float x = (cursorX - 50) * 0.02f, y = (cursorY - 50) * 0.02f * 0.75f;
    const float length = std::hypot(x, y);
    if (length * length <= 0.02f || mouseSettings.hudMode == 0 || game.primaryInput == 1)
        return;
    const int count = std::min(mostArrows, static_cast<int>(length * static_cast<float>(mostArrows + 1)));
    for (int i = 0; i < count; ++i) {
        const float away = (arrowsRadius + arrowStep * static_cast<float>(i + 1)) * 0.01f / length;
        quads.Add({0.5f + x * away, 0.5f + y * away * ScreenQuads::Aspect, arrowSize * 0.01f,
                   arrowSize * 0.01f, std::atan2(y, x)});
        quads.Draw(pictures[i == count - 1 ? LastSteeringArrow : SteeringArrow]);
    }
}

// ---- How much is shown

// The texts for developers are there only when a script allows them.
void Overlay::ChangeModes(int step, int insteadOfDebug) {
    const N5cHandle globals = game.vm->GetGlobalTable();
    const bool debug =
        globals.HasMember("hudShowManeurs") && globals.Member("hudShowManeurs").GetNumber() != 0;
    constexpr int count = Nothing + 1;
    for (int& mode : modes) {
        mode = (mode + step + count) % count;
        if (mode == DebugTexts && !debug)
            mode = insteadOfDebug;
    }
}

void Overlay::BeginStencilMark() {
    IDirect3DDevice9* const device = silhouettes ? DevGetDevice() : nullptr;
    if (!device)
        return;
    device->SetRenderState(D3DRS_STENCILENABLE, 1);
    device->SetRenderState(D3DRS_STENCILPASS, D3DSTENCILOP_REPLACE);
    device->SetRenderState(D3DRS_STENCILREF, 1);
    device->SetRenderState(D3DRS_STENCILFUNC, D3DCMP_ALWAYS);
}

void Overlay::EndStencilMark() {
    IDirect3DDevice9* const device = silhouettes ? DevGetDevice() : nullptr;
    if (!device)
        return;
    device->SetRenderState(D3DRS_STENCILENABLE, 0);
    device->SetRenderState(D3DRS_STENCILPASS, D3DSTENCILOP_KEEP);
}

} // namespace

std::unique_ptr<HUD> MakeHud(GameApp& game) { return std::make_unique<Overlay>(game); }
