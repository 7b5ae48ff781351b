/*
 * Draws the marks over the picture of the flight: arrows at the border for what is out of sight,
 * frames round what is seen, trails and the aiming cross. Each call of Draw does one pass and
 * first finds the post from which the player looks; positions are projected from there. The Arrows
 * pass also gathers the parts of the screen that are taken. Frames and trails rely on this, so it
 * has to run before the pass that draws them. The other methods switch how much is shown and set
 * up the stencil for outlines.
 */
#include "engine/gui/font.h"
#include "engine/gui/window.h"
#include "engine/script/vm.h"
#include "game/hud.h"
#include "game/running_game.h"
#include "hudmenus/arrow_ring.h"
#include "hudmenus/call_panel.h"
#include "hudmenus/mark_frames.h"
#include "hudmenus/sight_panel.h"
#include "hudmenus/steering_arrows.h"
#include "interiors/interior_menu.h"
#include "objects/location.h"
#include "objects/scenario.h"
#include "player/gun_post.h"
#include "player/ship_tarn.h"
#include "player/surroundings.h"
#include "weaponry/weapon.h"
#include "windows/window_helpers.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

namespace {

class Overlay final : public HUD {
public:
    explicit Overlay(RunningGame& game)
        : game(game)
        , quads("Hud")
        , frames(game, modes, pictures)
        , panel(game)
        , steering(game)
        , call(game) {}

    void Draw(Pass pass) override;
    void DrawSight(const ShipTarn& ship) override { panel.Draw(ship, units, modes.NamesInstruments()); }
    void DrawCall() override { call.Draw(); }

    // ---- Outlines

    bool Accepts(LiveObject& object, int& kind) override {
        // With outlines off the record stays null, so no object is accepted. Kind 0 is for neutral
        // ones and 1 for all others.
        const dmLocationObject* record = silhouettes ? object.GetDescription() : nullptr;
        if (record)
            kind = record->Hostility == Neutral ? 0 : 1;
        return record != nullptr;
    }
    void BeginStencilMark() override;
    void EndStencilMark() override;

    // ---- How much is shown

    void Reset() override { modes.Reset(); }
    void ShowFramesOnly(bool on) override { modes.framesOnly = on; }
    void NextHudMode() override { ChangeModes(1); }
    void PrevHudMode() override { ChangeModes(-1); }
    void ToggleSilhouettes() override {
        silhouettes = !silhouettes;
        Answer(silhouettes ? "pager_outlines_on" : "pager_outlines_off");
    }
    void ToggleHeightRenderType() override {
        sameHeightOnly = !sameHeightOnly;
        Answer(sameHeightOnly ? "pager_heights_on" : "pager_heights_off");
    }

private:
    void ChangeModes(int step);
    void Answer(const char* textId) const; // there may be nothing that looks different now
    bool IsAtShownHeight(const Candidate& candidate) const;
    float GetDistance(const Candidate& candidate) const; // metres

    void DrawArrows();
    void DrawSquares();
    void DrawLead(const Candidate& candidate);
    void DrawTrail(const TVector<double>& position, MarkPicture picture);
    void DrawArrow(const Arrow& arrow);
    std::vector<CaptionPlace> FindMessages() const; // which nothing may cover
    void FindCovers();
    std::vector<CaptionPlace> FindPanels() const; // of windows that stay
    CaptionPlace FindMiddle() const;              // where an arrow would be in the way
    bool IsForDevelopers() const;

