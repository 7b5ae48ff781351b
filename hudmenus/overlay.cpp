#include "engine/gui/font.h"
#include "engine/render/texture_loading.h"
#include "engine/script/vm.h"
#include "game/hud.h"
#include "game/running_game.h"
#include "hudmenus/call_panel.h"
#include "hudmenus/captions.h"
#include "hudmenus/shaded_texts.h"
#include "hudmenus/sight_panel.h"
#include "hudmenus/steering_arrows.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "objects/scenario.h"
#include "player/aimed_part.h"
#include "player/marks.h"
#include "player/ship_tarn.h"
#include "player/surroundings.h"
#include "ships/ship.h"
#include "ships/ship_docking.h"
#include "weaponry/weapons.h"
#include "windows/screen_quads.h"
#include "windows/window_helpers.h"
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
    AimingCross,
    CheckPointMark,
    CheckPointArrow,
    PartCorner,
    LeaderArrow,
    LeaderCorner,
    CannotFire,
    LockBar,
    PictureCount,
};
constexpr const char* PictureFiles[] = {
    "nav_yellow", "nav_green",      "nav_red",    "gab_yellow", "gab_green",  "gab_red",       "krest",
    "checkPoint", "checkPoint_nav", "gab_orange", "nav_purple", "gab_purple", "cs_cannotfire", "lock_bar"};
static_assert(std::size(PictureFiles) == PictureCount);

constexpr DWORD SideColours[] = {DevMakeColor(255, 255, 0, 255), DevMakeColor(90, 255, 70, 255),
                                 DevMakeColor(255, 80, 64, 255)};
constexpr DWORD CheckPointColour = DevMakeColor(0, 255, 255, 255),
                LeaderColour = DevMakeColor(127, 127, 255, 255);

Picture GetArrow(const Mark& mark) {
    return mark.sort == Mark::CheckPoint ? CheckPointArrow
           : mark.leads                  ? LeaderArrow
                                         : static_cast<Picture>(NeutralArrow + mark.side);
}

Picture GetCorner(const Mark& mark) {
    return mark.sort == Mark::StationPart ? PartCorner
           : mark.leads                   ? LeaderCorner
                                          : static_cast<Picture>(NeutralCorner + mark.side);
}

DWORD GetColour(const Mark& mark) {
    return mark.sort == Mark::CheckPoint || mark.sort == Mark::StationPart ? CheckPointColour
           : mark.leads                                                    ? LeaderColour
                                                                           : SideColours[mark.side];
}

constexpr float LeastSize = 0.06f; // of a frame
constexpr int SideCount = 3;

constexpr DWORD WithAlpha(DWORD colour, std::uint8_t alpha) {
    return (colour & 0xFFFFFF) | DWORD(alpha) << 24;
}
constexpr DWORD White(std::uint8_t alpha) { return WithAlpha(0xFFFFFF, alpha); }

class Overlay final : public HUD {
public:
    explicit Overlay(RunningGame& game)
        : game(game)
        , quads("Hud")
        , texts(game)
        , panel(game)
        , steering(game)
        , call(game) {
        const DeviceScope scope("Hud");
        for (std::size_t i = 0; i < PictureCount; ++i)
            pictures[i] =
                LoadTextureFile(("Resources\\HudElements\\" + std::string(PictureFiles[i]) + ".tga").c_str());
    }
    ~Overlay() override {
        for (IDirect3DTexture9*& picture : pictures)
            DevReleaseTexture(picture);
    }

    void Draw(Pass pass) override;
    void DrawSight(const ShipTarn& ship) override { panel.Draw(ship, units, modes[Neutral] <= Distances); }
    void DrawCall() override { call.Draw(); }

    // ---- Outlines

    bool Accepts(LiveObject& object, int& kind) override {
        const dmLocationObject* record = silhouettes ? object.GetDescription() : nullptr;
        if (record)
            kind = record->Hostility == Neutral ? 0 : 1;
        return record != nullptr;
    }
    void BeginStencilMark() override;
    void EndStencilMark() override;

    // ---- How much is shown

    void Reset() override { modes.fill(Distances); }
    void ShowFramesOnly(bool on) override { framesOnly = on; }
    void NextHudMode() override { ChangeModes(1, Distances); }
    void PrevHudMode() override { ChangeModes(-1, Nothing); }
    void ToggleSilhouettes() override { silhouettes = !silhouettes; }
    void ToggleHeightRenderType() override { sameHeightOnly = !sameHeightOnly; }

private:
    bool IsAtShownHeight(const Candidate& candidate) const;
    ScreenView::Place Project(const TVector<double>& position) const;
    float GetSize(const Candidate& candidate, const ScreenView::Place& place) const;
    float GetDistance(const Candidate& candidate) const; // metres

