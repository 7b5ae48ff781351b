/*
 * Reads a texture from nested chunks into an image, keeping its stored format and all its mip
 * levels. One recursive call reads a chunk and then those inside it, while a step counter accepts
 * container, description and pixels in just that order. The description must come first because
 * the size of the pixel data is worked out from it. A failure can leave the image partly filled.
 */
#include "engine/render/image_readers.h"

namespace {

// The first letter lands in the lowest byte: "TXTR" becomes 0x52545854.
constexpr std::uint32_t Tag(const char (&text)[5]) {
    std::uint32_t tag = 0;
    for (int i = 3; i >= 0; --i)
        tag = tag << 8 | static_cast<std::uint8_t>(text[i]);
    return tag;
}

constexpr std::size_t ChunkHeaderBytes = 8;
constexpr std::uint32_t LargestSide = 1 << 16;

// A tree of chunks: a container, in it the description, then the pixels. Chunks of other kinds may lie
// between them.
class TxbReader {
public:
    TxbReader(ByteReader file, TextureImage& image)
        : file(file)
        , image(image) {}

    // A tree may end early without an error in any chunk, so success also needs all three kinds to
    // have been seen.
    bool Read() { return ReadTxbChunk() && next == Done; }

private:
    enum Step { Container, Description, Pixels, Done };

    bool ReadTxbChunk() {
        const std::size_t start = file.Position();
        const std::uint32_t tag = file.UInt32();
        const std::size_t size = file.UInt32();
        // The stored size includes the 8 header bytes. Testing for less than that first keeps the
        // subtraction from wrapping.
        if (size < ChunkHeaderBytes || size - ChunkHeaderBytes > file.Left() || !ReadContent(tag, size))
            return false;
        // Goes on while a further header still fits into this chunk; fewer than 8 bytes at its end
        // are passed by.
        while (next != Done && file.Position() - start + ChunkHeaderBytes <= size)
            if (!ReadTxbChunk())
                return false;
        return true;
    }

    bool ReadContent(std::uint32_t tag, std::size_t size) {
        switch (tag) {
        case Tag("TXTR"):
            return Enter(Container);
        case Tag("DESC"):
            return Enter(Description) && ReadDescription();
        case Tag("TEXB"):
            return Enter(Pixels) && ReadPixels();
        default:
            file.Skip(size - ChunkHeaderBytes);
            return true;
        }
    }

    // Each kind comes once and in its order, which also keeps the chunks from nesting without end.
    bool Enter(Step step) {
        if (next != step)
            return false;
        next = static_cast<Step>(step + 1);
        return true;
    }

    bool ReadDescription() {
        image.code = ImageCodeOfFormat(file.UInt32());
        image.width = file.UInt32();
        image.height = file.UInt32();
        image.mipCount = file.UInt32();
        file.Skip(8);
        return !file.Overrun() && image.code && image.mipCount && IsSide(image.width) && IsSide(image.height);
    }

    static bool IsSide(std::uint32_t side) { return side > 0 && side <= LargestSide; }

    bool ReadPixels() {
        const std::size_t bytes = ImageDataSize(image.code, image.mipCount, image.width, image.height);
        const std::span<const std::uint8_t> pixels = file.Take(bytes);
        image.pixels.assign(pixels.begin(), pixels.end());
        return !file.Overrun();
    }

    ByteReader file;
    TextureImage& image;
    Step next = Container;
};

} // namespace

bool ReadTxbImage(ByteReader file, TextureImage& image) { return TxbReader(file, image).Read(); }
