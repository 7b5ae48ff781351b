/*
 * Keeps the pixels of Direct3D 9 textures in system memory and brings them to OpenGL textures when
 * a draw needs them. Lock hands out pointers into that memory and widens a box of what has
 * changed, Unlock marks the texture as stale, and Name makes the GL texture if there is none and
 * uploads the boxes. Render and depth targets are made and cleared on the card instead, and hold
 * memory only between CopyTo and the next upload. The mutex guards boxes and lock counts between
 * the filling threads and Upload, while atomic flags let Name see without it whether there is
 * work.
 */
#include "platform/graphics/texture_storage.h"

#include "platform/graphics/device_state.h"
#include "platform/graphics/gl_context.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace graphics {
namespace {

constexpr unsigned largestEdge = 8192;

GLenum GlTarget(TextureKind kind) {
    return kind == TextureKind::Plane  ? GL_TEXTURE_2D
           : kind == TextureKind::Cube ? GL_TEXTURE_CUBE_MAP
                                       : GL_TEXTURE_3D;
}

D3DBOX Everything(TextureStorage::Size size) { return {0, 0, size.width, size.height, 0, size.depth}; }

// The ends are exclusive and the comparisons strict, so empty and reversed boxes are refused: in a
// level 4 wide, 0 to 4 passes and 4 to 4 does not. A box that passes has a Right above 0, which
// keeps it apart from the empty changed box.
bool IsInside(const D3DBOX& box, TextureStorage::Size size) {
    return box.Left < box.Right && box.Right <= size.width && box.Top < box.Bottom &&
           box.Bottom <= size.height && box.Front < box.Back && box.Back <= size.depth;
}

} // namespace

TextureStorage::TextureStorage(std::shared_ptr<GlObjects> objects, const FormatFacts& format,
                               TextureKind kind, DWORD usage, D3DPOOL pool)
    : objects(std::move(objects))
    , format(format)
    , kind(kind)
    , usage(usage)
    , pool(pool)
    , faces(kind == TextureKind::Cube ? 6 : 1) {}

std::unique_ptr<TextureStorage> TextureStorage::Create(std::shared_ptr<GlObjects> objects, TextureKind kind,
                                                       Size size, unsigned levelCount, DWORD usage,
                                                       D3DFORMAT wanted, D3DPOOL pool) {
    const FormatFacts* format = FindFormat(wanted);
    const unsigned edge = std::max({size.width, size.height, size.depth});
    if (!format || std::min({size.width, size.height, size.depth}) == 0 || edge > largestEdge)
        return nullptr;
    // Counts how often the largest edge can be halved before nothing is left. An edge of 256 gives
    // 9 levels, because 256 >> 8 is 1 and 256 >> 9 is 0; an edge of 5 gives 3.
    unsigned fullChain = 1;
    while (edge >> fullChain)
        ++fullChain;
    if (levelCount > fullChain)
        return nullptr;

    std::unique_ptr<TextureStorage> result(
        new TextureStorage(std::move(objects), *format, kind, usage, pool));
    const unsigned count = levelCount ? levelCount : fullChain;
    result->levels.resize(std::size_t(count) * result->faces);
    for (unsigned face = 0; face < result->faces; ++face)
        for (unsigned i = 0; i < count; ++i) {
            Level& level = result->levels[face * count + i];
            // Halves are rounded down but stay at 1 or more: 8x2 is followed by 4x1, 2x1 and 1x1.
            // The size has to be set before the memory is allocated, as SliceBytes reads it.
            level.size = {std::max(1u, size.width >> i), std::max(1u, size.height >> i),
                          std::max(1u, size.depth >> i)};
            // Without memory, Lock refuses a target.
            if (result->IsTarget())
                continue;
            // Zeroed, so that a level uploaded before anyone writes to it shows no stray bytes. It
            // has to come from the malloc family, because FreeMemory gives it back with std::free.
            level.memory.reset(
                static_cast<std::uint8_t*>(std::calloc(result->SliceBytes(i), level.size.depth)));
            if (!level.memory)
                return nullptr;
            if (!(usage & D3DUSAGE_DYNAMIC)) // its owner fills what he draws with
                level.changed = Everything(level.size);
        }
    result->stale = !result->IsTarget();
    return result;
}

TextureStorage::~TextureStorage() {
    // Unlock gave the objects a reference to this texture, which must not outlive it.
    if (isAwaited)
        objects->ForgetFilled(*this);
    objects->DiscardMemory(twinMemory);
    objects->DiscardTexture(readFours);
    objects->DiscardTexture(fours);
    objects->DiscardTexture(twin);
    objects->DiscardTexture(name);
}

