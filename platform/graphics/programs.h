#pragma once

#include "platform/graphics/fixed_pixel.h"
#include "platform/graphics/fixed_vertex.h"
#include "platform/graphics/prelude.h"
#include "platform/shaders.h"

#include <functional>
#include <string_view>
#include <unordered_map>

namespace graphics {

class VertexShader final : public IDirect3DVertexShader9 {
public:
    VertexShader(std::shared_ptr<GlObjects> objects, std::shared_ptr<const ShaderCode> code);
    ~VertexShader() override { objects->DiscardStage(id); }
    const VertexStageSource& Source() const { return code->vertex; }
    std::uint32_t Id() const { return id; }

private:
    std::shared_ptr<GlObjects> objects;
    std::shared_ptr<const ShaderCode> code;
    const std::uint32_t id;
};

class PixelShader final : public IDirect3DPixelShader9 {
public:
    PixelShader(std::shared_ptr<GlObjects> objects, std::shared_ptr<const ShaderCode> code);
    ~PixelShader() override { objects->DiscardStage(id); }
    const PixelStageSource& Source() const { return code->pixel; }
    std::uint32_t Id() const { return id; }

private:
    std::shared_ptr<GlObjects> objects;
    std::shared_ptr<const ShaderCode> code;
    const std::uint32_t id;
};

// A stage as OpenGL compiled it. Without a name its text was refused, and what would use it is not drawn.
struct CompiledStage {
    std::uint32_t id;
    std::uint32_t shader; // 0 for generated stages
    GLuint name;
    std::vector<VertexInput> inputs;
    bool writesFogFactor;
};

// Finds the stages and programs that states ask for, and makes them at the first time.
class Programs {
public:
    ~Programs();

    const CompiledStage& Vertex(const FixedVertexKey& key, const VertexVariant& variant);
    const CompiledStage& Vertex(const VertexShader& shader, const VertexVariant& variant);
    const CompiledStage& Pixel(const FixedPixelKey& key, const PixelVariant& variant);
    const CompiledStage& Pixel(const PixelShader& shader, const PixelVariant& variant);
    GLuint Program(const CompiledStage& vertex, const CompiledStage& pixel); // 0: does not link

    void ForgetProgram(const CompiledStage& vertex, const CompiledStage& pixel);
    // Returns the stages that are gone.
    std::vector<std::uint32_t> Forget(std::uint32_t shader);

private:
    // Keys are structures of bytes, kept as texts.
    struct Hash {
        using is_transparent = void;
        std::size_t operator()(std::string_view key) const { return std::hash<std::string_view>()(key); }
    };
    using Stages = std::unordered_map<std::string, CompiledStage, Hash, std::equal_to<>>;

    template <typename Key, typename Make>
    const CompiledStage& Find(const Key& key, Make make);
    CompiledStage Compile(GLenum kind, const std::string& text, std::uint32_t shader);

    Stages stages;
    std::unordered_map<std::uint64_t, GLuint> programs;
    std::uint32_t lastId = 0;
};

} // namespace graphics
