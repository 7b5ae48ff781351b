#pragma once

#include "platform/graphics/formats.h"
#include "platform/graphics/gl_objects.h"
#include "platform/graphics/shader_stage.h"

#include <atomic>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <vector>

namespace graphics {

// What a texture or a surface is made of. Textures live in memory first: any thread fills them there, and the
// drawing thread brings what has changed to the graphics card when it needs it. Targets live on the card.
class TextureStorage {
public:
    struct Size {
        unsigned width, height, depth;
    };

    // levels 0 is the full chain. Null when the format or the size does not exist.
    static std::unique_ptr<TextureStorage> Create(std::shared_ptr<GlObjects> objects, TextureKind kind,
                                                  Size size, unsigned levels, DWORD usage, D3DFORMAT format,
                                                  D3DPOOL pool);
    ~TextureStorage();

    const FormatFacts& Format() const { return format; }
    TextureKind Kind() const { return kind; }
    unsigned Levels() const { return unsigned(levels.size()) / faces; }
    Size LevelSize(unsigned level) const { return levels[level].size; }
    D3DSURFACE_DESC Describe(unsigned level, D3DRESOURCETYPE type) const;
    D3DPOOL Pool() const { return pool; }
    bool IsTarget() const { return usage & (D3DUSAGE_RENDERTARGET | D3DUSAGE_DEPTHSTENCIL); }

    // Any thread. Null box: everything.
    HRESULT Lock(unsigned face, unsigned level, const D3DBOX* box, DWORD flags, D3DLOCKED_BOX* locked);
    HRESULT Unlock(unsigned face, unsigned level);
    void MarkChanged();
    // Both sides in memory, or the target on the card. Formats and sizes must agree.
    HRESULT CopyTo(TextureStorage& target);

    // Reads a target's pixels into the memory of another texture. Any thread; it waits for the card.
    HRESULT ReadInto(unsigned face, unsigned level, TextureStorage& target, unsigned targetFace,
                     unsigned targetLevel);
    // A texture in memory with the same pixels. Null when they cannot be read.
    std::unique_ptr<TextureStorage> MakeCopy();

    // The drawing thread. The name is made at the first call.
    GLuint Name();
    GLuint NameToRead();                            // for draws
    void Bring();                                   // after it was filled, see GlObjects
    GLuint NameInFours() { return InFours(fours); } // see TwinTextures. 0 when there is none
    GLuint NameInFoursToRead() { return InFours(readFours); }
    bool HasTwin() const { return twin != 0; }
    const TwinMemory& Twins() const { return twinMemory; }
    void Exchange(TextureStorage& target); // targets that are alike

    std::uint8_t* Memory(unsigned face, unsigned level) { return At(face, level).memory.get(); }
    unsigned Pitch(unsigned level) const { return format.RowBytes(levels[level].size.width); }

private:
    struct FreeMemory {
        void operator()(std::uint8_t* memory) const { std::free(memory); }
    };
    struct Level {
        Size size;
        std::unique_ptr<std::uint8_t[], FreeMemory> memory; // none for targets
        D3DBOX changed{};                                   // empty when Right is 0
        int locks = 0;
    };

    TextureStorage(std::shared_ptr<GlObjects> objects, const FormatFacts& format, TextureKind kind,
                   DWORD usage, D3DPOOL pool);
    Level& At(unsigned face, unsigned level) { return levels[face * Levels() + level]; }
    std::size_t SliceBytes(unsigned level) const;
    void Include(Level& level, const D3DBOX* box);
    void MakeName();
    GLuint InFours(GLuint& name);
    bool MakeTwins(GLenum target, GLenum internal);
    void MakeLevelsInOurOrder();
    void Upload();
    void UploadBox(unsigned face, unsigned level, const D3DBOX& box);

    std::shared_ptr<GlObjects> objects;
    const FormatFacts& format;
    const TextureKind kind;
    const DWORD usage;
    const D3DPOOL pool;
    unsigned faces = 1;
    std::vector<Level> levels; // all levels of the first face, then the next
    std::mutex mutex;          // guards changed boxes and locks
    std::atomic<bool> stale{false};
    std::atomic<bool> isDiscarded{false};                // what was on the card before
    std::atomic<bool> isAwaited{false};                  // by the objects that are to be brought to the card
    GLuint name = 0, twin = 0, fours = 0, readFours = 0; // see TwinTextures
    TwinMemory twinMemory;
};

} // namespace graphics
