#pragma once

#include "engine/render/render_target_scope.h"
#include "planets/body_view.h"
#include "platform/threads.h"

#include <mutex>
#include <optional>

class GameScene;

// Shaders are made when something is drawn with them for the first time, for the kind of picture that it is
// drawn into. What is drawn while this lives makes them ready, and nobody sees it. For the time of the
// loading screen.
class UnseenPicture {
public:
    // Of the scene, or of what is drawn over it when the effects of the whole picture are done.
    explicit UnseenPicture(GameScene& game, bool isFinished = false);
    ~UnseenPicture();
    UnseenPicture(const UnseenPicture&) = delete;
    UnseenPicture& operator=(const UnseenPicture&) = delete;

    // Along a body's ground by day, from so many kilometres beside its centre.
    static BodyView LookFrom(const TVector<double>& camera);

private:
    const std::lock_guard<RecursiveMutex> lock;
    std::optional<RenderTargetScope> scope;
};