    void DrawArrows();
    void DrawSquares();
    void DrawLead(const Candidate& candidate);
    void DrawTrail(const TVector<double>& position, Picture picture);
    void DrawSquare(std::vector<Square>& squares, std::size_t index);
    void DrawFrames();
    void KeepCaptionsOff(const std::vector<Square>& squares);
    void DrawCaption(const ScreenQuads::Shape& frame, const N5String& text, DWORD colour, bool isSelected);
    bool IsCloseUp(const Square& square);
    void LockWeapons(const std::vector<Candidate>& candidates);
    void DrawLock(const Square& square, const ScreenQuads::Shape& frame);
    void DrawCondition(const Square& square, const ScreenQuads::Shape& frame);
    void DrawArrow(const Arrow& arrow, const std::vector<CaptionPlace>& messages);
    std::vector<CaptionPlace> FindMessages() const; // which nothing may cover
    int GetMode(const Mark& mark) const {
        const int chosen = modes[static_cast<std::size_t>(mark.side)];
        return framesOnly ? std::max(chosen, +Frames) : chosen;
    }
    void ChangeModes(int step, int insteadOfDebug);

    RunningGame& game;
    ScreenQuads quads;
    ShadedTexts texts;
    SightPanel panel;
    SteeringArrows steering;
    CallPanel call;
    const UnitTexts units;
    std::array<IDirect3DTexture9*, PictureCount> pictures{};
    std::array<int, SideCount> modes{Distances, Distances, Distances}; // as chosen
    bool framesOnly = false;
    struct Frame {
        Picture corner;
        ScreenQuads::Shape shape;
        float pixels; // of a corner
    };
    std::vector<Frame> frames;          // of this picture, to be drawn together
    std::vector<CaptionPlace> captions; // of this picture, and what else they may not cover
    bool silhouettes = false;
    bool sameHeightOnly = false;
    float leadFade = 0;                                   // 1: the aiming cross stands where to aim
    std::vector<const LiveObject*> closeUps, oldCloseUps; // in this picture and the one before; to compare
    Sight::Post post;                                     // in this picture
};

void Overlay::Draw(Pass pass) {
    const ShipTarn* ship = game.playerShip;
    if (!ship)
        return;
    post = ship->sight.FindPost();
    DevApplyStagePreset(0);
    DevSetDepthTest(0);
    if (pass == Steering) {
        if (!ship->IsComputerControlled()) // else the mouse turns nothing
            steering.Draw(cursorX, cursorY);
    } else if (pass == Arrows)
        DrawArrows();
    else
        DrawSquares();
    DevSetDepthTest(1);
}

// ---- What there is to mark

bool Overlay::IsAtShownHeight(const Candidate& candidate) const {
    if (!sameHeightOnly || candidate.mark.marked)
        return true;
    constexpr double low = 100000, high = 50000; // metres
    const double ground = game.starSystem ? game.starSystem->Radius() * 1000. : 0;
    const double its = candidate.position.Length() - ground, own = post.place.Length() - ground;
    return (its < low && own < low) || (its > high && own > high);
}

ScreenView::Place Overlay::Project(const TVector<double>& position) const {
    const ShipTarn& ship = *game.playerShip;
    return post.view.Project(ToBody(ship.GetOrientation(), (position - ship.GetPosition()).ToFloat()));
}

float Overlay::GetSize(const Candidate& candidate, const ScreenView::Place& place) const {
    const float depth = std::max(std::abs(place.depth), 0.001f);
    return std::max(candidate.radius * post.view.projection.x.x / depth, LeastSize);
}

float Overlay::GetDistance(const Candidate& candidate) const {
    return static_cast<float>((candidate.position - post.place).Length());
}

// ---- Arrows at the border

