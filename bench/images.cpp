// Decoding a JPEG beside libjpeg, and the DXT codec.

#include "engine/render/load_log.h"
#include "engine/render/texture_image.h"
#include "platform/files.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>

#ifdef HAVE_LIBJPEG
#include <jpeglib.h>
#endif

namespace {

// The best of several runs, in milliseconds.
template <class Work>
double Measure(Work work) {
    double best = 1e9;
    for (int run = 0; run < 40; ++run) {
        const auto start = std::chrono::steady_clock::now();
        work();
        const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
        best = std::min(best, time.count());
    }
    return best;
}

#ifdef HAVE_LIBJPEG
void DecodeWithLibjpeg(const std::string& file) {
    jpeg_decompress_struct decoder;
    jpeg_error_mgr errors;
    decoder.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&decoder);
    jpeg_mem_src(&decoder, reinterpret_cast<const unsigned char*>(file.data()), file.size());
    jpeg_read_header(&decoder, TRUE);
    jpeg_start_decompress(&decoder);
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
    SetLogSink([](std::string_view) {});
    const char* make =
        "ffmpeg -loglevel error -y -f lavfi -i mandelbrot=size=1024x1024:start_scale=0.4,noise=alls=10"
        " -frames:v 1 -pix_fmt yuvj420p -q:v 3 bench_images.jpg";
    const std::string file = std::system(make) == 0 ? ReadWholeFile("bench_images.jpg").value_or("") : "";
    TextureImage picture;
    if (!picture.Read(file, "bench_images.jpg")) {
        std::puts("no picture to decode: the ffmpeg program makes it");
        return 1;
    }
    const double own = Measure([&] { TextureImage().Read(file, "bench_images.jpg"); });
    std::printf("JPEG %ux%u, %zu KB: %.1f ms\n", picture.width, picture.height, file.size() / 1024, own);
#ifdef HAVE_LIBJPEG
    const double theirs = Measure([&] { DecodeWithLibjpeg(file); });
    std::printf("  libjpeg: %.1f ms, we take %.2f times as long\n", theirs, own / theirs);
#else
    std::puts("  libjpeg is not installed: nothing to compare with");
#endif

    picture.Convert(ImageARGB32);
    const double megapixels = picture.width * picture.height / 1e6;
    for (const std::uint32_t code : {ImageDXT1, ImageDXT5}) {
        TextureImage blocks = picture;
        blocks.Convert(code);
        // The copies are part of the time: a fraction of a millisecond.
        const double encode = Measure([&] { TextureImage(picture).Convert(code); });
        const double decode = Measure([&] { TextureImage(blocks).Convert(ImageARGB32); });
        std::printf("DXT%d: encodes %.0f, decodes %.0f megapixels a second\n", code == ImageDXT1 ? 1 : 5,
                    megapixels / encode * 1000, megapixels / decode * 1000);
    }
}