// The bytes of one depth slice, counted in rows of blocks rather than of pixels. Looking at the
// first face is enough, since all faces have the same sizes.
std::size_t TextureStorage::SliceBytes(unsigned level) const {
    return std::size_t(Pitch(level)) * format.Blocks(levels[level].size.height);
}

D3DSURFACE_DESC TextureStorage::Describe(unsigned level, D3DRESOURCETYPE type) const {
    const Size& size = levels[level].size;
    return {format.format, type, usage, pool, D3DMULTISAMPLE_NONE, 0, size.width, size.height};
}

// Locks of one level are counted, not exclusive. Each needs its own Unlock, and Upload passes the
// level by until the count is back at 0.
HRESULT TextureStorage::Lock(unsigned face, unsigned index, const D3DBOX* box, DWORD flags,
                             D3DLOCKED_BOX* locked) {
    if (!locked || face >= faces || index >= Levels())
        return D3DERR_INVALIDCALL;
    Level& level = At(face, index);
    if (!level.memory || (box && !IsInside(*box, level.size)))
        return D3DERR_INVALIDCALL;
    std::size_t offset = 0;
    locked->RowPitch = LONG(Pitch(index));
    locked->SlicePitch = LONG(SliceBytes(index));
    // Positions are turned into whole blocks. With blocks of 4x4 pixels and 8 bytes, a box at Left
    // 8, Top 4 starts one row of blocks and 16 bytes into its slice.
    if (box)
        offset = box->Front * SliceBytes(index) + std::size_t(box->Top / format.blockEdge) * Pitch(index) +
                 std::size_t(box->Left / format.blockEdge) * format.blockBytes;
    locked->pBits = level.memory.get() + offset;
    std::lock_guard guard(mutex);
    // Only the card's copy is given up. The bytes in memory stay as they are, and the next Name
    // drops the GL texture and makes a new one.
    if (flags & D3DLOCK_DISCARD && usage & D3DUSAGE_DYNAMIC)
        isDiscarded = true;
    ++level.locks;
    // What is written under either of these flags doesn't widen the box, so this lock alone causes
    // no upload.
    if (!(flags & (D3DLOCK_READONLY | D3DLOCK_NO_DIRTY_UPDATE)))
        Include(level, box);
    return D3D_OK;
}

// What is locked is not uploaded: its owner may be in the middle of writing.
HRESULT TextureStorage::Unlock(unsigned face, unsigned index) {
    if (face >= faces || index >= Levels())
        return D3DERR_INVALIDCALL;
    {
        std::lock_guard guard(mutex);
        Level& level = At(face, index);
        // An unlock without a lock is refused, which keeps the count from going below 0.
        if (level.locks == 0)
            return D3DERR_INVALIDCALL;
        --level.locks;
        // The box survives an Upload that passed the level by while it was locked. Testing the box
        // here, and not what this one lock did, raises the flag again for such leftovers.
        if (level.changed.Right)
            stale = true;
    }
    // Unlocking the last level of the last face is taken as the end of filling: for a cube with 9
    // levels that is face 5, level 8. The exchange adds the texture only once while it is awaited,
    // and as Bring clears the flag for dynamic textures only, others are added once in their life.
    const bool isLast = face + 1 == faces && index + 1 == Levels();
    if (isLast && pool == D3DPOOL_MANAGED && !IsTarget() && !isAwaited.exchange(true))
        objects->AddFilled(*this);
    return D3D_OK;
}

// The caller holds the mutex. Two boxes become the one that spans both: 0 to 4 and 10 to 12 give 0
// to 12, untouched pixels included. Compressed and converted formats always take the whole level,
// because UploadBox reads these from the start of the level's memory.
void TextureStorage::Include(Level& level, const D3DBOX* box) {
    D3DBOX& all = level.changed;
    if (!box || format.blockEdge > 1 || NeedsConversion(format)) {
        all = Everything(level.size);
    } else if (!all.Right) {
        all = *box;
    } else {
        all = {std::min(all.Left, box->Left),   std::min(all.Top, box->Top),
               std::max(all.Right, box->Right), std::max(all.Bottom, box->Bottom),
               std::min(all.Front, box->Front), std::max(all.Back, box->Back)};
    }
}

// For those who write through Memory() without a lock, as ReadInto does.
void TextureStorage::MarkChanged() {
    std::lock_guard guard(mutex);
    for (Level& level : levels)
        if (level.memory)
            Include(level, nullptr);
    stale = !IsTarget();
}

