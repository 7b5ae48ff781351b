/*
 * Draws on one canvas while the kinds of draw are recorded to a file, then lets a second canvas
 * prepare them from Resources/Draws.txt and compares both recordings. Each recording canvas lives
 * in a block of its own, so it is gone before its file is read.
 */
#include "tests/platform/folder.h"
#include "tests/platform/programs.h"

#include "platform/draws.h"
#include "platform/files.h"

#include <algorithm>
#include <cstdlib>
#include <sstream>

namespace {

// Sorted, so the order of recording doesn't matter. A missing file gives no lines.
std::vector<std::string> ReadSorted(const char* file) {
    std::vector<std::string> lines;
    std::istringstream text(ReadWholeFile(file).value_or(""));
    for (std::string line; std::getline(text, line);)
        lines.push_back(line);
    std::sort(lines.begin(), lines.end());
    return lines;
}

void RecordInto(const std::string& file) { setenv("TARN_DRAWS", FullPath(file).c_str(), 1); }

int PrepareAll(const Canvas& canvas) {
    int count = 0;
    while (PrepareNextDraw(*canvas.Get()))
        ++count;
    return count;
}

} // namespace

// They are recorded on the new machine, too, and must be the same.
TEST(DrawList, ShowsANewMachineWhatAnotherOneDrew) {
    const TestFolder folder;
    const ShaderResult red = AssembleShader("ps_1_1\ndef c0, 1, 0, 0, 1\nmov r0, c0\n");
    const auto drawPlainly = [](const Canvas& canvas) {
        canvas.Draw(ScreenVertex::format, ScreenQuad(0, 0, 8, 8, 0xFF0000FF));
    };
    RecordInto("Played.txt");
    {
        const Canvas canvas;
        drawPlainly(canvas);
        canvas.Draw(ScreenVertex::format, ScreenQuad(4, 4, 16, 16, 0xFFFFFFFF)); // of the same kind
        const auto shader = MakePixelShader(canvas, red);
        canvas->SetPixelShader(shader.Get());
        canvas->SetRenderState(D3DRS_ALPHABLENDENABLE, 1);
        canvas->SetRenderState(D3DRS_SRCBLEND, D3DBLEND_SRCALPHA);
        drawPlainly(canvas);
        canvas->SetPixelShader(nullptr);
        const auto texture = canvas.Texture(3, {1, 2, 3});
        canvas->SetTexture(0, texture.Get());
        canvas->SetSamplerState(0, D3DSAMP_MINFILTER, D3DTEXF_LINEAR);
        canvas->SetRenderState(D3DRS_LIGHTING, 1);
        canvas->LightEnable(0, 1);
        canvas.Draw(SpaceVertex::format, SpaceQuad(0xFFFFFFFF));
    }
    const std::vector<std::string> played = ReadSorted("Played.txt");
    // Four draws, but the first two differ only in place and colour.
    ASSERT_EQ(played.size(), 3u);

    CreateFolder("Resources");
    // Two lines written by hand join the three recorded ones: five in all, as many as the 4 and 1
    // prepared below.
    WriteWholeFile("Resources/Draws.txt",
                   "; a comment\n? p c9.9 t99.7.1 e300.1.99\np4 c21 e0.0.99 v77.9999\n" +
                       ReadWholeFile("Played.txt").value());
    RecordInto("Prepared.txt");
    {
        const Canvas canvas;
        drawPlainly(canvas);
        EXPECT_EQ(PrepareAll(canvas), 4) << "without the one whose shader isn't loaded";
        // Once its shader exists on the device, the draw left over can be prepared.
        const auto shader = MakePixelShader(canvas, red);
        EXPECT_EQ(PrepareAll(canvas), 1);
        // Preparing must leave the picture alone: the blue quad is still there.
        EXPECT_EQ(canvas.At(4, 4), 0x0000FFu);
        drawPlainly(canvas); // with the states from before
    }
    // None of the lines written by hand may turn up here.
    EXPECT_EQ(ReadSorted("Prepared.txt"), played);
    // The environment belongs to the whole process, so later tests would record, too.
    unsetenv("TARN_DRAWS");
    EXPECT_EQ(PrepareAll(Canvas()), 0) << "the machine had them";
}
