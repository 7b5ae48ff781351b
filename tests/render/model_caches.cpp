/*
 * Checks that two caches answer a name from memory whatever its letter case, count the holders of
 * what they gave out, and can be used from several threads. The fixture writes three copies of a
 * sample model and a small texture, then listens to the load log and counts the model files read,
 * so a test can tell a cached answer from a new load. The last two tests run loader threads beside
 * their own.
 */
#include "engine/render/load_log.h"
#include "engine/render/model_cache.h"
#include "engine/render/resource_cache.h"
#include "engine/script/vm.h"
#include "tests/render/image_files.h"
#include "tests/render/sample_model.h"
#include "tests/support/drawing.h"
#include "tests/support/effects.h"

#include <atomic>
#include <chrono>
#include <thread>

namespace {

// Atomic because the log sink adds to it on loader threads while the test's own thread reads it.
std::atomic<int> filesRead;

class ModelCaches : public Drawing {
protected:
    void SetUp() override {
        Drawing::SetUp();
        UseGameEffects();
        WriteWholeFile("colours.tga", TgaFile(2, 2, 2, 32, 0, "", Pixels("RGBW", 32)));
        for (const char* name : {"one.n5t", "two.n5t", "three.n5t"})
            WriteWholeFile(name, SampleModel(ModelWriter::Binary));
        filesRead = 0;
        SetLogSink([](std::string_view text) {
            // The message that ends a load, "[LOAD SCENE] Load:  DONE", starts the same way, so
            // the ending is compared too. The condition adds 1 or 0.
            filesRead += text.starts_with("[LOAD SCENE] Load: ") && text.ends_with("n5t\n");
        });
    }
    void TearDown() override {
        SetLogSink(nullptr);
        ReleaseAllEffects(); // they hold textures that they drew
        Drawing::TearDown();
    }
};

} // namespace

TEST_F(ModelCaches, KeepOneModelForEachName) {
    ModelCache cache;
    N5tNode* one = cache.GetModel("one.n5t");
    ASSERT_TRUE(one);
    EXPECT_EQ(cache.GetModel("ONE.N5T"), one);
    EXPECT_EQ(cache.GetScene("One.n5t")->firstRoot, one);
    EXPECT_EQ(filesRead, 1);
    EXPECT_EQ(cache.GetModel("missing.n5t"), nullptr);
    // A file that could not be loaded keeps its entry, so the name is known though its model is
    // null.
    EXPECT_TRUE(cache.Contains("Missing.n5t"));

    auto* built = new N5tGrop("built", {}, 1);
    EXPECT_TRUE(cache.Register("Built", built));
    EXPECT_EQ(cache.GetModel("built"), built);
    N5tGrop other("other", {}, 1);
    EXPECT_FALSE(cache.Register("BUILT", &other));

    EXPECT_EQ(cache.Unregister(&other), nullptr);
    EXPECT_EQ(cache.Unregister(nullptr), nullptr);
    const std::unique_ptr<N5tScene> taken = cache.Unregister(one);
    ASSERT_TRUE(taken);
    EXPECT_EQ(taken->firstRoot, one);
    EXPECT_FALSE(cache.Contains("one.n5t"));
}

TEST_F(ModelCaches, CountTheHoldersOfAResource) {
    ResourceCache cache;
    N5tNode* model = cache.AcquireModel("one.n5t");
    ASSERT_TRUE(model);
    EXPECT_EQ(cache.AcquireModel("ONE.n5t"), model);
    EXPECT_EQ(cache.GetScene("one.n5t")->firstRoot, model);
    cache.AddRef(model);
    cache.ReleaseModel(model);
    // Two acquires and one AddRef make three holders, and GetScene adds none; after these two
    // releases one is left, so nothing is read again.
    cache.ReleaseModel(model);
    EXPECT_EQ(filesRead, 1);
    EXPECT_EQ(cache.GetScene("one.n5t")->firstRoot, model);
    EXPECT_EQ(filesRead, 1);
    cache.ReleaseModel(model);
    // The release before this one let go of the last holder. This one is too many and must do no
    // harm; the next acquire reads the file anew.
    cache.ReleaseModel(model);
    cache.ReleaseModel(nullptr);
    EXPECT_TRUE(cache.AcquireModel("one.n5t"));
    EXPECT_EQ(filesRead, 2);

    IDirect3DTexture9* texture = cache.AcquireTexture("colours.tga");
    ASSERT_TRUE(texture);
    EXPECT_EQ(cache.AcquireTexture("Colours.tga"), texture);
    cache.ReleaseTexture(texture);
    EXPECT_EQ(cache.AcquireTexture("colours.tga"), texture);
    cache.ReleaseTexture(texture);
    cache.ReleaseTexture(texture);
    cache.ReleaseTexture(texture);
}

// The picture is drawn again and again while two threads load, free and load anew.
TEST_F(ModelCaches, LoadOnOtherThreadsWhileThisOneDraws) {
    N5tScene scene;
    N5tNode* root = scene.Load(SampleModel(ModelWriter::Binary), 0, "");
    ModelCache models;
    ResourceCache resources;
    std::atomic<int> loaded = 0;
    const auto load = [&] {
        for (int round = 0; round < 5; ++round)
            for (const char* name : {"one.n5t", "two.n5t", "three.n5t"}) {
                N5tNode* model = resources.AcquireModel(name);
                IDirect3DTexture9* texture = resources.AcquireTexture("colours.tga");
                N5tScene shared;
                shared.sharesTextures = true;
                // Adds 1 only when all four gave something: 2 threads, 5 rounds and 3 names make
                // the 30 awaited below.
                loaded += model && texture && models.GetModel(name) && shared.Open(name);
                resources.ReleaseTexture(texture);
                resources.ReleaseModel(model);
            }
    };
    std::thread first(load), second(load);
    Picture before;
    bool same = true;
    N5mMatrix projection;
    N5mMatrix::PerspectiveFov(projection, 1.1, 1, 1, 100);
    DevSetTransform(TransformView, scene.FindView("front")->camera);
    DevSetTransform(TransformProjection, projection, 1);
    while (loaded < 30 && !HasFailure()) {
        DevBeginScene();
        DevClear(ClearTarget | ClearDepth, 0);
        root->Draw();
        DevEndScene();
        Picture now = Read();
        same = same && (before.pixels.empty() || now == before);
        before = std::move(now);
    }
    first.join();
    second.join();
    EXPECT_EQ(loaded, 30);
    EXPECT_TRUE(same);
}

// A loader holds the cache and needs the script lock for an effect; a script holds that and asks the cache.
TEST_F(ModelCaches, DoNotWaitForScriptsThatWaitForThem) {
    ReleaseAllEffects(); // so that the loader has to make them
    ResourceCache cache;
    N5cVM::Lock();
    std::thread loader([&] { cache.ReleaseModel(cache.AcquireModel("one.n5t")); });
    while (filesRead == 0) // it has the cache now
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    // The loader may be waiting for the script lock with the cache in use, so this call would hang
    // if it simply waited with the lock held. On return the lock has to be held one deep, as
    // before.
    EXPECT_TRUE(cache.AcquireModel("two.n5t"));
    EXPECT_EQ(N5cVM::Mutex().Depth(), 1);
    // Unlock comes before join, or a loader still waiting for the lock would never end.
    N5cVM::Unlock();
    loader.join();
}