HRESULT TextureStorage::CopyTo(TextureStorage& target) {
    // Formats are compared by address: each storage refers to the entry that FindFormat gave it.
    if (&format != &target.format || kind != target.kind || IsTarget() || Levels() < target.Levels())
        return D3DERR_INVALIDCALL;
    // A source with more levels gives its last ones.
    const unsigned skipped = Levels() - target.Levels();
    // If the source has 9 levels from 256 wide and the target has 7, then 2 are skipped and the
    // target must begin at 64 wide. The smaller levels then agree by themselves, as both chains
    // halve alike.
    const Size from = levels[skipped].size, to = target.levels[0].size;
    if (from.width != to.width || from.height != to.height || from.depth != to.depth)
        return D3DERR_INVALIDCALL;
    for (unsigned face = 0; face < faces; ++face)
        for (unsigned i = 0; i < target.Levels(); ++i) {
            Level& source = At(face, i + skipped);
            Level& copy = target.At(face, i);
            const std::size_t bytes = SliceBytes(i + skipped) * source.size.depth;
            // A target gets memory just for the way to the card, and Upload frees it again. It
            // needs no zeroing, since the copy below fills all of it.
            if (!copy.memory) {
                copy.memory.reset(static_cast<std::uint8_t*>(std::malloc(bytes)));
                if (!copy.memory)
                    return E_OUTOFMEMORY;
            }
            std::memcpy(copy.memory.get(), source.memory.get(), bytes);
        }
    // The boxes are set after all bytes are in place, and the flag after the boxes, so that the
    // next Name finds complete levels.
    std::lock_guard guard(target.mutex);
    for (Level& level : target.levels)
        level.changed = Everything(level.size);
    target.stale = true;
    return D3D_OK;
}

GLuint TextureStorage::Name() {
    // The order of the three steps matters: a discarded name becomes 0, which makes MakeName run,
    // and only then is there a texture for Upload to write to.
    if (isDiscarded.exchange(false))
        objects->DiscardTexture(std::exchange(name, 0)); // earlier draws with it need not be waited for
    if (!name)
        MakeName();
    // Most of the cost of an unchanged texture is saved here: a draw reads one flag and takes no
    // mutex.
    if (stale.load(std::memory_order_acquire))
        Upload();
    return name;
}

void TextureStorage::Bring() {
    // Called for its side effects, so that the upload is done before a draw asks for the name.
    Name();
    if (usage & D3DUSAGE_DYNAMIC)
        isAwaited = false; // it may be gone from here on
}

// Name has to run first, because it is what makes the twin. Without one, draws read by the same
// name that is drawn to.
GLuint TextureStorage::NameToRead() {
    const GLuint own = Name();
    return twin ? twin : own;
}

// The argument is either fours or readFours, so each use keeps its own name over the same memory.
// Name runs first, since twinMemory is filled along with it. When no such view can be made the
// result is 0, and the next call tries again.
GLuint TextureStorage::InFours(GLuint& own) {
    if (Name() && !own && kind == TextureKind::Plane && format.internalFormat == GL_RGBA8)
        own = objects->Twins().MakeInFours(twinMemory, GLsizei(levels[0].size.width),
                                           GLsizei(levels[0].size.height));
    return own;
}

// Names and memory have to move together, because the twins and the views in fours all lie in
// twinMemory. Sizes, formats and flags stay where they are, which is why both sides must be alike.
void TextureStorage::Exchange(TextureStorage& target) {
    std::swap(name, target.name);
    std::swap(twin, target.twin);
    std::swap(fours, target.fours);
    std::swap(readFours, target.readFours);
    std::swap(twinMemory, target.twinMemory);
}

