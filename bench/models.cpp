// Loading a model of 100,000 triangles from both encodings, and drawing 1,000 mesh nodes with 20 materials in
// one frame. Run it in the game's folder, where the effects are. Drawing counts the processor time of the
// drawing thread; Mesa draws nothing at all with GALLIUM_NOOP=1, which leaves the cost of the calls alone.

#include "content/make/model_writer.h"
#include "engine/render/device.h"
#include "engine/render/load_log.h"
#include "engine/render/scene.h"
#include "engine/render/texture_loading.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <functional>

namespace {

// Milliseconds of the quickest of ten runs.
double Measure(const std::function<void()>& run) {
    double best = 1e9;
    for (int i = 0; i < 10; ++i) {
        timespec start, end;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &start);
        run();
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &end);
        // The difference of the nanoseconds may be negative, and the sum is still right: from 1.9
        // s to 2.1 s it is 1000 - 800 = 200 ms.
        best = std::min(best,
                        double(end.tv_sec - start.tv_sec) * 1e3 + double(end.tv_nsec - start.tv_nsec) * 1e-6);
    }
    return best;
}

// A square of so many cells to a side, two triangles each.
void AddSheet(ModelWriter& file, const char* material, int cells, const N5mVector& corner, float size) {
    constexpr int plainVertex = 1 | 2 | 16, triangleList = 4;
    // Neighbouring cells share their corners, so 100 cells to a side need 101 points, 10,201 in
    // all.
    const int points = cells + 1;
    // The numbers of vertices and indices are announced here, before the data. The loops below
    // must add exactly as many, vertices first, or the header no longer fits what follows.
    file.Open("OBJI", "sheet", corner + N5mVector{size / 2, size / 2, 0}, size, material, 0, 0, plainVertex,
              points * points, 6 * cells * cells, triangleList);
    for (int y = 0; y < points; ++y)
        for (int x = 0; x < points; ++x) {
            const float u = float(x) / float(cells), v = float(y) / float(cells);
            file.Add(corner + N5mVector{u * size, v * size, 0}, N5mVector{0, 0, -1}, u, v);
        }
    // Each cell adds six indices, counted from its first corner. With 4 cells to a side a row has
    // 5 points, so the cell at x = 1, y = 2 starts at 11 and gives 11, 16, 17 and 11, 17, 12.
    // Indices are signed 16-bit numbers, which allows at most 180 cells to a side: 181 points
    // squared are 32,761.
    for (int y = 0; y < cells; ++y)
        for (int x = 0; x < cells; ++x)
            for (const int at : {0, points, points + 1, 0, points + 1, 1})
                file.Add(static_cast<std::int16_t>(y * points + x + at));
    file.Close();
}

std::string LargeModel(ModelWriter::Encoding encoding) {
    ModelWriter file(encoding);
    // Five sheets side by side with 100 x 100 x 2 triangles each make the 100,000. One sheet of
    // that size would need more points than an index can name.
    for (int i = 0; i < 5; ++i)
        AddSheet(file, "DEFAULT", 100, {float(i), 0, 0}, 1);
    return file.Finish();
}

// Each sheet has a group of its own with its own matrix, all inside one outer group. The material
// changes with every node, so in the file no two neighbours share one, and each of the 20 is used
// 50 times.
std::string ManyNodes() {
    constexpr const char* materials[20] = {"COVERING",    "COVERING_S1", "COVERING_S2", "COVERING_S3",
                                           "COVERING_S4", "COVERING_S5", "COVERING_S6", "COVERING_S7",
                                           "COVERING_S8", "GLASS",       "GLASS_S1",    "GLASS_S2",
                                           "SKINDF",      "DEFAULT",     "LIGHTMAP",    "LIGHTMAP3",
                                           "LIGHTMAP5",   "LIGHTMAP6",   "ASTEROID",    "SKIN1"};
    ModelWriter file(ModelWriter::Binary);
    file.Open("MDLS", "all", N5mVector(), 100.0f, 0);
    for (int i = 0; i < 1000; ++i) {
        // A grid of 40 columns and 25 rows round the origin: node 41 is in column 1 of row 1, at
        // (-19, -11.5).
        const N5mMatrix place{
            {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {float(i % 40) - 20, float(i / 40) - 12.5f, 0}};
        file.Open("GROP", "place", N5mVector(), 2.0f, place);
        AddSheet(file, materials[i % 20], 4, {0, 0, 0}, 0.9f);
        file.Close();
    }
    // Closes the outer group; the loop has closed the inner ones.
    return file.Close().Finish();
}

} // namespace

int main() {
    SetLogSink([](std::string_view) {});
    DevCreateDevice(nullptr, 256, 256, true, TextureA8R8G8B8, Depth24Stencil8, 2, 0, 60);
    InitThreadTextureOptions();
    SetEffectFolder("FX\\N5DI\\");

    for (const auto& [name, encoding] :
         {std::pair{"binary", ModelWriter::Binary}, {"text", ModelWriter::Text}}) {
        // Written before the clock starts, so only loading is timed.
        const std::string content = LargeModel(encoding);
        N5tScene scene;
        const double time = Measure([&] { scene.Load(content, 0, ""); });
        std::printf("load 100,000 triangles, %s (%.1f MB): %.1f ms\n", name, double(content.size()) / 1e6,
                    time);
    }
    {
        // The block ends the scene's life before the effects and the device are released below.
        N5tScene scene;
        N5tNode* root = scene.Load(ManyNodes(), 0, "");
        N5mMatrix view, projection;
        view.t.z = 30;
        DevSetTransform(TransformView, view);
        DevSetTransform(TransformProjection, N5mMatrix::PerspectiveFov(projection, 1.5, 1, 1, 100), 1);
        DevSetRenderState(StateCull, D3DCULL_CW);
        // The counter goes on over all ten runs of Measure, so the difference is divided by 10 to
        // give one frame's triangles.
        const DWORD before = DevGetPrimitiveCount();
        const double time = Measure([&] {
            DevBeginScene();
            DevClear(ClearTarget | ClearDepth, 0);
            root->Draw();
            DevEndScene();
        });
        std::printf("draw 1,000 nodes with 20 materials: %.2f ms (%u triangles)\n", time,
                    (DevGetPrimitiveCount() - before) / 10);
    }
    ReleaseAllEffects();
    FreeThreadTextureOptions();
    DevReleaseDevice();
    return 0;
}
