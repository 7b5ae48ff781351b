/*
 * Checks how picture files become textures, height maps and cache entries. SetUp writes small
 * files of known colours, and Drawn turns a texture back into four letters, so that loading,
 * flipping and halving can be compared as short strings. Load options belong to a thread and
 * govern what it loads afterwards. The cache tests follow who keeps a texture alive, and the last
 * test loads on two threads while the main one draws.
 */
#include "engine/render/height_map.h"
#include "engine/render/texture_cache.h"
#include "tests/render/image_files.h"
#include "tests/support/drawing.h"

#include <atomic>
#include <thread>

namespace {

const std::string FourByFour(16, 'R');

class Textures : public Drawing {
protected:
    // The rows stand in the files from the bottom up. Two pixels of 24 bits make 6 bytes, and the
    // two spaces fill the row up to the multiple of 4 that BMP demands.
    void SetUp() override {
        Drawing::SetUp();
        // Upright, each of the small ones shows RG over BW.
        WriteWholeFile("24.bmp", BmpFile(2, 2, 24, "", Pixels("BW", 24) + "  " + Pixels("RG", 24) + "  "));
        WriteWholeFile("32.tga", TgaFile(2, 2, 2, 32, 0, "", Pixels("BWRG", 32)));
        WriteWholeFile("big.tga", TgaFile(2, 4, 4, 32, 0, "", Pixels(FourByFour, 32)));
        WriteWholeFile("dxt3.txb", Chunk("TXTR", TxbDescription(TextureDXT3, 4, 4, 1) +
                                                     Chunk("TEXB", std::string(16, '\x55'))));
    }