void TextureStorage::MakeName() {
    const GLenum target = GlTarget(kind);
    const Size size = levels[0].size;
    const GLenum internal =
        NeedsConversion(format) ? ConvertedTo(format).internalFormat : format.internalFormat;
    // Twins come first. If there are none, name is still 0 and an ordinary texture is made.
    if (!MakeTwins(target, internal)) {
        glCreateTextures(target, 1, &name);
        if (kind != TextureKind::Volume && internal == GL_RGBA8)
            MakeLevelsInOurOrder();
        else if (kind == TextureKind::Volume)
            glTextureStorage3D(name, GLsizei(Levels()), internal, GLsizei(size.width), GLsizei(size.height),
                               GLsizei(size.depth));
        else
            glTextureStorage2D(name, GLsizei(Levels()), internal, GLsizei(size.width), GLsizei(size.height));
    }
    glTextureParameteriv(name, GL_TEXTURE_SWIZZLE_RGBA, format.swizzle.data());
    if (!IsTarget())
        return;
    // The contents of new GL storage are undefined, so a target is cleared on all levels. Formats
    // without alpha are cleared to an alpha of 1, which is opaque.
    const float black[4] = {0, 0, 0, format.hasAlpha ? 0.0f : 1.0f};
    // The upper 24 bits are depth and the lower 8 stencil: the farthest depth with a stencil of 0.
    const std::uint32_t farthest = 0xFFFFFF00;
    const float farthest16 = 1.0f;
    for (unsigned level = 0; level < Levels(); ++level) {
        if (!format.isDepth)
            glClearTexImage(name, GLint(level), GL_RGBA, GL_FLOAT, black);
        else if (format.internalFormat == GL_DEPTH24_STENCIL8)
            glClearTexImage(name, GLint(level), GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8, &farthest);
        else
            glClearTexImage(name, GLint(level), GL_DEPTH_COMPONENT, GL_FLOAT, &farthest16);
    }
}

// True when both names were made. Otherwise name and twin are left untouched for the usual way in
// MakeName.
bool TextureStorage::MakeTwins(GLenum target, GLenum internal) {
    if (!IsTarget() || format.isDepth || !objects->Twins().AreOn())
        return false;
    const Size size = levels[0].size;
    twinMemory = objects->Twins().Make(
        {target, internal, GLsizei(Levels()), GLsizei(size.width), GLsizei(size.height)}, name, twin);
    // The swizzle belongs to the texture object and not to the memory, so the twin needs its own.
    // MakeName sets that of the first name.
    if (twin)
        glTextureParameteriv(twin, GL_TEXTURE_SWIZZLE_RGBA, format.swizzle.data());
    return twin != 0;
}

// A format without a size leaves the order of the bytes to the driver, which follows that of the first
// pixels. Most windows have ours, so that a finished picture reaches them as it is. Cubes have it, too:
// software renderers make a shader anew for another order, when something is first drawn into a reflection.
void TextureStorage::MakeLevelsInOurOrder() {
    glActiveTexture(GL_TEXTURE0 + samplerCount); // no draw uses it
    glBindTexture(GlTarget(kind), name);
    // The GL constants for the six faces follow one another, so adding the face number gives the
    // right one.
    const GLenum firstFace = kind == TextureKind::Cube ? GL_TEXTURE_CUBE_MAP_POSITIVE_X : GL_TEXTURE_2D;
    for (unsigned face = 0; face < faces; ++face)
        for (unsigned i = 0; i < Levels(); ++i)
            glTexImage2D(firstFace + face, GLint(i), GL_RGBA, GLsizei(levels[i].size.width),
                         GLsizei(levels[i].size.height), 0, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, nullptr);
    // Storage made level by level has no fixed count. Without this limit GL would expect a chain
    // down to 1x1, and a shorter one would be incomplete for filters that use mipmaps.
    glTextureParameteri(name, GL_TEXTURE_MAX_LEVEL, GLint(Levels()) - 1);
}

void TextureStorage::Upload() {
    if (twin)
        glFinish(); // the driver doesn't know who still reads it
    std::lock_guard guard(mutex);
    isDiscarded = false; // it may have been filled meanwhile: what comes to the card now has to stay there
    for (unsigned face = 0; face < faces; ++face)
        for (unsigned i = 0; i < Levels(); ++i) {
            Level& level = At(face, i);
            if (!level.changed.Right || level.locks) // the unlock marks the texture again
                continue;
            UploadBox(face, i, level.changed);
            level.changed = {};
            if (IsTarget())
                level.memory.reset();
        }
    // Cleared under the mutex, so an Unlock on another thread sets it either before the boxes were
    // looked at or after this line, and no change is lost.
    stale = false;
}

