/*
 * Builds the GLSL text of a vertex stage from a vertex shader in assembly. The overrides name
 * registers for the base class and take in the dcl_ statements, and on the way they note which
 * inputs are declared and which outputs are named. Finish turns these notes and the collected body
 * into the input declarations, a main function with one local for each output register, and the
 * closing lines that hand the locals on. It has to run after the last statement, since the notes
 * are complete only then.
 */
#include "platform/graphics/assembly_translator.h"
#include "platform/graphics/semantic.h"

#include <stdexcept>

namespace graphics {

namespace {

class VertexTranslator : public AssemblyTranslator {
public:
    using AssemblyTranslator::AssemblyTranslator;

private:
    // An input can be read only after its dcl_ statement has been translated: reading v3 tests bit
    // 3 of declared, the value 8, which TranslateSpecial sets.
    std::string NameForReading(const RegisterName& name) override {
        switch (name.kind) {
        case RegisterKind::Temporary:
            return TemporaryName(name);
        case RegisterKind::Constant:
            return ConstantName(name);
        case RegisterKind::Input:
            if (!(declared & (1u << name.index)))
                throw std::invalid_argument("v" + std::to_string(name.index) + " is not declared");
            return "v" + std::to_string(name.index);
        default:
            throw std::invalid_argument("this register cannot be read");
        }
    }

    std::string NameForWriting(const RegisterName& name) override {
        const std::string index = std::to_string(name.index);
        switch (name.kind) {
        case RegisterKind::Temporary:
            return TemporaryName(name);
        case RegisterKind::Address:
            return "a0";
        case RegisterKind::Position:
            return "oPos";
        case RegisterKind::Fog:
            // Asking for the name counts as writing the register. Finish chooses the source of the
            // fog depth by this flag.
            writesFog = true;
            return "oFog";
        case RegisterKind::PointSize:
            writesPointSize = true;
            return "oPts";
        case RegisterKind::Colour:
            return "oD" + index;
        case RegisterKind::Coordinate:
            return "oT[" + index + "]";
        default:
            throw std::invalid_argument("this register cannot be written");
        }
    }

    bool TranslateSpecial(const AssemblyStatement& statement) override {
        // False hands the statement back to the base class, so an ordinary instruction passes
        // through here untouched.
        if (!statement.name.starts_with("dcl_"))
            return false;
        RequireOperands(statement, 1);
        const RegisterName name = ReadDestination(statement.operands[0]).name;
        if (name.kind != RegisterKind::Input)
            throw std::invalid_argument("a declaration names an input register");
        if (declared & (1u << name.index))
            throw std::invalid_argument("v" + std::to_string(name.index) + " is declared twice");
        // The register number doubles as the attribute location: v3 becomes "layout(location = 3)
        // in vec4 v3". FindUsage gets the name without its four characters "dcl_".
        VertexInput input = {0, 0, std::uint8_t(name.index)};
        if (!FindUsage(std::string_view(statement.name).substr(4), input))
            throw std::invalid_argument("unknown declaration '" + statement.name + "'");
        declared |= 1u << name.index;
        inputs.push_back(input);
        return true;
    }

    void Finish(ShaderCode& code) override {
        std::string text = Definitions();
        for (const VertexInput& input : inputs) {
            const std::string location = std::to_string(input.location);
            text += "layout(location = " + location + ") in vec4 v" + location + ";\n";
        }
        // Each output gets a starting value, because a shader may leave some registers, or parts
        // of them, unwritten. The body comes after these lines and overwrites what it sets.
        text += "void main() {\n" + TemporaryDeclarations() +
                "    ivec4 a0 = ivec4(0);\n"
                "    vec4 oPos = vec4(0.0, 0.0, 0.0, 1.0), oFog = vec4(0.0), oPts = vec4(1.0);\n"
                "    vec4 oD0 = vec4(1.0), oD1 = vec4(0.0);\n"
                "    vec4 oT[8];\n"
                "    for (int i = 0; i < 8; ++i)\n"
                "        oT[i] = vec4(0.0, 0.0, 0.0, 1.0);\n" +
                body +
                "    diffuse = clamp(oD0, 0.0, 1.0);\n"
                "    specular = clamp(oD1, 0.0, 1.0);\n"
                "    texcoord = oT;\n";
        // fogDepth carries one of two things: the factor that the shader wrote to oFog, or the w
        // of the position. The flag writesFogFactor, set below, tells the user of the code which
        // one it is.
        text += writesFog ? "    fogDepth = clamp(oFog.x, 0.0, 1.0);\n" : "    fogDepth = oPos.w;\n";
        text += "    FinishVertex(oPos);\n";
        if (writesPointSize)
            text += "    SetPointSize(oPts.x);\n";
        code.stage = ShaderCode::Stage::Vertex;
        code.vertex.constants = constants;
        code.vertex.text = text + "}\n";
        code.vertex.inputs = inputs;
        code.vertex.writesFogFactor = writesFog;
    }

    std::vector<VertexInput> inputs;
    std::uint32_t declared = 0; // bit i: v<i>
    bool writesFog = false;
    bool writesPointSize = false;
};

} // namespace

void TranslateVertexAssembly(const AssemblyProgram& program, ShaderFaults& faults, ShaderCode& code) {
    VertexTranslator(program, faults).Translate(code);
}

} // namespace graphics