void Overlay::DrawArrows() {
    std::vector<Arrow> arrows;
    for (const Candidate& candidate : FindCandidates(game)) {
        const ScreenView::Place place = Project(candidate.position);
        const float margin = GetSize(candidate, place) / 2;
        const auto isInside = [margin](float at) { return at >= -margin && at <= 1 + margin; };
        const float away = GetDistance(candidate);
        constexpr float farthest = 100000;
        if ((place.depth > 0 && isInside(place.x) && isInside(place.y)) ||
            (away >= farthest && !candidate.mark.marked) || candidate.mark.unseen ||
            GetMode(candidate.mark) == Nothing)
            continue;
        Arrow arrow{candidate.mark, std::abs(place.depth), away};
        const bool behind = place.depth < 0; // it was mirrored once by the projection already
        arrow.x = behind ? 1 - place.x : place.x;
        arrow.y = behind ? 1 - place.y : place.y;
        AddArrow(arrows, arrow);
    }
    const std::vector<CaptionPlace> messages = FindMessages();
    for (const Arrow& arrow : arrows)
        DrawArrow(arrow, messages);
}

void Overlay::DrawArrow(const Arrow& arrow, const std::vector<CaptionPlace>& messages) {
    constexpr float border = 0.475f;
    const float x = arrow.x - 0.5f, y = arrow.y - 0.5f;
    const float longest = std::max({std::abs(x), std::abs(y), 0.001f});
    const float part = border / longest * (arrow.marked ? 0.96f : 1);
    const float size = arrow.marked ? 0.075f : 0.05f, height = size * ScreenQuads::Aspect;
    const float left = 0.5f + x * part - size / 2,
                top = FindFreeTop({left, 0.5f + y * part - height / 2, size, height}, messages);
    const bool bright = arrow.selected || arrow.sort == Mark::CheckPoint;
    quads.Add({left + size / 2, top + height / 2, size, size, std::atan2(y, x),
               White(bright ? 255 : HudAlphaForDistance(arrow.distance))});
    quads.Draw(pictures[GetArrow(arrow)]);
}

// ---- Frames round what is seen

void Overlay::DrawSquares() {
    std::vector<Square> squares;
    const std::vector<Candidate> candidates = FindCandidates(game);
    if (!candidates.empty() && candidates.back().mark.sort == Mark::CheckPoint)
        DrawTrail(candidates.back().position, CheckPointArrow);
    for (const Candidate& candidate : candidates) {
        const ScreenView::Place place = Project(candidate.position);
        if (candidate.mark.selected && !candidate.mark.hidden)
            DrawTrail(candidate.position, GetArrow(candidate.mark));
        if (place.depth <= 0 || !IsAtShownHeight(candidate))
            continue;
        const float size = GetSize(candidate, place);
        Square square{candidate.mark, size, size, GetDistance(candidate), true};
        square.x = place.x;
        square.y = place.y;
        if (!candidate.mark.unseen && std::abs(place.x - 0.5f) < 0.5f + size / 2 &&
            std::abs(place.y - 0.5f) < 0.5f + size / 2)
            AddSquare(squares, square);
        if (candidate.ship && candidate.mark.selected && candidate.mark.side == Enemy)
            DrawLead(candidate);
    }
    LockWeapons(candidates);
    closeUps.swap(oldCloseUps);
    closeUps.clear();
    captions = panel.TakeReadings();
    call.KeepOff(captions);
    std::ranges::move(FindMessages(), std::back_inserter(captions));
    std::ranges::stable_partition(squares, &Square::selected); // whose words find room first
    KeepCaptionsOff(squares);
    for (std::size_t i = 0; i < squares.size(); ++i)
        DrawSquare(squares, i);
    DrawFrames();
    texts.Draw();
}

std::vector<CaptionPlace> Overlay::FindMessages() const {
    const Pager* const pager = game.scenario ? &game.scenario->pager : nullptr;
    std::vector<CaptionPlace> places;
    if (!pager || !game.font)
        return places;
    const float margin = Pager::GetMargin(), width = 1 - 2 * margin, line = game.font->GetHeight();
    if (!pager->GetDanger().text.empty())
        places.push_back({margin, Pager::DangerTop, width, 1.2f * line});
    if (pager->visible && pager->GetOpacity() > 0)
        places.push_back({margin, 0, width, 0.01f + static_cast<float>(pager->GetLines().size()) * line});
    return places;
}

// What fills the picture needs no frame round it, until it is clearly smaller again.
bool Overlay::IsCloseUp(const Square& square) {
    constexpr float large = 0.675f, stillLarge = 0.5625f;
    const bool wasCloseUp =
        square.object && std::ranges::find(oldCloseUps, square.object) != oldCloseUps.end();
    const bool is = square.width > (wasCloseUp ? stillLarge : large);
    if (is)
        closeUps.push_back(square.object);
    return is;
}

