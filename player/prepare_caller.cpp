/*
 * Builds a task with a head and a hologram, draws both at once and then hands the task to the
 * application, which keeps them.
 */
#include "player/prepare_caller.h"

#include "engine/application/application.h"
#include "player/caller_face.h"

#include <memory>

namespace {

class SpareCaller final : public N5aTask {
public:
    SpareCaller()
        : N5aTask("SpareCaller", 0, 0) {
        head.SetModel(StrangerModel);
    }

    void DrawOnce() {
        // Without a picture of the head there is nothing to show.
        if (IDirect3DTexture9* const picture = head.Render(0))
            hologram.Show(*picture, {});
    }

private:
    ModelRender head;
    Hologram hologram;
};

} // namespace

void PrepareCaller(N5aApplication& application) {
    auto spare = std::make_unique<SpareCaller>();
    spare->DrawOnce();
    application.AddTask(spare.release());
}
