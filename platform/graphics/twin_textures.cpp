/*
 * Gives two GL textures the same memory, so that one can be read while the other is drawn to, and
 * maps that memory for the processor to read as well. This works only with the software renderer
 * llvmpipe, so the constructor checks the driver's name, version and extension and then tries the
 * sharing out. Make builds a file in memory, imports it into GL and lays both textures over it,
 * MakeInFours adds a view with wider pixels, and Free deletes the memory objects.
 */
#include "platform/graphics/twin_textures.h"

#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cstdint>
#include <cstring>

namespace graphics {
namespace {

// What llvmpipe looks for at the start of a file that is to be its memory. No standard holds it to that:
// other versions draw in the usual way.
constexpr const char* knownVersion = "Mesa 22.3.";
// Written to the file byte for byte, so the order and sizes of the fields matter: 8 + 8 + 16
// bytes, without padding.
struct MemoryFileStart {
    std::uint64_t fileBytes, start;
    std::uint8_t owner[16]; // from the hash of the driver's name
};
constexpr std::uint64_t memoryStart = 4096; // which stands in front of the memory, too, for its end
constexpr std::uint8_t llvmpipe[16] = {0x6c, 0xb9, 0xee, 0x07, 0x4a, 0x0b, 0xad, 0x7b,
                                       0x01, 0x2e, 0x1b, 0xe9, 0x69, 0x7e, 0x53, 0x0f};

// None when there is none, or when the driver doesn't take it.
TwinMemory MakeMemory(std::size_t bytes) {
    const int file = memfd_create("textures", MFD_CLOEXEC);
    MemoryFileStart start{bytes + memoryStart, memoryStart, {}};
    std::copy(std::begin(llvmpipe), std::end(llvmpipe), start.owner);
    void* all = MAP_FAILED;
    if (file >= 0 && ftruncate(file, off_t(start.fileBytes)) == 0 &&
        write(file, &start, sizeof start) == sizeof start &&
        pwrite(file, &memoryStart, sizeof memoryStart, memoryStart - sizeof memoryStart) ==
            sizeof memoryStart)
        all = mmap(nullptr, start.fileBytes, PROT_READ, MAP_SHARED, file, 0);
    if (all == MAP_FAILED) {
        close(file);
        return {};
    }
    // The mapping stays valid after the file is closed and is removed with the last pointer to it.
    const std::shared_ptr<const std::uint8_t> mapped(static_cast<const std::uint8_t*>(all),
                                                     [all, start](auto) { munmap(all, start.fileBytes); });
    GLuint name = 0;
    glCreateMemoryObjectsEXT(1, &name);
    glImportMemoryFdEXT(name, bytes, GL_HANDLE_TYPE_OPAQUE_FD_EXT, file);
    if (glGetError() != GL_NO_ERROR) {
        close(file); // else the driver has done it
        glDeleteMemoryObjectsEXT(1, &name);
        return {};
    }
    // The pixels point past the start of the file but share the ownership of the whole mapping, so
    // holding them is enough to keep it.
    return {name, {mapped, mapped.get() + memoryStart}};
}

// Rows and levels begin at round places.
std::size_t BytesFor(const TwinTextures::Shape& shape) {
    // An upper estimate, with 64 pixels more per row and 4 more rows on each level. One level of
    // 1x2 takes 65 * 6 * 4 = 1560 bytes.
    constexpr std::size_t largestPixel = 4, round = 64;
    const std::size_t faces = shape.kind == GL_TEXTURE_CUBE_MAP ? 6 : 1;
    std::size_t bytes = 0;
    for (GLsizei level = 0; level < shape.levels; ++level)
        bytes += ((std::size_t(shape.width) >> level) + round) * ((std::size_t(shape.height) >> level) + 4);
    return bytes * largestPixel * faces;
}

// GL keeps errors until they are asked for. Old ones have to go first, or the checks that follow
// would blame the wrong calls.
void ForgetErrors() {
    while (glGetError() != GL_NO_ERROR) {
    }
}

} // namespace

TwinTextures::TwinTextures() {
    const auto names = [](GLenum what, const char* wanted) {
        const auto* text = reinterpret_cast<const char*>(glGetString(what));
        return text && std::strstr(text, wanted);
    };
    // The order matters: ShareMemory calls functions of the extension, so it runs only when all
    // the tests before it have passed.
    isOn = names(GL_RENDERER, "llvmpipe") && names(GL_VERSION, knownVersion) &&
           epoxy_has_gl_extension("GL_EXT_memory_object_fd") && ShareMemory();
}

// Writes two pixels by the first name and expects them by the second and in the mapping. The
// second pixel lies in the next row, which also proves that rows are RowBytes apart.
bool TwinTextures::ShareMemory() const {
    GLuint names[2] = {};
    const TwinMemory memory = Make({GL_TEXTURE_2D, GL_RGBA8, 1, 1, 2}, names[0], names[1]);
    if (!memory.name)
        return false;
    const std::uint32_t written[] = {0x12345678, 0x9abcdef0}; // one below the other
    std::uint32_t read[2] = {};
    glTextureSubImage2D(names[0], 0, 0, 0, 1, 2, GL_RGBA, GL_UNSIGNED_BYTE, written);
    glGetTextureImage(names[1], 0, GL_RGBA, GL_UNSIGNED_BYTE, sizeof read, read);
    const bool isShared = std::memcmp(read, written, sizeof read) == 0 &&
                          std::memcmp(memory.pixels.get(), &written[0], 4) == 0 &&
                          std::memcmp(memory.pixels.get() + RowBytes(1), &written[1], 4) == 0;
    glDeleteTextures(2, names);
    Free({memory});
    return isShared;
}

// Both textures start at offset 0 with the same shape, so they cover the same bytes. The two names
// are set only on success, and a result whose name is 0 means failure.
TwinMemory TwinTextures::Make(const Shape& shape, GLuint& drawn, GLuint& read) const {
    ForgetErrors();
    TwinMemory memory = MakeMemory(BytesFor(shape));
    if (!memory.name)
        return {};
    GLuint names[2] = {};
    glCreateTextures(shape.kind, 2, names);
    for (const GLuint name : names)
        glTextureStorageMem2DEXT(name, shape.levels, shape.format, shape.width, shape.height, memory.name, 0);
    if (glGetError() != GL_NO_ERROR) {
        glDeleteTextures(2, names);
        Free({memory});
        return {};
    }
    drawn = names[0];
    read = names[1];
    return memory;
}

GLuint TwinTextures::MakeInFours(const TwinMemory& memory, GLsizei width, GLsizei height) const {
    // Four pixels of 4 bytes become one of four 32-bit numbers, so a width of 640 becomes 160. A
    // width that isn't a multiple of 4 would leave pixels out.
    if (!memory.name || width % 4)
        return 0;
    ForgetErrors();
    GLuint name = 0;
    glCreateTextures(GL_TEXTURE_2D, 1, &name);
    glTextureStorageMem2DEXT(name, 1, GL_RGBA32I, width / 4, height, memory.name, 0);
    if (glGetError() == GL_NO_ERROR)
        return name;
    glDeleteTextures(1, &name);
    return 0;
}

void TwinTextures::Free(const std::vector<TwinMemory>& memory) const {
    // An empty list returns early to spare the wait below, which is done once for the whole list.
    if (memory.empty())
        return;
    glFinish(); // draws that are on their way still use it
    // This ends GL's hold on the memory. The mapping lasts until the last copy of the pixels
    // pointer is gone.
    for (const TwinMemory& each : memory)
        glDeleteMemoryObjectsEXT(1, &each.name);
}

} // namespace graphics
