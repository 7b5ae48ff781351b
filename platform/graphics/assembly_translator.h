#pragma once

#include "platform/graphics/assembly_reader.h"
#include "platform/shaders.h"

#include <map>

namespace graphics {

// Turns read assembly into one GLSL stage. What both kinds of shader share is here: arithmetic, constants,
// temporaries, pairs. The two stages add their registers, declarations and texture loads.
class AssemblyTranslator {
public:
    AssemblyTranslator(const AssemblyProgram& program, ShaderFaults& faults);
    virtual ~AssemblyTranslator() = default;

    void Translate(ShaderCode& code);

protected:
    // The GLSL name of a register. They throw std::invalid_argument where the stage has no such register.
    virtual std::string NameForReading(const RegisterName& name) = 0;
    virtual std::string NameForWriting(const RegisterName& name) = 0;
    // Declarations and texture loads; false when the name is none of them.
    virtual bool TranslateSpecial(const AssemblyStatement& statement) = 0;
    virtual void Finish(ShaderCode& code) = 0;

    std::string ConstantName(const RegisterName& name);
    std::string TemporaryName(const RegisterName& name);
    std::string SourceText(const SourceOperand& operand);
    // Writes what the mask names of a four-part value, with the statement's scale and saturation.
    void Assign(const AssemblyStatement& statement, const DestinationOperand& target,
                const std::string& value);
    std::string TemporaryDeclarations() const;
    std::string Definitions() const;

    const ShaderVersion version;
    std::string body;
    std::uint16_t constants = 0; // registers read, from the first on

private:
    struct Assignment {
        std::string target;
        std::string parts;
        std::string value;
    };

    // The stages of a program cannot have two lists of one name.
    const char* ConstantList() const { return version.pixel ? "pixelConstants" : "vertexConstants"; }
    void TranslateStatement(const AssemblyStatement& statement);
    void TranslateArithmetic(const AssemblyStatement& statement);
    void Define(const AssemblyStatement& statement);
    std::string MatrixProduct(const AssemblyStatement& statement, int parts, int rows);
    void WriteAssignments();

    const AssemblyProgram& program;
    ShaderFaults& faults;
    std::map<int, std::array<float, 4>> definitions;
    std::vector<Assignment> assignments; // of the statements that run at the same time
    std::uint32_t temporaries = 0;
};

void RequireOperands(const AssemblyStatement& statement, std::size_t count);

void TranslateVertexAssembly(const AssemblyProgram& program, ShaderFaults& faults, ShaderCode& code);
void TranslatePixelAssembly(const AssemblyProgram& program, ShaderFaults& faults, ShaderCode& code);

} // namespace graphics
