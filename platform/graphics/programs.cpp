/*
 * Compiles shader stages and links them into programs, keeping both for reuse. Vertex and Pixel
 * describe a stage by a key of plain bytes, and Find compiles prelude and source only when that
 * key is new. Program then links two stages and files the result under their ids. Failures are
 * kept as well, with the name 0, so each is reported once and not tried again at every draw.
 * Forget removes what was made from one shader.
 */
#include "platform/graphics/programs.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <type_traits>

namespace graphics {
namespace {

// Begins at 1, because 0 marks stages generated from a fixed key. Atomic, so that threads can't
// draw the same number.
std::uint32_t NewShaderId() {
    static std::atomic<std::uint32_t> last{0};
    return ++last;
}

// All four kinds of key share one map. The first byte differs, so keys of equal length but
// different kinds can't be taken for each other.
struct FixedVertexStageKey {
    char kind = 'v';
    FixedVertexKey key;
    VertexVariant variant;
};
struct FixedPixelStageKey {
    char kind = 'p';
    FixedPixelKey key;
    PixelVariant variant;
};
struct VertexShaderStageKey {
    char kind = 'V';
    // Bytes instead of a 32-bit number: that would raise the key's alignment to 4 and could bring
    // padding.
    std::uint8_t shader[4];
    VertexVariant variant;
};
struct PixelShaderStageKey {
    char kind = 'P';
    std::uint8_t shader[4];
    PixelVariant variant;
};

template <typename Key>
Key ShaderKey(std::uint32_t shader) {
    Key key{};
    std::memcpy(key.shader, &shader, sizeof shader);
    return key;
}

// Vertex id above, pixel id below: 3 and 5 give 0x0000000300000005. The cast comes first, since a
// 32-bit value can't be shifted by 32.
std::uint64_t Pair(const CompiledStage& vertex, const CompiledStage& pixel) {
    return std::uint64_t(vertex.id) << 32 | pixel.id;
}

std::string InfoLog(GLuint name, bool program) {
    char text[2048] = "";
    if (program)
        glGetProgramInfoLog(name, sizeof text, nullptr, text);
    else
        glGetShaderInfoLog(name, sizeof text, nullptr, text);
    return text;
}

} // namespace

VertexShader::VertexShader(std::shared_ptr<GlObjects> objects, std::shared_ptr<const ShaderCode> code)
    : objects(std::move(objects))
    , code(std::move(code))
    , id(NewShaderId()) {}

PixelShader::PixelShader(std::shared_ptr<GlObjects> objects, std::shared_ptr<const ShaderCode> code)
    : objects(std::move(objects))
    , code(std::move(code))
    , id(NewShaderId()) {}

// Entries of failed stages and programs hold 0, which OpenGL ignores when deleting.
Programs::~Programs() {
    for (const auto& [pair, program] : programs)
        glDeleteProgram(program);
    for (const auto& [key, stage] : stages)
        glDeleteShader(stage.name);
}

template <typename Key, typename Make>
const CompiledStage& Programs::Find(const Key& key, Make make) {
    // With alignment 1 a key has no padding, whose undefined bytes could make equal keys look
    // different.
    static_assert(alignof(Key) == 1 && std::is_trivially_copyable_v<Key>, "keys are compared as bytes");
    const std::string_view bytes(reinterpret_cast<const char*>(&key), sizeof key);
    if (auto found = stages.find(bytes); found != stages.end())
        return found->second;
    return stages.emplace(bytes, make()).first->second;
}

const CompiledStage& Programs::Vertex(const FixedVertexKey& key, const VertexVariant& variant) {
    return Find(FixedVertexStageKey{'v', key, variant}, [&] {
        VertexStageSource source = GenerateVertexStage(key);
        CompiledStage stage = Compile(GL_VERTEX_SHADER, VertexPrelude(variant) + source.text, 0);
        // Compile leaves inputs and writesFogFactor empty, so they are carried over from the
        // source and stay available after its text is gone.
        stage.inputs = std::move(source.inputs);
        stage.writesFogFactor = source.writesFogFactor;
        return stage;
    });
}

const CompiledStage& Programs::Vertex(const VertexShader& shader, const VertexVariant& variant) {
    auto key = ShaderKey<VertexShaderStageKey>(shader.Id());
    key.variant = variant;
    return Find(key, [&] {
        const VertexStageSource& source = shader.Source();
        CompiledStage stage = Compile(GL_VERTEX_SHADER, VertexPrelude(variant) + source.text, shader.Id());
        stage.inputs = source.inputs;
        stage.writesFogFactor = source.writesFogFactor;
        return stage;
    });
}

const CompiledStage& Programs::Pixel(const FixedPixelKey& key, const PixelVariant& variant) {
    return Find(FixedPixelStageKey{'p', key, variant}, [&] {
        const PixelStageSource source = GeneratePixelStage(key);
        return Compile(GL_FRAGMENT_SHADER, PixelPrelude(variant, source) + source.text, 0);
    });
}

const CompiledStage& Programs::Pixel(const PixelShader& shader, const PixelVariant& variant) {
    auto key = ShaderKey<PixelShaderStageKey>(shader.Id());
    key.variant = variant;
    return Find(key, [&] {
        const PixelStageSource& source = shader.Source();
        // Both calls need the same variant: the text that PixelText rewrites reads the inputs that
        // PixelPrelude declares.
        return Compile(GL_FRAGMENT_SHADER, PixelPrelude(variant, source) + PixelText(variant, source),
                       shader.Id());
    });
}

// The id comes from a counter of its own because OpenGL's names won't do as keys: they can be
// reused after a deletion, and failed stages all have 0.
CompiledStage Programs::Compile(GLenum kind, const std::string& text, std::uint32_t shader) {
    CompiledStage stage{++lastId, shader, glCreateShader(kind), {}, false};
    const char* lines = text.c_str();
    glShaderSource(stage.name, 1, &lines, nullptr);
    glCompileShader(stage.name);
    GLint good = 0;
    glGetShaderiv(stage.name, GL_COMPILE_STATUS, &good);
    if (!good) {
        std::fprintf(stderr, "graphics: a %s stage does not compile: %s\n",
                     kind == GL_VERTEX_SHADER ? "vertex" : "pixel", InfoLog(stage.name, false).c_str());
        glDeleteShader(stage.name);
        stage.name = 0;
    }
    return stage;
}

GLuint Programs::Program(const CompiledStage& vertex, const CompiledStage& pixel) {
    const std::uint64_t pair = Pair(vertex, pixel);
    if (auto found = programs.find(pair); found != programs.end())
        return found->second;
    // Makes the entry, holding 0, before anything can fail. As a reference it also takes the new
    // name, or 0 again if linking fails.
    GLuint& program = programs[pair];
    if (!vertex.name || !pixel.name)
        return 0;
    program = glCreateProgram();
    glAttachShader(program, vertex.name);
    glAttachShader(program, pixel.name);
    glLinkProgram(program);
    GLint good = 0;
    glGetProgramiv(program, GL_LINK_STATUS, &good);
    if (!good) {
        std::fprintf(stderr, "graphics: a program does not link: %s\n", InfoLog(program, true).c_str());
        glDeleteProgram(program);
        program = 0;
    }
    return program;
}

// Drops only the linked program. The stages stay, so the next call of Program for this pair links
// it anew.
void Programs::ForgetProgram(const CompiledStage& vertex, const CompiledStage& pixel) {
    const auto found = programs.find(Pair(vertex, pixel));
    if (found == programs.end())
        return;
    glDeleteProgram(found->second);
    programs.erase(found);
}

// Removes every variant compiled from this shader together with the programs that use it, and
// returns the ids of the stages that are gone. Passing 0 would remove all the generated stages.
std::vector<std::uint32_t> Programs::Forget(std::uint32_t shader) {
    std::vector<std::uint32_t> gone;
    for (auto stage = stages.begin(); stage != stages.end();) {
        if (stage->second.shader != shader) {
            ++stage;
            continue;
        }
        const std::uint32_t id = stage->second.id;
        std::erase_if(programs, [&](const auto& entry) {
            // The id may be in either half of the pair. Both kinds of stage draw from one counter,
            // so it can't match a stage of the other kind by chance.
            const bool uses = entry.first >> 32 == id || std::uint32_t(entry.first) == id;
            if (uses)
                glDeleteProgram(entry.second);
            return uses;
        });
        glDeleteShader(stage->second.name);
        // erase gives the next entry, so only the other branch steps forward.
        stage = stages.erase(stage);
        gone.push_back(id);
    }
    return gone;
}

} // namespace graphics