    RunningGame& game;
    // Members are built in the order they are declared: modes and pictures go into the constructor
    // of frames and must stay above it.
    HudModes modes;
    const MarkPictures pictures;
    const UnitTexts units;
    ScreenQuads quads;
    MarkFrames frames;
    SightPanel panel;
    SteeringArrows steering;
    CallPanel call;
    bool silhouettes = false;
    bool sameHeightOnly = false;
    // FindCovers fills these four lists in the Arrows pass. DrawSquares and DrawTrail read them
    // later, so they have to outlive the pass.
    std::vector<CaptionPlace> readings; // of the ship
    std::vector<CaptionPlace> talk;     // what is said on the phone
    std::vector<CaptionPlace> panels;
    std::vector<CaptionPlace> covers; // below which nobody would see an arrow
    ArrowRing arrowRing{0.05f, 0.475f}, markedRing{0.075f, 0.456f};
    // One value for whichever target is selected. It is carried from picture to picture, so the
    // cross glides instead of jumping.
    float leadFade = 0; // 1: the aiming cross stands where to aim
    Sight::Post post;   // in this picture
};

void Overlay::Draw(Pass pass) {
    const ShipTarn* ship = game.playerShip;
    if (!ship)
        return;
    // Found before anything is measured or projected: the helpers below just use what is stored
    // here.
    post = ship->sight.FindPost();
    DevApplyStagePreset(0);
    // Marks lie over everything, so depth doesn't count until it is switched on again at the end.
    // A return in between would leave it off for whatever is drawn next.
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
    // The two bands overlap from 50 to 100 km. From 20 km up one sees what is below 100 km, from
    // 200 km what is above 50 km, and from 70 km both.
    constexpr double low = 100000, high = 50000; // metres
    // Heights are distances from the origin less the radius, which is in kilometres. Without a
    // star system nothing is taken off.
    const double ground = game.starSystem ? game.starSystem->Radius() * 1000. : 0;
    const double its = candidate.position.Length() - ground, own = post.place.Length() - ground;
    return (its < low && own < low) || (its > high && own > high);
}

float Overlay::GetDistance(const Candidate& candidate) const {
    // Subtracted as doubles and only then narrowed, since large positions would lose their metres
    // as floats.
    return static_cast<float>((candidate.position - post.place).Length());
}

// ---- Arrows at the border

// From the middle of the screen to a place, or to where one turns to see it. What is right behind is
// below: else its arrow would jump from side to side.
static ArrowRing::Point FindWay(const ScreenView::Place& place) {
    const float x = place.x - 0.5f, y = place.y - 0.5f;
    if (place.depth >= 0)
        return {x, y};
    constexpr float near = 0.3f, outside = 1.5f;
    // Within 0.3 of the middle the way is pushed downwards. Exactly behind, x and y are 0, down is
    // 0.3 and the scale 5, which gives (0, 1.5). Farther out nothing is pushed: (0.3, 0.4) becomes
    // (-0.9, -1.2).
    const float down = std::max(near - std::hypot(x, y), 0.0f) - y; // the projection has mirrored it
    // Makes the way 1.5 long, which ends outside the screen. The lower bound prevents a division
    // by 0, as for x = 0 and y = 0.15, where down is 0 as well.
    const float scale = outside / std::max(std::hypot(x, down), 0.001f);
    return {-x * scale, down * scale};
}

void Overlay::DrawArrows() {
    // Has to come first: the rings must know what to avoid before DrawArrow asks them for a place.
    FindCovers();
    std::vector<Arrow> arrows;
    for (const Candidate& candidate : FindCandidates(game)) {
        const ScreenView::Place place = post.Project(candidate.position);
        // What still reaches into the screen with its frame gets no arrow. For a frame 0.1 wide
        // that means from -0.05 to 1.05.
        const float margin = GetFrameSize(post.view, candidate.radius, place.depth) / 2;
        const auto isInside = [margin](float at) { return at >= -margin && at <= 1 + margin; };
        const float away = GetDistance(candidate);
        constexpr float farthest = 100000;
        // Without a mark a thing counts up to 100 km, with one at any distance. IsAtShownHeight
        // isn't asked, so arrows can point to things whose frames it holds back.
        if ((place.depth > 0 && isInside(place.x) && isInside(place.y)) ||
            (away >= farthest && !candidate.mark.marked) || candidate.mark.unseen ||
            modes.Get(candidate.mark.side) == Nothing)
            continue;
        Arrow arrow{candidate.mark, (candidate.position - post.place).ToFloat(), away};
        const ArrowRing::Point way = FindWay(place);
        arrow.x = way.x;
        arrow.y = way.y;
        AddArrow(arrows, arrow);
    }
    for (const Arrow& arrow : arrows)
        DrawArrow(arrow);
}

void Overlay::DrawArrow(const Arrow& arrow) {
    const ArrowRing& ring = arrow.marked ? markedRing : arrowRing;
    const ArrowRing::Point place = ring.Find(arrow.x, arrow.y);
    const bool bright = arrow.selected || arrow.sort == Mark::CheckPoint;
    // Turned by the way to the target, not by the place the ring has found for the arrow.
    quads.Add({0.5f + place.x, 0.5f + place.y, ring.size, ring.size, std::atan2(arrow.y, arrow.x),
               White(bright ? 255 : HudAlphaForDistance(arrow.distance))});
    // Drawn one by one, because the picture depends on the arrow.
    quads.Draw(pictures[MarkPictures::GetArrow(arrow)]);
}

// ---- Frames round what is seen

void Overlay::DrawSquares() {
    std::vector<Square> squares;
    const std::vector<Candidate> candidates = FindCandidates(game);
    // A check point is looked for only at the end of the list, and gets its trail without being
    // selected.
    if (!candidates.empty() && candidates.back().mark.sort == Mark::CheckPoint)
        DrawTrail(candidates.back().position, MarkPicture::CheckPointArrow);
    for (const Candidate& candidate : candidates) {
        const ScreenView::Place place = post.Project(candidate.position);
        // Comes before the test of depth, because a trail also leads to what lies behind.
        if (candidate.mark.selected && !candidate.mark.hidden)
            DrawTrail(candidate.position, MarkPictures::GetArrow(candidate.mark));
        if (place.depth <= 0 || !IsAtShownHeight(candidate))
            continue;
        const float size = GetFrameSize(post.view, candidate.radius, place.depth);
        Square square{candidate.mark, size, size, GetDistance(candidate), true};
        square.x = place.x;
        square.y = place.y;
        if (!candidate.mark.unseen && std::abs(place.x - 0.5f) < 0.5f + size / 2 &&
            std::abs(place.y - 0.5f) < 0.5f + size / 2)
            AddSquare(squares, square);
        // Also when the target itself is off the screen, since the place to aim at may still be on
        // it.
        if (candidate.ship && candidate.mark.selected && candidate.mark.side == Enemy)
            DrawLead(candidate);
    }
    Triggers& triggers = game.playerShip->triggers;
    triggers.LockOn(candidates);
    std::vector<CaptionPlace> taken = readings;
    // Asked while the list holds just the readings; the ground of the call itself is added
    // afterwards.
    call.KeepOff(taken);
    std::ranges::copy(talk, std::back_inserter(taken));
    std::ranges::copy(panels, std::back_inserter(taken));
    std::ranges::move(FindMessages(), std::back_inserter(taken));
    // At a gun post no launcher is passed on, whatever the triggers hold.
    frames.Draw(squares, std::move(taken), post.isHelm ? triggers.GetGuidedLauncher() : nullptr);
}

std::vector<CaptionPlace> Overlay::FindMessages() const {
    const Pager* const pager = game.scenario ? &game.scenario->pager : nullptr;
    std::vector<CaptionPlace> places;
    if (!pager || !game.font)
        return places;
    const float margin = Pager::GetMargin(), width = 1 - 2 * margin, line = game.font->GetHeight();
    if (!pager->GetDanger().text.empty())
        places.push_back({margin, Pager::DangerTop, width, 2.4f * line}); // two lines at most
    // Lines that have faded out take no room. Three lines reach from the upper edge to Pager::Top
    // plus three line heights.
    if (pager->visible && pager->GetOpacity() > 0)
        places.push_back(
            {margin, 0, width, Pager::Top + static_cast<float>(pager->GetLines().size()) * line});
    return places;
}

void Overlay::FindCovers() {
    readings = panel.TakeReadings();
    talk = call.TakeGround();
    // Replaces the list of the last picture; all the others are added to it.
    covers = FindMessages();
    panels = FindPanels();
    for (const std::vector<CaptionPlace>& places : {readings, talk, panels})
        covers.insert(covers.end(), places.begin(), places.end());
    for (const CabinaBase::ScreenSpot& scope : game.playerShip->FindScopes()) {
        // A spot has its middle and its width as parts of the screen. Aspect turns a part of the
        // width into one of the height.
        const float height = scope.width * ScreenQuads::Aspect;
        covers.push_back({scope.x - scope.width / 2, scope.y - height / 2, scope.width, height});
    }
    if (const auto words = panel.TakeBoardWords())
        covers.push_back(*words);
    if (post.isHelm && game.playerShip->ShowsCabin()) { // its screens aren't all equally high
        constexpr int columns = 8;
        constexpr float width = 1.0f / columns;
        // Column 3 goes from 0.375 to 0.5. If the cabin starts at 0.7 there, the lowest 0.3 of the
        // column is covered.
        for (int i = 0; i < columns; ++i) {
            const float left = width * static_cast<float>(i),
                        top = game.playerShip->GetCabin()->FindTop(left, left + width);
            covers.push_back({left, top, width, 1 - top});
        }
    }
    // Comes last, when the list is complete, and sets both rings for the arrows and trails of this
    // picture.
    for (ArrowRing* const ring : {&arrowRing, &markedRing})
        ring->Avoid(covers, FindMiddle());
}

std::vector<CaptionPlace> Overlay::FindPanels() const {
    std::vector<CaptionPlace> places;
    const auto add = [&places](const N5wRectangle& panel) {
        // Rectangles count in hundredths of the screen, places in parts of it: 25 becomes 0.25.
        places.push_back({panel.left / 100, panel.top / 100, panel.Width() / 100, panel.Height() / 100});
    };
    if (game.hudMenu)
        std::ranges::for_each(game.hudMenu->FindDrawers(), add);
    const bool isAtGuns = game.interiorMenu && FindGunPost(game.innerObject); // rooms have buttons
    // Away from a gun post the loop starts with null and doesn't run. Otherwise it goes through
    // the direct children of the root and takes the visible ones.
    for (const N5wWindow* window = isAtGuns ? game.interiorMenu->GetKit().root->GetFirstChild() : nullptr;
         window; window = window->GetNext())
        if (window->IsVisible())
            add(FindScreenPlace(*window));
    return places;
}

// Round the sight, and down to the player's own ship where he sees it.
CaptionPlace Overlay::FindMiddle() const {
    constexpr float left = 0.25f, top = 0.2f, sight = 0.62f;
    constexpr float flat = 0.15f; // half the height of a ship, for its width
    float bottom = sight;
    // Seen from outside, the ship can stretch the area downwards but never shorten it. At height
    // 0.7 with a frame of 0.2 it reaches 0.7 + 0.03 * Aspect.
    if (const ShipTarn& ship = *game.playerShip; post.isHelm && !ship.IsCockpitView()) {
        const ScreenView::Place place = post.Project(ship.GetPosition());
        bottom = std::max(bottom, place.y + flat * GetFrameSize(post.view, ship.GetRadius(), place.depth) *
                                                ScreenQuads::Aspect);
    }
    return {left, top, 1 - 2 * left, bottom - top};
}

// Where to aim, so that the shots and the target meet.
void Overlay::DrawLead(const Candidate& candidate) {
    const Weapon* const gun = post.weapon;
    // Without a weapon both are 0, which ends the method below.
    const float speed = gun ? gun->GetShotSpeed() : 0, range = gun ? gun->GetRange() : 0;
    const N5mVector way = (candidate.position - post.place).ToFloat();
    N5mVector lead;
    if (range <= 0 || speed <= 0 ||
        !PredictHit(way, candidate.ship->GetVelocity() - post.velocity, speed, lead))
        return;
    leadFade = FadeLead(leadFade, way.Length() < range, game.clock.frameTime);
    // At 0 the cross lies on the target, at 0.5 halfway and at 1 on the point PredictHit has
    // given.
    const ScreenView::Place place = post.Project(post.place + Widen(way + (lead - way) * leadFade));
    if (place.depth <= 0)
        return;
    // Runs from 127 to 255 and is used for the opacity as well.
    const auto light = static_cast<std::uint8_t>(255 * (0.5f + 0.5f * leadFade));
    quads.Add({place.x, place.y, 0.02f, 0.02f, 0, DevMakeColor(light, light, light, light)});
    quads.Draw(pictures[MarkPicture::AimingCross]);
}

// Small arrows from the middle towards where the player wants to go, when it isn't ahead.
void Overlay::DrawTrail(const TVector<double>& position, MarkPicture picture) {
    const ScreenView::Place place = post.Project(position);
    const auto [x, y] = FindWay(place);
    const float length = std::hypot(x, y);
    // Nearer to the middle there is no trail. This also keeps the divisions by length away from 0.
    constexpr float ahead = 0.1414f;
    if (length < ahead)
        return;
    constexpr float space = 0.056f, largest = 0.04f; // before the larger arrow; of these
    const ArrowRing::Point arrow = markedRing.Find(x, y);
    const float wanted = std::min(length, std::hypot(arrow.x, arrow.y) - space);
    // FindFreeReach counts in parts of the way, so the wanted length is divided by the whole and
    // its answer multiplied again.
    const float reach =
        length * FindFreeReach(x, y, wanted / length, largest, largest * ScreenQuads::Aspect, covers);
    // One arrow for each full 0.1. A reach of 0.35 gives three, at 0.1, 0.2 and 0.3 from the
    // middle, with sizes growing from 0.027 over 0.03 to 0.032.
    const int count = static_cast<int>(reach * 10);
    for (int i = 1; i <= count; ++i) {
        const float part = 0.1f * static_cast<float>(i) / length,
                    size = largest * static_cast<float>(i + 1) / static_cast<float>(i + 2);
        quads.Add({0.5f + x * part, 0.5f + y * part, size, size, std::atan2(y, x), White(160)});
    }
    quads.Draw(pictures[picture]);
}

// ---- How much is shown

// Only when a script allows them.
bool Overlay::IsForDevelopers() const {
    // A global that is missing or 0 means no. It is read at each change of mode, so a script can
    // switch it during the game.
    const N5cHandle globals = game.vm->GetGlobalTable();
    return globals.HasMember("hudShowManeurs") && globals.Member("hudShowManeurs").GetNumber() != 0;
}

void Overlay::Answer(const char* textId) const {
    if (game.playerShip)
        game.playerShip->Answer(textId);
}

void Overlay::ChangeModes(int step) {
    // Indexed by what the modes give for Neutral after the change, so a new value there needs its
    // text at the same index. The first two share one.
    constexpr const char* texts[] = {"pager_marks_all", "pager_marks_all", "pager_marks_names",
                                     "pager_marks_frames", "pager_marks_none"};
    modes.Change(step, IsForDevelopers());
    Answer(texts[modes.Get(Neutral)]);
}

void Overlay::BeginStencilMark() {
    IDirect3DDevice9* const device = silhouettes ? DevGetDevice() : nullptr;
    if (!device)
        return;
    device->SetRenderState(D3DRS_STENCILENABLE, 1);
    // Where a pixel is drawn the stencil becomes 1. The comparison passes everywhere, so the
    // stencil itself holds no pixel back.
    device->SetRenderState(D3DRS_STENCILPASS, D3DSTENCILOP_REPLACE);
    device->SetRenderState(D3DRS_STENCILREF, 1);
    device->SetRenderState(D3DRS_STENCILFUNC, D3DCMP_ALWAYS);
}

void Overlay::EndStencilMark() {
    IDirect3DDevice9* const device = silhouettes ? DevGetDevice() : nullptr;
    if (!device)
        return;
    device->SetRenderState(D3DRS_STENCILENABLE, 0);
    // The reference and the comparison stay as they are, which has no effect while the stencil is
    // off.
    device->SetRenderState(D3DRS_STENCILPASS, D3DSTENCILOP_KEEP);
}

} // namespace

std::unique_ptr<HUD> MakeHud(RunningGame& game) { return std::make_unique<Overlay>(game); }