    std::string Drawn(IDirect3DTexture9* texture) {
        // Point sampling without mip levels keeps the texels from mixing with their neighbours.
        DevGetDevice()->SetSamplerState(0, D3DSAMP_MAGFILTER, D3DTEXF_POINT);
        DevGetDevice()->SetSamplerState(0, D3DSAMP_MIPFILTER, D3DTEXF_NONE);
        DevSetTexture(texture, 0);
        DrawRectangle(0, 0, Width, Height);
        DevSetTexture(nullptr, 0);
        const Picture picture = Read();
        std::string letters;
        for (const UINT y : {8, 56})
            for (const UINT x : {8, 56}) {
                const D3DCOLOR colour = picture.At(x, y);
                // The lowest bits of blue, green and red count 1, 2 and 4, which is enough for
                // channels that are 0 or 255. 0xFF0000 gives 4 and so R, 0xFFFFFF gives 7 and so
                // W; a mixture of two gives a question mark.
                letters += "KBG?R??W"[(colour & 1) | (colour >> 7 & 2) | (colour >> 14 & 4)];
            }
        return letters;
    }
};

TEST_F(Textures, HaveTheFormatThatTheirThreadAsksFor) {
    constexpr std::uint32_t asItWas = TextureFileLevels | TextureQuality16;
    // Without TextureKeepDXT, both DXT data and a DXT code end in a plain format of 16 or 32 bits,
    // by the quality. The whole chain of the 4x4 picture is 4, 2, 1, thus three levels.
    // TextureFullChain gives them even for mips 1, TextureOneLevel gives one even for mips 0, and
    // 2 with the top bit set gives two.
    constexpr struct {
        std::uint32_t options;
        const char* path;
        std::uint32_t code, mips;
        DWORD format;
        UINT levels;
    } cases[] = {
        {asItWas, "24.bmp", 0, 1, TextureR5G6B5, 1},
        {asItWas, "32.tga", 0, 1, TextureA4R4G4B4, 1},
        {asItWas, "dxt3.txb", 0, 1, TextureA4R4G4B4, 1},
        {asItWas, "big.tga", ImageDXT3, 1, TextureA4R4G4B4, 1},
        {asItWas, "big.tga", 0, 0, TextureA4R4G4B4, 3},
        {asItWas, "big.tga", 0, 2 | 1u << 31, TextureA4R4G4B4, 2},
        {TextureFullChain | TextureQuality16, "big.tga", 0, 1, TextureA4R4G4B4, 3},
        {TextureKeepDXT | TextureOneLevel | TextureQualityFull, "24.bmp", 0, 0, TextureA8R8G8B8, 1},
        {TextureKeepDXT | TextureOneLevel | TextureQualityFull, "32.tga", 0, 1, TextureA8R8G8B8, 1},
        {TextureKeepDXT | TextureOneLevel | TextureQualityFull, "dxt3.txb", 0, 1, TextureDXT3, 1},
        {TextureKeepDXT | TextureFileLevels | TextureQualityFull, "big.tga", ImageDXT5, 0, TextureDXT5, 3},
        {TextureFileLevels | TextureQualityFull, "dxt3.txb", 0, 1, TextureA8R8G8B8, 1},
    };
    for (const auto& [options, path, code, mips, format, levels] : cases) {
        SetThreadTextureOptions(options);
        IDirect3DTexture9* texture = LoadTextureFileAs(path, code, mips);
        ASSERT_TRUE(texture) << path;
        TextureLevelDesc level{};
        DevGetTextureLevelDesc(level, texture, 0);
        EXPECT_EQ(level.format, format) << path << " with " << options;
        EXPECT_EQ(texture->GetLevelCount(), levels) << path << " with " << options;
        DevReleaseTexture(texture);
    }
    EXPECT_EQ(LoadTextureFile("missing.tga"), nullptr);
    EXPECT_EQ(LoadTextureFile("missing.dds"), nullptr);
}

TEST_F(Textures, ANewThreadBeginsWithTheMainThreadsSettings) {
    // The call returns the setting that it replaces, so this also needs the main thread to begin
    // with 13.
    EXPECT_EQ(SetThreadTextureOptions(TextureOneLevel | TextureQualityFull), 13u);
    std::thread([] {
        EXPECT_EQ(GetThreadMipMode(), TextureOneLevel);
        // Changes the setting of this thread alone; the main thread still has its own after the
        // join.
        EXPECT_EQ(SetThreadTextureOptions(TextureFullChain), TextureOneLevel | TextureQualityFull);
        EXPECT_EQ(GetThreadMipMode(), TextureFullChain);
    }).join();
    EXPECT_EQ(GetThreadMipMode(), TextureOneLevel);
    std::uint32_t code = ImageRGB24;
    EXPECT_EQ(GetThreadTargetFormat(code), TextureA8R8G8B8);
    EXPECT_EQ(code, ImageARGB32);
}

TEST_F(Textures, BeginWithThePicturesBottomRowUnlessFlipped) {
    IDirect3DTexture9* texture = nullptr;
    // Flag 1 swaps left and right, flag 2 top and bottom, which makes the picture upright. The
    // texture of the last turn is kept for the DDS file below, which comes back without being
    // turned.
    for (const auto& [flags, expected] :
         {std::pair{0u, "BWRG"}, std::pair{1u, "WBGR"}, std::pair{2u, "RGBW"}}) {
        DevReleaseTexture(texture);
        texture = LoadTextureFileEx("32.tga", flags, 0, 1);
        EXPECT_EQ(Drawn(texture), expected);
    }
    // DDS files are textures already.
    ASSERT_EQ(D3DXSaveTextureToFile("upright.dds", D3DXIFF_DDS, texture), S_OK);
    DevReleaseTexture(texture);
    texture = LoadTextureFile("upright.dds");
    EXPECT_EQ(Drawn(texture), "RGBW");
    DevReleaseTexture(texture);
    EXPECT_TRUE(DevGetTextureContexts().empty());
}

TEST_F(Textures, AreHalvedUntilTheDeviceTakesThem) {
    constexpr int width = 18000, height = 8;
    std::string letters;
    for (int y = 0; y < height; ++y)
        for (const char letter : std::string(y < height / 2 ? "BW" : "RG"))
            letters.append(width / 2, letter);
    WriteWholeFile("wide.tga", TgaFile(2, width, height, 32, 0, "", Pixels(letters, 32)));
    for (const std::uint32_t mips : {1, 0}) {
        IDirect3DTexture9* texture = LoadTextureFileAs("wide.tga", 0, mips);
        ASSERT_TRUE(texture);
        TextureLevelDesc level{};
        DevGetTextureLevelDesc(level, texture, 0);
        // The width is halved twice, from 18000 to 4500, and the height from 8 to 2, which leaves
        // two levels, 2 and 1 rows high. This needs a device whose limit is at least 4500 but
        // below 9000. The colours meet at column 9000 and row 4, both multiples of 4, so halving
        // does not mix them.
        EXPECT_EQ(level.width, width / 4u);
        EXPECT_EQ(texture->GetLevelCount(), mips ? 1u : 2u);
        EXPECT_EQ(Drawn(texture), "BWRG");
        DevReleaseTexture(texture);
    }
}

TEST_F(Textures, CachedOnesLiveAsLongAsTheirOwners) {
    CreateFolder("first");
    CreateFolder("second");
    WriteWholeFile("first/a.tga", TgaFile(2, 2, 2, 32, 0, "", Pixels("RRRR", 32)));
    WriteWholeFile("second/b.tga", TgaFile(2, 2, 2, 32, 0, "", Pixels("GGGG", 32)));
    // Their addresses serve as owners; the values mean nothing.
    const int ship = 0, station = 0;
    TextureCache cache;
    cache.secondFolder = "second/";

    cache.owner = &ship;
    IDirect3DTexture9* a = cache.Get("a.tga", "first/");
    // The file is in second/ and not in first/, so it is found by way of secondFolder.
    IDirect3DTexture9* b = cache.GetAs("b.tga", ImageARGB32, 1, "first/");
    ASSERT_TRUE(a && b);
    EXPECT_EQ(Drawn(b), "GGGG");
    cache.owner = &station;
    // Case does not matter in names and folders, and a hit makes station an owner as well.
    EXPECT_EQ(cache.Get("A.TGA", "First/"), a);
    EXPECT_EQ(cache.Get("b.tga", "first/"), b);
    EXPECT_EQ(cache.Get("c.tga", "first/"), nullptr);

    const auto bytes = [] {
        const std::vector<TextureContext> all = DevGetTextureContexts();
        return all.empty() ? 0 : all[0].bytes;
    };
    EXPECT_EQ(bytes(), 16u);
    // Station has asked for both textures too, so they must outlast the first owner.
    cache.ReleaseOwner(&ship);
    EXPECT_EQ(bytes(), 16u);
    EXPECT_EQ(cache.Find("a.tga", "first/"), a);
    cache.ReleaseOwner(&station);
    EXPECT_EQ(bytes(), 0u);
    EXPECT_EQ(cache.Find("a.tga", "first/"), nullptr);
    EXPECT_TRUE(cache.Get("a.tga", "first/")); // the cache releases it itself
}

// Each model has a cache of its own, and all of them name the same pictures from their own folders.
TEST_F(Textures, CachesShareWhatTheyLoadFromOneFile) {
    CreateFolder("ship");
    // Held by pointer so that it can end in the middle of the test; second must then keep the
    // texture alive.
    auto first = std::make_unique<TextureCache>();
    TextureCache second;
    IDirect3DTexture9* const texture = first->Get("big.tga", "");
    ASSERT_TRUE(texture);
    EXPECT_EQ(second.Get("..\\Big.tga", "ship/"), texture);
    EXPECT_NE(second.GetAs("big.tga", 0, 0, ""), texture); // has levels
    first.reset();
    EXPECT_EQ(Drawn(texture), "RRRR");

    WriteWholeFile("big.tga", TgaFile(2, 2, 2, 32, 0, "", Pixels("GGGG", 32)));
    // The temporary cache lives to the end of the statement, long enough for Drawn. The file has
    // changed, so it must not get the old texture that second still holds.
    EXPECT_EQ(Drawn(TextureCache().Get("big.tga", "")), "GGGG");
    EXPECT_EQ(Drawn(texture), "RRRR");
}

TEST_F(Textures, HeightMapsBeginAtTheBottom) {
    HeightMap map;
    ASSERT_EQ(map.Load("32.tga", 1), 1); // green: below 0 and 1, above 0 and 1
    ASSERT_EQ(map.Load("24.bmp", 2), 1); // red: below 0 and 1, above 1 and 0
    // Bottom row first: B has no red and W has it, then R has it and G does not.
    EXPECT_EQ(map.values, (std::vector<float>{0, 1, 1, 0}));
    EXPECT_EQ(map.Sample(1, 0), 1);
    EXPECT_EQ(map.Sample(2, 0), -1000);
    EXPECT_EQ(map.Sample(0, 2), -1000);

    IDirect3DTexture9* texture = nullptr;
    DevGetDevice()->CreateTexture(1, 3, 1, 0, D3DFMT_R32F, D3DPOOL_MANAGED, &texture, nullptr);
    for (UINT row = 0; row < 3; ++row) {
        void* bits = nullptr;
        UINT pitch = 0;
        DevLockTexture(texture, 0, bits, pitch);
        *reinterpret_cast<float*>(static_cast<char*>(bits) + row * pitch) = static_cast<float>(row) * 100;
        DevUnlockTexture(texture, 0);
    }
    D3DXSaveTextureToFile("heights.dds", D3DXIFF_DDS, texture);
    texture->Release();
    ASSERT_EQ(map.Load("heights.dds", 0), 1);
    // Row 0 of the map is the last row of the texture, which holds 2 * 100. The first argument of
    // Sample counts the rows.
    EXPECT_NEAR(map.Sample(0, 0), 200, 0.0001);
    EXPECT_NEAR(map.Sample(2, 0), 0, 0.0001);

    // A failed load must leave the map as it was, with the three rows of heights.dds.
    EXPECT_EQ(map.Load("missing.dds", 0), 0);
    EXPECT_EQ(map.Load("missing.tga", 0), 0);
    EXPECT_EQ(map.height, 3u); // still the one before
}

TEST_F(Textures, LoadOnTwoThreadsWhileTheMainThreadDraws) {
    std::atomic<int> running{2}, wrong{0};
    std::atomic<IDirect3DTexture9*> finished{nullptr};
    const auto load = [&](std::uint32_t options, const char* scopeName, DWORD format) {
        SetThreadTextureOptions(options);
        const DeviceScope scope(scopeName);
        for (int i = 0; i < 150; ++i) {
            IDirect3DTexture9* texture = LoadTextureFileEx("32.tga", 2, 0, 1);
            TextureLevelDesc level{};
            if (texture)
                DevGetTextureLevelDesc(level, texture, 0);
            // After a failed load the format is still zero, so that counts as wrong too.
            wrong += level.format != format;
            // Puts the new texture into the slot and takes out the one that nobody has fetched, or
            // null. An exchange hands a texture to one thread alone, so it is released once.
            texture = finished.exchange(texture);
            DevReleaseTexture(texture);
        }
        --running;
    };
    std::thread plain(load, TextureFileLevels | TextureQualityFull, "Plain", TextureA8R8G8B8);
    std::thread small(load, TextureFileLevels | TextureQuality16, "Small", TextureA4R4G4B4);
    while (running > 0)
        if (IDirect3DTexture9* texture = finished.exchange(nullptr)) {
            EXPECT_EQ(Drawn(texture), "RGBW");
            DevPresent();
            DevReleaseTexture(texture);
        }
    plain.join();
    small.join();
    EXPECT_EQ(wrong, 0);
    // A texture may still lie in the slot, since the main loop ends as soon as both threads have
    // finished.
    IDirect3DTexture9* last = finished;
    DevReleaseTexture(last);
    // Textures were also released on threads other than their own, and the bytes must still come
    // off the contexts that were charged.
    EXPECT_TRUE(DevGetTextureContexts().empty());
}

} // namespace
