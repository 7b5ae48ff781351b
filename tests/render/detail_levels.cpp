/*
 * These tests check how much of a mesh is drawn as it moves away: which level or range of indices
 * is chosen, when it is left out, and how a callback repeats it. Each builds a small fan of
 * triangles with a ModelWriter, loads it into a scene and draws it under a pushed world matrix.
 * The fixture sets the global detail factors to 0.01, on which the expected numbers rest, and puts
 * them back afterwards.
 */
#include "content/make/model_writer.h"
#include "engine/render/mesh.h"
#include "engine/render/scene.h"
#include "engine/render/scene_lights.h"
#include "tests/support/drawing.h"
#include "tests/support/effects.h"

namespace {

// Four triangles, of which coarser levels draw fewer.
void AddFan(ModelWriter& file, const char* kind, int flags, float radius, int indices = 12) {
    // The numbers after the flags include 4 vertices, the count of indices and 4 triangles. The
    // chunk stays open, so that the caller can add the data of its kind of mesh before closing it.
    file.Open(kind, "mesh", N5mVector(), radius, "DEFAULT", flags, 0, 1, 4, indices, 4);
    file.Add(N5mVector{0, 0, 0}, N5mVector{0, 1, 0}, N5mVector{1, 0, 0}, N5mVector{0, -1, 0});
    if (indices == 0)
        return;
    // Index 6 is the first of the third triangle and starts as 0, which the progressive test
    // follows.
    for (const std::int16_t index : {0, 1, 2, 0, 2, 3, 0, 3, 1, 1, 2, 3})
        file.Add(index);
}

class DetailLevels : public Drawing {
protected:
    void SetUp() override {
        Drawing::SetUp();
        UseGameEffects();
        N5mMatrix projection;
        DevSetTransform(TransformView, {});
        DevSetTransform(TransformProjection, N5mMatrix::PerspectiveFov(projection, 1.5707963, 1, 1, 10000),
                        1);
        SetProgressiveMeshDetailFactor(0.01f);
        SetNLMeshDetailFactor(0.01f);
    }
    void TearDown() override {
        // The factors are global and outlive the fixture, so later tests would otherwise choose
        // coarser levels.
        SetProgressiveMeshDetailFactor(0.0025f);
        SetNLMeshDetailFactor(0.0025f);
        Drawing::TearDown();
    }

    // At this distance, the factor covers a hundredth of it.
    static void DrawAt(N5tNode& node, float distance) {
        N5mMatrix place;
        DevPushWorldMatrix(place.TranslationXYZ(0, 0, distance), 0);
        // Drawn without culling, since a mesh of radius 1 would be left out at the larger
        // distances and its level would not be chosen.
        node.Draw(DrawUnculled | DrawWithCallback);
        DevPopWorldMatrix();
    }
};

} // namespace

TEST_F(DetailLevels, AProgressiveMeshChangesSingleIndices) {
    ModelWriter file(ModelWriter::Binary);
    AddFan(file, "OBJP", 0x100, 1);
    // Index 6 becomes 2 and then 3, and back again.
    file.Add(4);
    // Each level has its count of indices, how many changes lead back to the finer level and how
    // many on to the coarser one, its distance, and then the changes as place and value. The
    // second level sets index 6 to 0 on the way back and to 3 on the way on.
    file.Add(12, 0, 1, 0.0f, 6, 2);
    file.Add(9, 1, 1, 1.0f, 6, 0, 6, 3);
    file.Add(6, 1, 0, 2.0f, 6, 2);
    file.Add(3, 0, 0, 3.0f);
    N5tScene scene;
    auto* mesh = static_cast<N5tProgressiveMesh*>(scene.Load(file.Close().Finish(), 0, ""));
    ASSERT_TRUE(mesh);

    constexpr struct {
        float distance;
        unsigned level, index;
    } cases[] = {{50, 0, 0}, {150, 1, 2}, {200.01f, 2, 3}, {500, 3, 3}, {50, 0, 0}, {299, 2, 3}, {101, 1, 2}};
    // The distance times 0.01 is compared with the levels' distances: 150 gives 1.5, which is past
    // 1 but not 2, so level 1. One mesh goes through the cases in order, and from 500 to 50 it has
    // to undo its changes level by level.
    for (const auto& [distance, level, index] : cases) {
        DrawAt(*mesh, distance);
        EXPECT_EQ(mesh->CurrentLevel(), level) << "at " << distance;
        EXPECT_EQ(mesh->mesh.primitiveCount, 4 - level);
        void* data = nullptr;
        DevLockBuffer(mesh->mesh.indices.get(), data);
        // Reads the buffer itself, because a change of level rewrites single indices in place.
        EXPECT_EQ(static_cast<std::uint16_t*>(data)[6], index) << "at " << distance;
        DevUnlockBuffer(mesh->mesh.indices.get());
    }
    // The last case leaves level 1, from which there is one step back at most.
    EXPECT_FALSE(mesh->StepToPreviousLevel() && mesh->StepToPreviousLevel());

    ModelWriter without(ModelWriter::Binary);
    AddFan(without, "OBJP", 0, 8);
    // Without the flag the file has no distances, only three counts for each level. The loader
    // finds them itself, and a radius of 8 gives 0, 1 and 2.
    without.Add(3, 12, 0, 0, 9, 0, 0, 6, 0, 0);
    mesh = static_cast<N5tProgressiveMesh*>(scene.Load(without.Close().Finish(), 0, ""));
    ASSERT_TRUE(mesh);
    for (unsigned i = 0; i < 3; ++i)
        EXPECT_EQ(mesh->Levels()[i].switchDistance, static_cast<float>(i));
}

