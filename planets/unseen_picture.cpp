/*
 * Opens a scene under the game's loading lock, where wanted into the screen effect's own picture,
 * and wipes it all when the object ends.
 */
#include "planets/unseen_picture.h"

#include "effects/screen_effect.h"
#include "engine/core/spherical.h"
#include "objects/game_scene.h"

#include <cmath>

UnseenPicture::UnseenPicture(GameScene& game, bool isFinished)
    : lock(game.loadingLock) {
    DevBeginScene();
    if (!isFinished && game.screenEffect && game.details.IsEnabled(Details::Effects))
        if (IDirect3DTexture9* const picture = game.screenEffect->GetNextPicture())
            scope.emplace(*picture);
}

UnseenPicture::~UnseenPicture() {
    // Clears while the scope still holds its target, then gives that back before the scene ends.
    // The lock, a member, goes last.
    DevClear(ClearTarget | ClearDepth | ClearStencil, 0);
    scope.reset();
    DevEndScene();
}

BodyView UnseenPicture::LookFrom(const TVector<double>& camera) {
    BodyView view;
    view.camera = camera;
    // The axis less in line with up is crossed with it, so the view runs level.
    const N5mVector up = camera.ToFloat(),
                    aside = std::abs(up.y) < std::abs(up.x) ? N5mVector{0, 1, 0} : N5mVector{1, 0, 0};
    N5mVector ahead;
    up.Cross(ahead, aside);
    N5mMatrix::LookAt(view.toEye, {}, ahead, up);
    N5mMatrix::PerspectiveFov(view.projection, 1, 4. / 3, 0.005, 4e6);
    NormalizeFloatVector(view.towardsSun, up);
    return view;
}
