/*
 * Loads the radar's model and draws its ball through the model's own camera, with a projection
 * that is squeezed and moved to the wanted place. Without the grid or a view there is no ball, and
 * Draw does nothing.
 */
#include "player/radar.h"

#include "engine/render/device.h"
#include "windows/screen_quads.h"

Radar::Radar() {
    scene.Open("Models\\Radar\\radar.n5t", OpenMipMapped);
    N5tNode* const grid = scene.FindNode("Sphere01");
    if (grid && !scene.views.empty())
        ball.emplace(RadarBall::Nodes{scene.FindNode("Sphere02"), grid, scene.FindNode("radar"),
                                      scene.FindNode("tre"), scene.FindNode("vek"), grid->radius});
}

void Radar::Draw(const ShipTarn& ship, float x, float y, float width) const {
    if (!ball)
        return;
    const N5tView& view = *scene.views[0];
    N5mMatrix lens;
    N5mMatrix::PerspectiveFov(lens, view.parameters[0], 1, view.parameters[2], view.parameters[3]);
    lens.x.x *= width; // into its place on the screen
    lens.y.y *= width * ScreenQuads::Aspect;
    // Stands in the row of the depth, so the division by depth leaves a fixed shift: x = 0.5 gives
    // 0, the middle.
    lens.z.x = 2 * x - 1;
    lens.z.y = 1 - 2 * y;

    N5mMatrix viewBefore, lensBefore;
    int perspective = 0;
    // Kept to be put back below, since the scene shares these transforms.
    DevGetTransform(TransformView, viewBefore);
    DevGetTransform(TransformProjection, lensBefore, &perspective);
    DevPushWorldMatrix(N5mMatrix(), 0);
    DevSetTransform(TransformView, view.camera);
    DevSetTransform(TransformProjection, lens, 1);
    ball->Draw(ship);
    DevPopWorldMatrix();
    DevSetTransform(TransformView, viewBefore);
    DevSetTransform(TransformProjection, lensBefore, perspective);
}