void Overlay::DrawSquare(std::vector<Square>& squares, std::size_t index) {
    const Square& square = squares[index];
    if (GetMode(square) == Nothing)
        return;
    const bool isCheckPoint = square.sort == Mark::CheckPoint,
               isBehindHull = square.sort == Mark::StationPart && square.turnedAway;
    constexpr std::uint8_t faint = 80;
    const std::uint8_t alpha = square.selected || isCheckPoint ? 255
                               : isBehindHull                  ? faint
                                                               : HudAlphaForDistance(square.GetDistance());
    const bool isCloseUp = !isCheckPoint && IsCloseUp(square);
    const ScreenQuads::Shape frame{
        square.x, square.y,    isCloseUp ? 0.03f : square.width, isCloseUp ? 0.03f : square.height,
        0,        White(alpha)};
    DrawCaption(frame, GetCaption(squares, index, GetMode(square), units),
                WithAlpha(GetColour(square), isBehindHull ? 255 : alpha), square.selected || isBehindHull);
    if (isCheckPoint) {
        quads.Add({square.x, square.y, 0.03f, 0.03f, 0, White(alpha)});
        return quads.Draw(pictures[CheckPointMark]);
    }
    const Picture picture = GetCorner(square);
    IDirect3DTexture9* const corner = pictures[picture];
    TextureLevelDesc size{};
    if (corner)
        DevGetTextureLevelDesc(size, corner, 0);
    const float pixels = std::round(static_cast<float>(size.width) * GetLayoutZoom());
    if (!square.marked) {
        frames.push_back({picture, frame, pixels});
    } else {
        quads.AddCorners(frame, pixels, 0);
        quads.AddCorners(frame, pixels, std::round(5 * GetLayoutZoom()));
        quads.Draw(corner);
    }

    if (!isBehindHull)
        DrawCondition(square, frame);
    const bool isTarget = square.marked || square.sort == Mark::ChosenPart;
    if (square.hidden || (square.sort == Mark::ChosenPart && square.turnedAway)) {
        quads.Add({square.x, square.y, 0.02f, 0.02f});
        quads.Draw(pictures[CannotFire]);
    } else if (isTarget && square.side == Enemy) {
        DrawLock(square, frame);
    }
}

// In a battle there are many: those that look alike are one draw.
void Overlay::DrawFrames() {
    std::ranges::stable_sort(frames, {}, &Frame::corner);
    for (std::size_t i = 0; i < frames.size(); ++i) {
        quads.AddCorners(frames[i].shape, frames[i].pixels, 0);
        if (i + 1 == frames.size() || frames[i + 1].corner != frames[i].corner)
            quads.Draw(pictures[frames[i].corner]);
    }
    frames.clear();
}

// How far a missile's lock has come, on the upper edge of its target's frame.
void Overlay::DrawLock(const Square& square, const ScreenQuads::Shape& frame) {
    const Weapon* const launcher = post.isHelm ? game.playerShip->triggers.GetGuidedLauncher() : nullptr;
    const float progress = launcher ? launcher->GetLockProgress() : 0;
    if (progress <= 0)
        return;
    const float pixels = 5 * GetLayoutZoom(), height = pixels / N5fFont::GetScreenSize().height,
                width = frame.width * progress;
    const bool inRange = square.GetDistance() < launcher->GetRange();
    const bool ready = inRange && launcher->IsLocked() && launcher->GetReadiness() >= 1;
    quads.Add({frame.x - (frame.width - width) / 2, frame.y - frame.height * ScreenQuads::Aspect / 2, width,
               height / ScreenQuads::Aspect, 0, ready ? DevMakeColor(0, 255, 0, 255) : SideColours[Enemy]});
    quads.Draw(pictures[LockBar]);
}

// How much is left of what the player is to shoot at or to look after, below its frame.
void Overlay::DrawCondition(const Square& square, const ScreenQuads::Shape& frame) {
    constexpr float most = 0.06f;
    if (square.damage < 0 || square.destroyed || (square.damage == 0 && !square.IsPart()))
        return;
    const float width = std::min(frame.width, most), left = 1 - square.damage,
                height = 4 * GetLayoutZoom() / N5fFont::GetScreenSize().height,
                y = frame.y + frame.height * ScreenQuads::Aspect / 2 + height;
    const auto add = [&](float part, DWORD colour) {
        quads.Add(
            {frame.x - width * (1 - part) / 2, y, width * part, height / ScreenQuads::Aspect, 0, colour});
    };
    add(1, DevMakeColor(0, 0, 0, 160));
    add(left, GetBarColour(left));
    quads.Draw(pictures[LockBar]);
}