// Sends one box of one level to the card. Upload calls it with the mutex held and a box that isn't
// empty.
void TextureStorage::UploadBox(unsigned face, unsigned index, const D3DBOX& box) {
    const Level& level = At(face, index);
    const GLsizei width = GLsizei(box.Right - box.Left), height = GLsizei(box.Bottom - box.Top);
    const GLsizei depth = GLsizei(box.Back - box.Front);
    const GLint left = GLint(box.Left), top = GLint(box.Top);
    const bool layered = kind != TextureKind::Plane; // faces count as layers
    const GLint layer = kind == TextureKind::Cube ? GLint(face) : GLint(box.Front);

    // Compressed blocks go as they are. Include has made the box the whole level, so the data
    // starts at the first block and the position is 0, 0.
    if (format.blockEdge > 1 && !NeedsConversion(format)) {
        const GLsizei bytes = GLsizei(SliceBytes(index) * std::size_t(depth));
        const std::uint8_t* data = level.memory.get();
        if (layered)
            glCompressedTextureSubImage3D(name, GLint(index), 0, 0, layer, width, height, depth,
                                          format.internalFormat, bytes, data);
        else
            glCompressedTextureSubImage2D(name, GLint(index), 0, 0, width, height, format.internalFormat,
                                          bytes, data);
        return;
    }

    const std::uint8_t* data = level.memory.get() + box.Front * SliceBytes(index) +
                               std::size_t(top) * Pitch(index) + std::size_t(left) * format.blockBytes;
    std::vector<std::uint32_t> converted;
    const FormatFacts& layout = ConvertedTo(format);
    if (NeedsConversion(format)) {
        for (GLsizei slice = 0; slice < depth; ++slice) {
            // The whole slice is converted, counting from slice 0, which again relies on Include
            // having taken the whole level. The result is packed without gaps, so it needs no row
            // length.
            auto pixels = Convert(format, level.memory.get() + std::size_t(slice) * SliceBytes(index),
                                  Pitch(index), level.size.width, level.size.height);
            converted.insert(converted.end(), pixels.begin(), pixels.end());
        }
        data = reinterpret_cast<const std::uint8_t*>(converted.data());
    } else {
        // GL has to step over the parts of each row outside the box. The length is in pixels: a
        // pitch of 1024 with 4 bytes per pixel gives 256, however narrow the box is.
        glPixelStorei(GL_UNPACK_ROW_LENGTH, GLint(Pitch(index) / format.blockBytes));
        glPixelStorei(GL_UNPACK_IMAGE_HEIGHT, GLint(level.size.height));
    }
    if (layered)
        glTextureSubImage3D(name, GLint(index), left, top, layer, width, height, depth, layout.layout,
                            layout.type, data);
    else
        glTextureSubImage2D(name, GLint(index), left, top, width, height, layout.layout, layout.type, data);
    // This state belongs to the context and not to the texture, so it would bend later uploads if
    // it stayed.
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    glPixelStorei(GL_UNPACK_IMAGE_HEIGHT, 0);
}

HRESULT TextureStorage::ReadInto(unsigned face, unsigned index, TextureStorage& target, unsigned targetFace,
                                 unsigned targetLevel) {
    GlContext* context = objects->Context();
    const Size size = LevelSize(index), wanted = target.LevelSize(targetLevel);
    std::uint8_t* memory = target.Memory(targetFace, targetLevel);
    const FormatFacts& as = target.format;
    // The pixels go straight into the target's memory in its own layout. Formats that GL can't
    // write that way are refused, as are levels of another size, since nothing is scaled.
    if (!context || !memory || !as.layout || NeedsConversion(as) || size.width != wanted.width ||
        size.height != wanted.height)
        return D3DERR_INVALIDCALL;
    LockGuard guard(*context);
    context->MakeCurrent();
    if (fours)
        glFinish(); // the driver doesn't know who still draws to it by that name
    const unsigned pitch = target.Pitch(targetLevel);
    glPixelStorei(GL_PACK_ROW_LENGTH, GLint(pitch / as.blockBytes));
    // Faces of a cube are addressed as layers, so the face is the depth offset and one layer is
    // read. Name comes after MakeCurrent because it may itself make or upload the texture.
    glGetTextureSubImage(Name(), GLint(index), 0, 0, GLint(face), GLsizei(size.width), GLsizei(size.height),
                         1, as.layout, as.type, GLsizei(pitch * size.height), memory);
    glPixelStorei(GL_PACK_ROW_LENGTH, 0);
    // The target's memory is now newer than its copy on the card, so all of it is uploaded at its
    // next use.
    target.MarkChanged();
    return D3D_OK;
}

std::unique_ptr<TextureStorage> TextureStorage::MakeCopy() {
    // A usage of 0 makes the copy an ordinary texture with memory, even when this one is a target.
    // One failed level resets the pointer, which ends both loops and returns null.
    auto copy = Create(objects, kind, LevelSize(0), Levels(), 0, format.format, D3DPOOL_SYSTEMMEM);
    for (unsigned face = 0; face < faces && copy; ++face)
        for (unsigned level = 0; level < Levels() && copy; ++level)
            if (FAILED(ReadInto(face, level, *copy, face, level)))
                copy.reset();
    return copy;
}

} // namespace graphics
