// Decoding a JPEG beside libjpeg, and the DXT codec.

#include "engine/render/load_log.h"
#include "engine/render/texture_image.h"
#include "platform/files.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdio>
#include <cstdlib>

#ifdef HAVE_LIBJPEG
#include <jpeglib.h>
#endif

namespace {

using Times = std::array<double, 2>;

// The best of many runs of each, in milliseconds. They take turns, so that a busy machine slows both.
template <class First, class Second>
Times Measure(First first, Second second) {
    // Far longer than a run can be expected to take, so the first turn replaces both.
    Times best = {1e9, 1e9};
    const auto run = [](auto& work, double& least) {
        const auto start = std::chrono::steady_clock::now();
        work();
        const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
        least = std::min(least, time.count());
    };
    for (int turn = 0; turn < 60; ++turn) {
        run(first, best[0]);
        run(second, best[1]);
    }
    return best;
}

#ifdef HAVE_LIBJPEG
void DecodeWithLibjpeg(const std::string& file) {
    jpeg_decompress_struct decoder;
    jpeg_error_mgr errors;
    // The error handler has to be in place before the decoder is created, because creation already
    // reports through it.
    decoder.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&decoder);
    jpeg_mem_src(&decoder, reinterpret_cast<const unsigned char*>(file.data()), file.size());
    jpeg_read_header(&decoder, TRUE);
    jpeg_start_decompress(&decoder);
    // Three bytes a pixel, as the colour picture comes out as RGB: 1024 pixels make rows of 3072
    // bytes.
    const std::size_t rowBytes = std::size_t(decoder.output_width) * 3;
    std::vector<unsigned char> pixels(rowBytes * decoder.output_height);
    while (decoder.output_scanline < decoder.output_height) {
        unsigned char* row = pixels.data() + decoder.output_scanline * rowBytes;
        jpeg_read_scanlines(&decoder, &row, 1);
    }
    jpeg_finish_decompress(&decoder);
    jpeg_destroy_decompress(&decoder);
}
#endif

} // namespace

int main() {
    // Swallows the log, which would otherwise mix with the results.
    SetLogSink([](std::string_view) {});
    const char* make =
        "ffmpeg -loglevel error -y -f lavfi -i mandelbrot=size=1024x1024:start_scale=0.4,noise=alls=10"
        " -frames:v 1 -pix_fmt yuvj420p -q:v 3 bench_images.jpg";
    // The file is read only if the command succeeded, so a picture left by an earlier run is not
    // measured in place of a new one.
    const std::string file = std::system(make) == 0 ? ReadWholeFile("bench_images.jpg").value_or("") : "";
    TextureImage picture;
    if (!picture.Read(file, "bench_images.jpg")) {
        std::puts("no picture to decode: the ffmpeg program makes it");
        return 1;
    }
    std::printf("JPEG %ux%u, %zu KB: ", picture.width, picture.height, file.size() / 1024);
    // A new image for each run, so that nothing decoded before can be used again.
    const auto decode = [&] { TextureImage().Read(file, "bench_images.jpg"); };
#ifdef HAVE_LIBJPEG
    const Times times = Measure(decode, [&] { DecodeWithLibjpeg(file); });
    std::printf("%.1f ms; libjpeg %.1f ms; ours takes %.2f times as long\n", times[0], times[1],
                times[0] / times[1]);
#else
    // The second job is empty, and only the first time is used.
    std::printf("%.1f ms; there is no libjpeg to compare with\n", Measure(decode, [] {})[0]);
#endif

    // Done after the JPEG was timed; from here on the 32-bit picture is the source for both block
    // formats.
    picture.Convert(ImageARGB32);
    const double megapixels = picture.width * picture.height / 1e6;
    for (const std::uint32_t code : {ImageDXT1, ImageDXT5}) {
        // Encoded once outside the measurement, so that the second job times decoding without the
        // encoding.
        TextureImage blocks = picture;
        blocks.Convert(code);
        // The copies are part of the time: a fraction of a millisecond.
        const auto [encode, decodeBlocks] = Measure([&] { TextureImage(picture).Convert(code); },
                                                    [&] { TextureImage(blocks).Convert(ImageARGB32); });
        // Megapixels divided by milliseconds, times 1000: 1.05 megapixels in 10 ms are about 105 a
        // second.
        std::printf("DXT%d: encodes %.0f, decodes %.0f megapixels a second\n", code == ImageDXT1 ? 1 : 5,
                    megapixels / encode * 1000, megapixels / decodeBlocks * 1000);
    }
}
