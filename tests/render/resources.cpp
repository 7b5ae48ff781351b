/*
 * Tests that textures, buffers and render targets are counted, reported and shared. A created
 * texture is charged to a context named after the scopes open on the creating thread, and its
 * release takes the bytes off again, so several checks compare the Contexts() string around some
 * calls. The report test gives up the device halfway, and the target test follows how sets with
 * equal parameters share one entry.
 */
#include "engine/render/render_targets.h"
#include "platform/system.h"
#include "tests/support/drawing.h"

#include <thread>

namespace {

class Resources : public Drawing {
protected:
    // A failed creation is noted but does not stop the test, so null can come back. The defaults
    // make 1 * 1 * 4 = 4 bytes, side 2 makes 16; the sums below rest on that.
    static IDirect3DTexture9* Make(const char* name, UINT side = 1, DWORD formatBit = TextureA8R8G8B8) {
        IDirect3DTexture9* texture = nullptr;
        EXPECT_EQ(DevCreateTexture(side, side, 1, formatBit, texture, 0, name), S_OK);
        return texture;
    }

    // "text=bytes" of all contexts.
    static std::string Contexts() {
        std::string all;
        for (const TextureContext& context : DevGetTextureContexts())
            all += context.text + "=" + std::to_string(context.bytes) + " ";
        return all;
    }
};

TEST_F(Resources, TextureSizes) {
    // Compressed sizes go by blocks of 4x4 texels: 2x2 in DXT1 still fills one block of 8 bytes,
    // 8x4 in DXT5 two of 16. Levels are summed, and 0 levels means the whole chain: 4x4 has 16 + 4
    // + 1 = 21 texels, thus 42 bytes at 2 each and 84 as RGBA.
    constexpr struct {
        UINT width, height, levels;
        DWORD formatBit, bytes, rgbaBytes;
        int compressed;
    } cases[] = {
        {2, 2, 1, TextureDXT1, 8, 16, 1},
        {8, 4, 1, TextureDXT5, 32, 128, 1},
        {256, 256, 9, TextureA8R8G8B8, 349524, 349524, 0},
        {4, 4, 0, TextureR5G6B5, 42, 84, 0},
        {4, 4, 1, TextureA8, 0, 64, 0},
    };
    for (const auto& [width, height, levels, formatBit, bytes, rgbaBytes, compressed] : cases) {
        IDirect3DTexture9* texture = nullptr;
        ASSERT_EQ(DevCreateTexture(width, height, levels, formatBit, texture), S_OK);
        int isCompressed = -1;
        DWORD rgba = 0;
        EXPECT_EQ(DevGetTextureSize(texture, &isCompressed, &rgba), bytes);
        EXPECT_EQ(rgba, rgbaBytes);
        EXPECT_EQ(isCompressed, compressed);
        DevReleaseTexture(texture);
    }
    IDirect3DTexture9* texture = nullptr;
    EXPECT_EQ(DevCreateTexture(4, 4, 1, TextureR8G8B8, texture), E_FAIL); // no card has it
    DevReleaseTexture(texture);
}

TEST_F(Resources, TexturesAreChargedToTheScopesOfTheirThread) {
    IDirect3DTexture9 *inBoth = nullptr, *alsoInBoth = nullptr, *elsewhere = nullptr;
    DevPushScope("A");
    {
        const DeviceScope inner("B");
        inBoth = Make("1");
        alsoInBoth = Make("2", 2);
        // Scopes belong to a thread, so this texture lands in the context with the empty text
        // although A and B are open here.
        std::thread([&] { elsewhere = Make("3"); }).join();
    }
    IDirect3DTexture9* inOne = Make("4");
    DevPopScope("anything");
    EXPECT_EQ(Contexts(), "=4 A: =4 A: B: =20 ");
    for (IDirect3DTexture9** texture : {&inBoth, &alsoInBoth, &elsewhere})
        DevReleaseTexture(*texture);
    EXPECT_EQ(Contexts(), "A: =4 ");
    DevReleaseTexture(inOne);
    EXPECT_EQ(inOne, nullptr);

    std::string shown;
    const MessageBoxHook before =
        SetMessageBoxHook([&](const std::string& text, const std::string& caption, std::uint32_t) {
            shown = text + "/" + caption;
            return 1;
        });
    // No scope is open any more, so this pop reports its own name in a message box. The hook
    // writes to a local variable and must be taken out before the test ends.
    DevPopScope("Fonts");
    SetMessageBoxHook(before);
    EXPECT_EQ(shown, "Fonts/Fonts");
}

TEST_F(Resources, WhatIsLeftIsReportedByName) {
    IDirect3DTexture9* textures[] = {Make("b"), Make("a", 2), Make("c"), Make("gone")};
    IDirect3DVertexBuffer9* vertices = nullptr;
    IDirect3DIndexBuffer9* indices = nullptr;
    DevCreateIndexBuffer(6, indices);
    DevCreateVertexBuffer(36, VertexPosition, vertices);
    DevReleaseTexture(textures[3]);
    DevReleaseDevice();

    std::string report = ReadWholeText("FreeTextures.log").value_or("");
    // Cuts from the tab to the space behind the address, skipping spaces before it. That space
    // stays, and each turn removes one tab, so the loop ends.
    for (std::size_t tab; (tab = report.find('\t')) != std::string::npos;) // the addresses
        report.erase(tab, report.find(' ', report.find_first_not_of(' ', tab + 1)) - tab);
    EXPECT_EQ(report, "Texture: c Size = 4\nTexture: b Size = 4\nTexture: a Size = 16\n"
                      "IndexBuffer:  Size = 6\nVertexBuffer:  Size = 36\n");
    // A running total after each texture made or released: 4, + 16, + 4, + 4, then - 4 for the one
    // released early. The buffers do not count here.
    EXPECT_EQ(
        ReadWholeText("Textures.txt"),
        "===Start===\nFull size of Textures = 4\nFull size of Textures = 20\n"
        "Full size of Textures = 24\nFull size of Textures = 28\nFull size of Textures = 24\n===End===\n");

    // Latecomers do no harm.
    for (IDirect3DTexture9*& texture : textures)
        DevReleaseTexture(texture);
    DevReleaseBuffer(vertices);
    DevReleaseBuffer(indices);
    DeleteFile("FreeTextures.log");
}

TEST_F(Resources, UsersOfTheSameTargetsShareThem) {
    RenderTargetSet* first = AcquireRenderTargets(16, 16, TextureA8R8G8B8, 1, 1);
    RenderTargetSet* second = AcquireRenderTargets(16, 16, TextureA8R8G8B8, 0, 1);
    RenderTargetSet* plain = AcquireRenderTargets(16, 16, TextureA8R8G8B8, 0, 1, 0);
    // Wants two shared targets where the entry has one, so the entry grows. The first target stays
    // the same for its other users, and the release below shrinks the entry again.
    RenderTargetSet* demanding = AcquireRenderTargets(16, 16, TextureA8R8G8B8, 0, 2);
    EXPECT_EQ(first->Shared(0), second->Shared(0));
    EXPECT_EQ(first->Shared(0), demanding->Shared(0));
    EXPECT_NE(first->Own(0), first->Shared(0));
    EXPECT_NE(plain->entry, first->entry);
    EXPECT_EQ(first->entry->shared.size(), 2u);
    ReleaseRenderTargets(demanding);
    EXPECT_EQ(first->entry->shared.size(), 1u);

    // What can't be made leaves nothing behind, neither its own targets nor the first shared ones.
    const std::string before = Contexts();
    EXPECT_EQ(AcquireRenderTargets(16, 16, TextureR8G8B8, 1, 1), nullptr);
    EXPECT_EQ(AcquireRenderTargets(100000, 100000, TextureA8R8G8B8, 1, 1), nullptr);
    EXPECT_EQ(Contexts(), before);

    for (RenderTargetSet* set : {first, second, plain})
        ReleaseRenderTargets(set);
    EXPECT_EQ(Contexts(), "");
    EXPECT_EQ(ReleaseAllRenderTargets(), 0u);

    CubeRenderTargetSet* cube = AcquireCubeRenderTargets(16, TextureA8R8G8B8, 1, 0);
    ASSERT_TRUE(cube);
    // Takes the targets but not the set: cube stays usable, with null in place of its target until
    // they are recreated.
    EXPECT_EQ(ReleaseAllCubeRenderTargets(), 1u);
    EXPECT_EQ(cube->Own(0), nullptr);
    RecreateAllCubeRenderTargets();
    EXPECT_NE(cube->Own(0), nullptr);
    ReleaseCubeRenderTargets(cube);
}

} // namespace
