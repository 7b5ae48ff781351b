/*
 * Turns a parsed pixel shader into GLSL text, adding the rules of the pixel stage to the shared
 * translator. The base class walks the statements and calls back here for register names, for
 * texture instructions and, last, for the text around the body. On the way these callbacks note
 * which samplers are used and whether depth is written. Finish depends on those notes, so it must
 * run after the whole body is translated.
 */
#include "platform/graphics/assembly_translator.h"

#include <stdexcept>

namespace graphics {

namespace {

// Until 1.3 a texture register holds its coordinate, then what was loaded with it: the stage is its number.
// In 1.4 the stage is the number of the register loaded into; from 2.0 on a sampler is named.
class PixelTranslator : public AssemblyTranslator {
public:
    using AssemblyTranslator::AssemblyTranslator;

private:
    bool LoadsInPlace() const { return version.IsBefore(1, 4); }

    // Before 1.4 a texture register reads from the local array t, later from the input texcoord,
    // so t2 becomes t[2] or texcoord[2]. The reader lets input numbers up to 15 through, so the
    // limit of two colours is kept here.
    std::string NameForReading(const RegisterName& name) override {
        const std::string index = std::to_string(name.index);
        switch (name.kind) {
        case RegisterKind::Temporary:
            return TemporaryName(name);
        case RegisterKind::Constant:
            if (name.relative >= 0)
                throw std::invalid_argument("pixel shaders have no address register");
            return ConstantName(name);
        case RegisterKind::Input:
            if (name.index > 1)
                throw std::invalid_argument("there is no register v" + index);
            return name.index == 0 ? "diffuse" : "specular";
        case RegisterKind::Texture:
            return (LoadsInPlace() ? "t[" : "texcoord[") + index + "]";
        default:
            throw std::invalid_argument("this register cannot be read");
        }
    }

    // Whatever is not listed throws, and Translate turns that into a fault on the statement's
    // line. Inputs and constants can therefore never be targets.
    std::string NameForWriting(const RegisterName& name) override {
        if (name.kind == RegisterKind::Temporary)
            return TemporaryName(name);
        if (name.kind == RegisterKind::Texture && LoadsInPlace())
            return "t[" + std::to_string(name.index) + "]";
        if (name.kind == RegisterKind::Target && version.major > 1)
            return "oC0";
        if (name.kind == RegisterKind::Depth && version.major > 1) {
            // Finish writes gl_FragDepth only when this is set; otherwise the starting value of
            // oDepth would replace the depth of every pixel.
            writesDepth = true;
            return "oDepth";
        }
        throw std::invalid_argument("this register cannot be written");
    }

    bool TranslateSpecial(const AssemblyStatement& statement) override {
        const std::string& name = statement.name;
        if (name.starts_with("dcl") && version.major > 1) {
            // A declaration yields no code, but its register is still parsed so that a malformed
            // one is reported.
            RequireOperands(statement, 1);
            ReadDestination(statement.operands[0]);
        } else if (name == "texkill") {
            RequireOperands(statement, 1);
            body += "    if (any(lessThan(" + SourceText(ReadSource(statement.operands[0])) +
                    ".xyz, vec3(0.0))))\n        discard;\n";
        } else if (name == "tex" && LoadsInPlace()) {
            const DestinationOperand target = OnlyTexture(statement);
            // The coordinate is read from t[n] before the sample is stored there, so later reads
            // of the same register see the loaded colour.
            Assign(statement, target, Sample(target.name.index, NameForReading(target.name)));
        } else if (name == "texcoord" && LoadsInPlace()) {
            const DestinationOperand target = OnlyTexture(statement);
            Assign(statement, target, "vec4(clamp(" + NameForReading(target.name) + ".xyz, 0.0, 1.0), 1.0)");
        } else if (name == "texcrd" && !LoadsInPlace()) {
            RequireOperands(statement, 2);
            Assign(statement, ReadDestination(statement.operands[0]),
                   SourceText(ReadSource(statement.operands[1])));
        } else if ((name == "texld" || name == "texldp") && !LoadsInPlace()) {
            Load(statement);
        } else {
            return false;
        }
        return true;
    }

    DestinationOperand OnlyTexture(const AssemblyStatement& statement) const {
        RequireOperands(statement, 1);
        const DestinationOperand target = ReadDestination(statement.operands[0]);
        if (target.name.kind != RegisterKind::Texture)
            throw std::invalid_argument("'" + statement.name + "' loads into a texture register");
        return target;
    }

    // In 1.4 "texld r2, t0" samples stage 2, the number of its target; from 2.0 on "texld r2, t0,
    // s5" samples stage 5.
    void Load(const AssemblyStatement& statement) {
        const bool named = version.major > 1;
        RequireOperands(statement, named ? 3 : 2);
        const DestinationOperand target = ReadDestination(statement.operands[0]);
        RegisterName sampler = target.name;
        if (named) {
            sampler = ReadSource(statement.operands[2]).name;
            if (sampler.kind != RegisterKind::Sampler)
                throw std::invalid_argument("'" + statement.name + "' names a sampler last");
        }
        std::string coordinate = SourceText(ReadSource(statement.operands[1]));
        // All four parts are divided by w: (2, 4, 0, 2) becomes (1, 2, 0, 1).
        if (statement.name == "texldp")
            coordinate = "(" + coordinate + " * Reciprocal(" + coordinate + ".w))";
        Assign(statement, target, Sample(sampler.index, coordinate));
    }

    std::string Sample(int sampler, const std::string& coordinate) {
        // A 1.4 target may be numbered up to r31, which is beyond the samplers there are.
        if (sampler > 15)
            throw std::invalid_argument("there is no sampler " + std::to_string(sampler));
        samplers |= 1u << sampler;
        return "Sample" + std::to_string(sampler) + "(" + coordinate + ")";
    }

    // Naming r0 also marks it as used, so it has to happen before TemporaryDeclarations; otherwise
    // a shader that never touches r0 would return an undeclared variable. Early versions copy
    // texcoord into t because loads overwrite its elements, which a shader input does not allow.
    void Finish(ShaderCode& code) override {
        // Early shaders give what is left in r0.
        const std::string result = version.major > 1 ? "oC0" : TemporaryName({});
        std::string text = Definitions() + "void main() {\n" + TemporaryDeclarations();
        if (version.major == 1)
            text += LoadsInPlace() ? "    vec4 t[8] = texcoord;\n" : "";
        else
            text += "    vec4 oC0 = vec4(0.0), oDepth = vec4(0.0);\n";
        text += body;
        if (writesDepth)
            text += "    gl_FragDepth = oDepth.x;\n";
        text += "    FinishPixel(" + result + ");\n}\n";
        code.stage = ShaderCode::Stage::Pixel;
        code.pixel.constants = constants;
        code.pixel.text = text;
        code.pixel.samplers = samplers;
    }

    std::uint32_t samplers = 0;
    bool writesDepth = false;
};

} // namespace

void TranslatePixelAssembly(const AssemblyProgram& program, ShaderFaults& faults, ShaderCode& code) {
    PixelTranslator(program, faults).Translate(code);
}

} // namespace graphics
