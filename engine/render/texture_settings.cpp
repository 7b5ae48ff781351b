/*
 * Keeps one record of texture options for each thread and answers from it which format an image is
 * converted to and which mip mode applies. Every public call but the freeing one registers the
 * calling thread first, so a new thread needs no setup. The first thread to register after a start
 * or a free begins with the defaults, and later threads copy its settings as they are at that
 * moment. From then on a change touches the caller's own record and no thread that is already
 * registered.
 */
#include "engine/render/device.h"
#include "engine/render/texture_loading.h"

#include <atomic>
#include <mutex>

// Settings live with their thread, so that a new thread never meets those of an ended one with the same id.
// The first thread's are kept a second time where the others can read them.

namespace {

std::mutex firstLock;
bool hasFirst = false;
ThreadInformation firstSettings;
std::atomic<int> generation{1}; // grows when all records are freed

thread_local struct {
    ThreadInformation settings;
    int generation = 0;
    bool isFirst = false;
} own;

std::uint32_t FullColour(std::uint32_t code) {
    const DWORD supported = DevGetSupportedFormats();
    if (code == ImageRGB24 && supported & TextureR8G8B8)
        return ImageRGB24;
    // A 24-bit image widens to 32 bits when the device lacks its own format; without 32 bits
    // either, both codes fall to 16.
    if (supported & TextureA8R8G8B8)
        return ImageARGB32;
    return code == ImageRGB24 ? ImageRGB565 : ImageARGB4444;
}

void ApplyOptions(ThreadInformation& settings, std::uint32_t options) {
    const auto target = [&](std::uint32_t code) -> std::uint32_t& {
        return settings.targetCode[ImageFormatId(code)];
    };
    // With 0 or 3 here neither branch runs, and both entries keep their earlier targets.
    const std::uint32_t quality = options & 3;
    if (quality == TextureQuality16) {
        target(ImageARGB32) = ImageARGB4444;
        target(ImageRGB24) = ImageRGB565;
    } else if (quality == TextureQualityFull) {
        target(ImageARGB32) = FullColour(ImageARGB32);
        target(ImageRGB24) = FullColour(ImageRGB24);
    }

    const std::uint32_t plain = quality == TextureQualityFull ? target(ImageARGB32) : ImageARGB4444;
    for (const std::uint32_t code : {ImageDXT1, ImageDXT2, ImageDXT3, ImageDXT4, ImageDXT5}) {
        // A compressed format that the device lacks becomes the plain one even when compression is
        // to be kept.
        if (options & TextureKeepDXT)
            target(code) = DevGetSupportedFormats() & FormatBitOfImage(code) ? code : plain;
        else if (quality == TextureQuality16 || quality == TextureQualityFull)
            target(code) = plain;
    }

    if (const std::uint32_t mode = options & TextureFileLevels)
        settings.mipMode = mode;
    settings.options = options;
}

} // namespace

int InitThreadTextureOptions() {
    RegisterTextureThread();
    return 1;
}

int FreeThreadTextureOptions() {
    const std::lock_guard guard(firstLock);
    hasFirst = false;
    ++generation;
    return 1;
}

void RegisterTextureThread() {
    // A new thread holds 0 while the counter starts at 1. Freeing raises the counter, so older
    // records are renewed at their next use.
    if (own.generation == generation)
        return;
    const std::lock_guard guard(firstLock);
    own.isFirst = !hasFirst;
    if (own.isFirst)
        firstSettings = {};
    hasFirst = true;
    own.settings = firstSettings;
    own.generation = generation;
}

std::uint32_t SetThreadTextureOptions(std::uint32_t options) {
    RegisterTextureThread();
    const std::uint32_t before = own.settings.options;
    ApplyOptions(own.settings, options);
    if (own.isFirst) {
        // Only the shared copy needs the lock; the own record is reached by this thread alone.
        const std::lock_guard guard(firstLock);
        firstSettings = own.settings;
    }
    return before;
}

std::uint32_t GetThreadTextureOptions() {
    RegisterTextureThread();
    return own.settings.options;
}

std::uint32_t GetThreadMipMode() {
    RegisterTextureThread();
    return own.settings.mipMode;
}

std::uint32_t GetThreadTargetFormat(std::uint32_t& code) {
    RegisterTextureThread();
    const std::uint32_t id = ImageFormatId(code);
    code = id < std::size(own.settings.targetCode) ? own.settings.targetCode[id] : ImageNone;
    return FormatBitOfImage(code);
}
