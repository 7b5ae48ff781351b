// What a full page of a menu costs: 300 windows, 50 of them texts with 60 letters each. Processor time of the
// drawing thread and number of draws for a frame. Runs in the game's folder.

#include "engine/gui/system.h"
#include "engine/gui/text_window.h"
#include "engine/gui/texture_window.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <epoxy/gl.h>
#include <utility>

namespace {

constexpr int columns = 15, rows = 20, frames = 60;

int draws = 0;
// Null until the first frame is drawn. CountDraw() calls through it, so both are put in place in
// the same step.
PFNGLDRAWARRAYSPROC drawArrays = nullptr;

void CountDraw(GLenum mode, GLint first, GLsizei count) {
    ++draws;
    drawArrays(mode, first, count);
}

double Milliseconds() {
    timespec now;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return double(now.tv_sec) * 1e3 + double(now.tv_nsec) * 1e-6;
}

void Measure() {
    N5fFont font;
    IDirect3DTexture9* texture = nullptr;
    if (FAILED(font.Load({"Fonts\\font.fnt", "rb"})) ||
        FAILED(DevCreateTexture(64, 64, 1, TextureA8R8G8B8, texture))) {
        std::puts("no font here: run this in the game's folder");
        return;
    }
    {
        // The windows use the texture and the font, so this block ends before the texture is
        // released.
        N5wgSystem system(nullptr, {0, 100, 0, 100});
        SetEffectFolder("FX\\N5DI\\");
        for (int i = 0; i < columns * rows; ++i) {
            // Number 16 is in column 1 of row 1, at 6.5 and 5. The last one ends at 97 and 99,
            // within the 100 by 100 of the system.
            const float left = float(i % columns) * 6.5f, top = float(i / columns) * 5;
            const N5wRectangle place = {left, left + 6, top, top + 4};
            if (i % 6 != 0) {
                system.AddChild(new N5wTextureText(0, "", place, {0, 1, 0, 1}, texture));
                continue;
            }
            auto* text = new N5wText(0, "", {left, left + 60, top, top + 4}, &font, 0xFFFFFFFF,
                                     N5wAlign::Start, N5wAlign::Start, true);
            text->SetText("Sixty letters of a text that is broken into words each frame");
            system.AddChild(text);
        }
        double best = 1e9;
        for (int frame = 0; frame < frames; ++frame) {
            DevBeginScene();
            DevClear(ClearTarget, 0);
            // Counted anew for each frame, so the number printed is that of the last one.
            draws = 0;
            const double start = Milliseconds();
            system.Render();
            best = std::min(best, Milliseconds() - start);
            DevEndScene();
            // Epoxy's pointer first leads to a resolver, which puts the real function in its place
            // when called. Exchanged before the first draw, the resolver would be kept here and
            // would overwrite CountDraw with its result. So the first frame goes uncounted.
            if (!drawArrays) // known from the first frame on
                drawArrays = std::exchange(epoxy_glDrawArrays, CountDraw);
        }
        std::printf("300 windows with 3000 letters: %.2f ms, %d draws\n", best, draws);
    }
    DevReleaseTexture(texture);
}

} // namespace

int main() {
    if (FAILED(DevCreateDevice(nullptr, 1024, 768, true, TextureA8R8G8B8, Depth24Stencil8, 2, 0, 72))) {
        std::puts("no graphics device");
        return 1;
    }
    Measure();
    DevReleaseDevice();
}