TEST_F(DetailLevels, AMeshWithoutIndicesKeepsItsLevel) {
    ModelWriter file(ModelWriter::Binary);
    AddFan(file, "OBJP", 0x100, 1, 0);
    file.Add(2);
    file.Add(0, 0, 0, 0.0f);
    file.Add(0, 0, 0, 1.0f);
    N5tScene scene;
    auto* mesh = static_cast<N5tProgressiveMesh*>(scene.Load(file.Close().Finish(), 0, ""));
    ASSERT_TRUE(mesh);
    // At 500 the scaled distance is 5, beyond the second level's 1, yet there are no indices to
    // change.
    DrawAt(*mesh, 500);
    EXPECT_EQ(mesh->CurrentLevel(), 0u);
}

TEST_F(DetailLevels, ARangedMeshDrawsTheIndicesForItsDistance) {
    const struct {
        int count;
        float depth; // of the nearest corner, scaled
        unsigned range;
        float pixel = 0; // of the picture, in metres
    } cases[] = {{4, 9, 0},  {4, 12, 1}, {4, 15, 2}, {4, 21, 3},      {2, 14, 0},
                 {2, 16, 1}, {1, 50, 0}, {0, 50, 0}, {4, 9, 2, 1.9f}, {4, 21, 3, 1.9f}};
    // Ranges are spread between the depths 10 and 20. Of four, depth 9 takes the first, 12 the
    // second, 15 the third and 21 the last; of two, the change lies between 14 and 16. One range
    // or none gives 0. Wide pixels choose a coarser range: 1.9 m moves depth 9 from range 0 to 2,
    // but can't go past the last.
    for (const auto& [count, depth, range, pixel] : cases) {
        ModelWriter file(ModelWriter::Binary);
        AddFan(file, "OBJR", 0, 1);
        file.Add(10.0f, 20.0f, count);
        for (int i = 0; i < count; ++i)
            file.Add(3 * i, 1);
        N5tScene scene;
        auto* mesh = static_cast<N5tNLProgressiveMesh*>(scene.Load(file.Close().Finish(), 0, ""));
        ASSERT_TRUE(mesh);
        const PixelScope pixels(pixel);
        // The hundredfold undoes the factor of 0.01, so a depth of 12 is drawn at 1202.
        DrawAt(*mesh, depth * 100 + 2);
        EXPECT_EQ(mesh->CurrentRange(), range) << count << " ranges at " << depth << ", pixels of " << pixel;
    }
}

TEST_F(DetailLevels, WhatNobodySeesIsNotDrawn) {
    ModelWriter file(ModelWriter::Binary);
    AddFan(file, "OBJI", 0, 1);
    N5tScene scene;
    N5tNode* mesh = scene.Load(file.Close().Finish(), 0, "");
    ASSERT_TRUE(mesh);
    const auto isDrawn = [&](float distance, float scale) {
        N5mMatrix place;
        place.Scaling(scale, scale, scale).t = {0, 0, distance};
        DevPushWorldMatrix(place, 0);
        // Culling is left on here, and the counter of drawn triangles tells whether the mesh got
        // through.
        const DWORD before = DevGetPrimitiveCount();
        mesh->Draw(DrawWithCallback);
        DevPopWorldMatrix();
        return DevGetPrimitiveCount() > before;
    };
    EXPECT_TRUE(isDrawn(500, 1));
    EXPECT_FALSE(isDrawn(5000, 1));
    // Ten times the size at ten times the distance looks as large as the first case, so it is
    // drawn again. The far plane at 10000 plays no part.
    EXPECT_TRUE(isDrawn(5000, 10));
}

TEST_F(DetailLevels, ACallbackRunsThePassesOfAMesh) {
    ModelWriter file(ModelWriter::Binary);
    AddFan(file, "OBJI", 0, 1);
    N5tScene scene;
    N5tNode* mesh = scene.Load(file.Close().Finish(), 0, "");
    ASSERT_TRUE(mesh);
    for (const int passes : {2, 0}) {
        std::string calls;
        const DrawCallback callback = [&](N5tNode& node, int code, int pass) {
            EXPECT_EQ(&node, mesh);
            // Code 0 comes before the passes, code 2 once for each pass with its number, and code
            // 1 at the end. With an answer of 2, each pass draws the 4 triangles; with 0, only the
            // first and last calls remain and nothing is drawn.
            calls += std::to_string(code) + std::to_string(pass) + " ";
            return passes;
        };
        const DWORD before = DevGetPrimitiveCount();
        mesh->Draw(DrawUnculled | DrawWithCallback, &callback);
        EXPECT_EQ(calls, passes ? "00 20 21 10 " : "00 10 ");
        EXPECT_EQ(DevGetPrimitiveCount() - before, static_cast<DWORD>(4 * passes));
    }
}