void Overlay::KeepCaptionsOff(const std::vector<Square>& squares) {
    constexpr float large = 0.2f; // there is room in it
    for (const Square& square : squares) {
        const float tall = square.height * ScreenQuads::Aspect;
        if (square.width < large)
            captions.push_back({square.x - square.width / 2, square.y - tall / 2, square.width, tall});
    }
}

// In a crowd only the target and whoever has room beside his frame are named.
void Overlay::DrawCaption(const ScreenQuads::Shape& frame, const N5String& text, DWORD colour,
                          bool isSelected) {
    if (!game.font || text.IsEmpty() || game.showsHudHelp) // the keys are to be read
        return;
    const float tall = frame.height * ScreenQuads::Aspect;
    const auto lines = static_cast<float>(1 + std::ranges::count(text.View(), '\n'));
    const CaptionPlace place =
        PlaceCaption({frame.x - frame.width / 2, frame.y - tall / 2, frame.width, tall},
                     game.font->GetTextWidth(text), game.font->GetHeight() * lines, captions);
    const bool isBeside = std::abs(place.top - std::max(frame.y - tall / 2, 0.0f)) < tall;
    if (!isSelected && !isBeside)
        return;
    captions.push_back(place);
    texts.Write(place.left, place.top, colour, text);
}

// Where to aim, so that the shots and the target meet.
void Overlay::DrawLead(const Candidate& candidate) {
    const Weapon* const gun = post.weapon;
    const float speed = gun ? gun->GetShotSpeed() : 0, range = gun ? gun->GetRange() : 0;
    const N5mVector way = (candidate.position - post.place).ToFloat();
    N5mVector lead;
    if (range <= 0 || speed <= 0 ||
        !PredictHit(way, candidate.ship->GetVelocity() - post.velocity, speed, lead))
        return;
    leadFade = FadeLead(leadFade, way.Length() < range, game.clock.frameTime);
    const ScreenView::Place place = Project(post.place + Widen(way + (lead - way) * leadFade));
    if (place.depth <= 0)
        return;
    const auto light = static_cast<std::uint8_t>(255 * (0.5f + 0.5f * leadFade));
    quads.Add({place.x, place.y, 0.02f, 0.02f, 0, DevMakeColor(light, light, light, light)});
    quads.Draw(pictures[AimingCross]);
}

// Small arrows from the middle towards where the player wants to go, when it isn't ahead.
void Overlay::DrawTrail(const TVector<double>& position, Picture picture) {
    const ScreenView::Place place = Project(position);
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
    constexpr float border = 0.4f; // where the larger arrow stands
    const float reach = std::min(length, border * length / std::max(std::abs(x), std::abs(y)));
    const int count = static_cast<int>(reach * 10);
    for (int i = 1; i <= count; ++i) {
        const float part = 0.1f * static_cast<float>(i) / length,
                    size = 0.04f * static_cast<float>(i + 1) / static_cast<float>(i + 2);
        quads.Add({0.5f + x * part, 0.5f + y * part, size, size, std::atan2(y, x), White(160)});
    }
    quads.Draw(pictures[picture]);
}

// Missiles lock on to the selected enemy, or his chosen part, as long as it is ahead and in reach.
void Overlay::LockWeapons(const std::vector<Candidate>& candidates) {
    Weapons& weapons = game.playerShip->GetWeapons();
    const Mark::Sort wanted =
        GetAimedPart() == MultitargetObject::None ? Mark::WholeObject : Mark::ChosenPart;
    bool locks = false;
    for (const Candidate& candidate : candidates) {
        const Mark& mark = candidate.mark;
        const bool isTarget = mark.sort == wanted && (mark.selected || wanted == Mark::ChosenPart);
        if (!post.isHelm || !isTarget || mark.side != Enemy || mark.hidden || mark.turnedAway ||
            !mark.object || !game.playerShip->triggers.IsMadeFor(*mark.object))
            continue;
        const ScreenView::Place place = Project(candidate.position);
        if (place.depth <= 0 || std::abs(place.x - 0.5f) > 0.5f || std::abs(place.y - 0.5f) > 0.5f ||
            2 * weapons.GetMaxRange(Weapon::Secondary) <= GetDistance(candidate))
            continue;
        weapons.SetTargetAll(const_cast<LiveObject*>(mark.object));
        locks |= weapons.StartLockSecondary();
    }
    if (!locks)
        weapons.StopLockSecondary(false);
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

std::unique_ptr<HUD> MakeHud(RunningGame& game) { return std::make_unique<Overlay>(game); }
