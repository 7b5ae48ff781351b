/*
 * Draws chosen nodes of a cockpit model as light instead of with their own materials. The
 * constructor picks them out, stores where each one's parent stands and switches them off, so that
 * they stay out of the ordinary drawing. Draw takes new readings from the ship first, then
 * switches the parts on one at a time for their own drawing and off again. The cells that the
 * readings give reach the painter through a callback, which is asked about each mesh.
 */
#include "player/hologram_board.h"

#include "engine/render/device.h"
#include "engine/render/scene.h"
#include "engine/render/state_scope.h"
#include "player/cabin_digits.h"
#include "player/node_stand.h"
#include "player/ship_tarn.h"

#include <algorithm>

namespace {

// Whatever hangs below these is drawn with them.
constexpr const char* HologramNodes[] = {
    "Panel",   "Kolt",    "Plane07",  "Plane05",    "Plane08",   "P",       "P01",     "Geo",
    "Plane30", "Plane16", "Plane28",  "Plane12",    "Plane15",   "Plane19", "Plane22", "Radar02",
    "Plane27", "Plane23", "Klavishi", "connection", "geopan",    "loadpan", "par",     "sh",
    "ovl",     "ovr",     "razg",     "per",        "Danger",    "clik02",  "clik03",  "Damage",
    "lon",     "lon01",   "Roll",     "Tang",       "Gologramma"};

// Nothing switches these rays on.
constexpr const char* RayNodes[] = {"Luchi01", "Luchi02", "Sphere01", "Sphere03",
                                    "Or",      "Or01",    "Oreol",    "TV"};

// The walk starts at the parent, so a node of the list doesn't find itself. Only the topmost nodes
// become parts: one that hangs below another is drawn along with it and would otherwise be drawn
// twice.
bool HangsBelowOneOf(const std::vector<N5tNode*>& others, const N5tNode& node) {
    for (const N5tNode* above = node.parent; above; above = above->parent)
        if (std::ranges::find(others, above) != others.end())
            return true;
    return false;
}

} // namespace

HologramBoard::HologramBoard(const ShipTarn& ship, const N5tScene& model, bool hasRadar)
    : ship(ship)
    , radarPane(model.FindNode("Radar02")) {
    for (const char* const name : RayNodes)
        if (N5tNode* const node = model.FindNode(name))
            node->enabled = 0;
    std::vector<N5tNode*> found;
    for (const char* const name : HologramNodes)
        if (N5tNode* const node = model.FindNode(name))
            found.push_back(node);
    for (const char* const name : ListCellNodes())
        if (N5tNode* const node = model.FindNode(name)) {
            // The key is a view and not a copy, so the text of the name has to outlive the board.
            instruments.emplace(name, node);
            found.push_back(node);
        }
    for (N5tNode* const node : found)
        if (!HangsBelowOneOf(found, *node)) {
            parts.push_back({node, ComputeNodeWorldTransform(node->parent)});
            node->enabled = 0; // not with the rest of the model
        }

    N5tNode* const shell = model.FindNode("shar");
    const float radius = shell ? shell->radius : 0;
    N5tNode *const frame = LetTurn(model.FindNode("Radar"), 0), *const ball = LetTurn(shell, 0),
                   *const point = LetTurn(model.FindNode("tre"), 0),
                   *const stalk = LetTurn(model.FindNode("vek"), -1);
    // Frame and ball must both be in the model, the frame because it gives the radar its place.
    // Point and stalk are handed over as they were found, even if null.
    if (hasRadar && frame && ball) {
        radarStand.Translation(ComputeNodeWorldTransform(frame).t);
        radar.emplace(RadarBall::Nodes{nullptr, ball, nullptr, point, stalk, radius});
    }
    for (N5tNode* const node : {ball, point, stalk}) // nor without a radar
        if (node)
            node->enabled = 0;
}

void HologramBoard::ShowReadings() {
    cells.clear();
    // Everything goes off before the readings come in, so an instrument without a cell this time
    // doesn't keep its last picture.
    for (const auto& [name, node] : instruments)
        node->enabled = 0;
    for (const CabinCell& cell : FindCells(ReadCabin(ship)))
        if (const auto found = instruments.find(cell.node); found != instruments.end()) {
            found->second->enabled = 1;
            cells[found->second] = cell.cell;
        }
}

const int* HologramBoard::FindCell(const N5tNode* mesh) const {
    // A mesh can lie several levels below the instrument that has the cell, hence the climb; the
    // nearest one counts. The pointer leads into the map and is good only until ShowReadings
    // clears it.
    for (const N5tNode* node = mesh; node; node = node->parent)
        if (const auto found = cells.find(node); found != cells.end())
            return &found->second;
    return nullptr;
}

void HologramBoard::Draw(float lines) {
    ShowReadings();
    const LightPaint::Choice choose = [&](const N5tNode& mesh, LightPaint::Look& look) {
        look.lines = lines;
        look.halo = 0.6f;
        look.covers = false;
        if (const int* const cell = FindCell(&mesh)) {
            look.cell = *cell;
            look.cellsInARow = 8;
        }
        return true;
    };
    for (const auto& [node, stand] : parts) {
        StateScope states;
        if (node == radarPane)
            states.SetDepth(StateScope::DepthOff);
        // This looks only at parts that are instruments themselves. For those deeper in a part the
        // switches set by ShowReadings count, which is why it runs first.
        const bool isEmpty = instruments.contains(node->name.View()) && !cells.contains(node);
        node->enabled = !isEmpty;
        DevPushWorldMatrix(stand, 1);
        paint.Draw(*node, choose);
        DevPopWorldMatrix();
        node->enabled = 0;
    }
    if (radar) {
        StateScope states; // half of the ball lies in the board
        states.SetDepth(StateScope::DepthOff);
        DevPushWorldMatrix(radarStand, 1);
        radar->Draw(ship);
        DevPopWorldMatrix();
    }
}
