/*
 * Turns parsed assembly into GLSL text, as the part shared by both stages, and offers
 * AssembleShader as the way in. Translate first gathers the constant definitions, then converts
 * each statement into pending assignments and writes them to the body, and finally lets the
 * stage's own class wrap the result. Naming a register also records its use, and the declarations
 * are made from these records, so they can be written only after the body. A thrown
 * invalid_argument becomes a fault on its statement's line, and code is handed out only if there
 * are no faults.
 */
#include "platform/graphics/assembly_translator.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <stdexcept>

namespace graphics {

namespace {

// Single bits, so that a rule's stages can be tested with one '&' against the stage being
// translated.
enum StageBits : std::uint8_t { Vertex = 1, Pixel = 2, Both = 3 };

struct ArithmeticRule {
    const char* name;
    std::uint8_t stages;
    std::uint8_t sources;
    const char* value; // $n is source n, four parts; scalar instructions read the last of them
};

// Each value has to be a vec4 expression, because Assign picks the written parts from it. In cnd
// and cmp, mix with a vector of booleans chooses part by part: the second source where the test
// holds, the third elsewhere. A source may be required without being used, as the last two of sgn.
constexpr ArithmeticRule arithmeticRules[] = {
    {"mov", Both, 1, "$0"},
    {"mova", Vertex, 1, "$0"},
    {"add", Both, 2, "$0 + $1"},
    {"sub", Both, 2, "$0 - $1"},
    {"mul", Both, 2, "$0 * $1"},
    {"mad", Both, 3, "$0 * $1 + $2"},
    {"dp2add", Pixel, 3, "vec4(dot($0.xy, $1.xy) + $2.w)"},
    {"dp3", Both, 2, "vec4(dot($0.xyz, $1.xyz))"},
    {"dp4", Both, 2, "vec4(dot($0, $1))"},
    {"lrp", Both, 3, "$0 * ($1 - $2) + $2"},
    {"cnd", Pixel, 3, "mix($2, $1, greaterThan($0, vec4(0.5)))"},
    {"cmp", Pixel, 3, "mix($2, $1, greaterThanEqual($0, vec4(0.0)))"},
    {"min", Both, 2, "min($0, $1)"},
    {"max", Both, 2, "max($0, $1)"},
    {"slt", Vertex, 2, "vec4(lessThan($0, $1))"},
    {"sge", Vertex, 2, "vec4(greaterThanEqual($0, $1))"},
    {"frc", Both, 1, "fract($0)"},
    {"abs", Both, 1, "abs($0)"},
    {"sgn", Vertex, 3, "sign($0)"},
    {"rcp", Both, 1, "vec4(Reciprocal($0.w))"},
    {"rsq", Both, 1, "vec4(Reciprocal(sqrt(abs($0.w))))"},
    {"exp", Both, 1, "vec4(exp2($0.w))"},
    {"log", Both, 1, "vec4(Logarithm($0.w))"},
    {"expp", Vertex, 1, "vec4(exp2(floor($0.w)), fract($0.w), exp2($0.w), 1.0)"},
    {"logp", Vertex, 1, "vec4(Logarithm($0.w))"},
    {"pow", Both, 2, "vec4(pow(abs($0.w), $1.w))"},
    {"nrm", Both, 1, "$0 * Reciprocal(length($0.xyz))"},
    {"crs", Both, 2, "vec4(cross($0.xyz, $1.xyz), 0.0)"},
    {"sincos", Both, 1, "vec4(cos($0.w), sin($0.w), 0.0, 0.0)"},
    {"lit", Vertex, 1, "Lit($0)"},
    {"dst", Vertex, 2, "vec4(1.0, $0.y * $1.y, $0.z, $1.w)"},
};

// Zero gives the largest number instead of infinity, as shader hardware did: texts rely on finite results.
constexpr const char* helpers = R"(
float Reciprocal(float x) { return x == 0.0 ? 3.402823e38 : 1.0 / x; }
float Logarithm(float x) { return x == 0.0 ? -3.402823e38 : log2(abs(x)); }
vec4 Lit(vec4 s) {
    float power = clamp(s.w, -127.9961, 127.9961);
    return vec4(1.0, max(s.x, 0.0), s.x > 0.0 && s.y > 0.0 ? pow(s.y, power) : 0.0, 1.0);
}
)";

// Bit i stands for part i, so mask 5 gives "xz".
std::string Parts(std::uint8_t mask) {
    std::string parts;
    for (int i = 0; i < 4; ++i)
        if (mask & (1 << i))
            parts += "xyzw"[i];
    return parts;
}

// The scientific form always has an exponent, so that GLSL reads even a whole number as a float: 2
// becomes "2e+00". to_chars writes the shortest digits that give back the same value and ignores
// the locale.
std::string FloatText(float value) {
    char digits[32];
    const auto end = std::to_chars(digits, digits + sizeof digits, value, std::chars_format::scientific);
    return std::string(digits, end.ptr);
}

// Sources are pasted in as plain text, so SourceText must put brackets around anything an operator
// next to it could tear apart. With "(-r1)" and "r2", "$0 * $1" becomes "(-r1) * r2".
std::string Fill(std::string_view pattern, const std::vector<std::string>& sources) {
    std::string text;
    for (std::size_t i = 0; i < pattern.size(); ++i) {
        if (pattern[i] == '$')
            text += sources[std::size_t(pattern[++i] - '0')];
        else
            text += pattern[i];
    }
    return text;
}

} // namespace

void RequireOperands(const AssemblyStatement& statement, std::size_t count) {
    if (statement.operands.size() != count)
        throw std::invalid_argument("'" + statement.name + "' takes " + std::to_string(count) +
                                    " operands, not " + std::to_string(statement.operands.size()));
}

AssemblyTranslator::AssemblyTranslator(const AssemblyProgram& program, ShaderFaults& faults)
    : version(program.version)
    , program(program)
    , faults(faults) {}

void AssemblyTranslator::Translate(ShaderCode& code) {
    // A definition holds for the whole shader, wherever it stands.
    for (const AssemblyStatement& statement : program.statements) {
        // Caught for each statement, so one text can report all its bad definitions at once.
        try {
            if (statement.name == "def")
                Define(statement);
        } catch (const std::invalid_argument& fault) {
            faults.Add(statement.line, fault.what());
        }
    }
    for (const AssemblyStatement& statement : program.statements) {
        // A fault drops only its own statement; the loop goes on so that later faults are found
        // too.
        try {
            // An unpaired statement ends the group before it, so what is pending is written first.
            // A paired one leaves it pending and joins it: "add", "+mul", "mov" writes add and mul
            // together, then mov.
            if (!statement.paired)
                WriteAssignments();
            else if (!version.pixel)
                throw std::invalid_argument("only pixel shaders pair instructions");
            TranslateStatement(statement);
        } catch (const std::invalid_argument& fault) {
            faults.Add(statement.line, fault.what());
        }
    }
    // The last group has no statement after it that would write it.
    WriteAssignments();
    Finish(code);
}

// Needs the register and four numbers. If a register is defined twice, the later definition
// replaces the earlier one.
void AssemblyTranslator::Define(const AssemblyStatement& statement) {
    RequireOperands(statement, 5);
    const RegisterName name = ReadDestination(statement.operands[0]).name;
    if (name.kind != RegisterKind::Constant || name.relative >= 0)
        throw std::invalid_argument("'def' defines a constant register");
    std::array<float, 4> values = {};
    for (std::size_t i = 0; i < 4; ++i) {
        std::string text = statement.operands[i + 1];
        if (!text.empty() && (text.back() == 'f' || text.back() == 'F'))
            text.pop_back();
        // from_chars does not accept a leading '+', so it is stepped over here.
        const char* first = text.data() + (text.starts_with('+') ? 1 : 0);
        const auto [end, error] = std::from_chars(first, text.data() + text.size(), values[i]);
        // from_chars stops quietly at the first character it can't use, hence the check that it
        // reached the end. It also accepts "inf" and "nan", which are refused as they can't be
        // written as GLSL numbers.
        if (error != std::errc() || end != text.data() + text.size() || !std::isfinite(values[i]))
            throw std::invalid_argument("'" + statement.operands[i + 1] + "' is not a number");
    }
    definitions[name.index] = values;
}

// Definitions were handled by the first pass. The stage gets each instruction before the common
// table does, so it can take over a name.
void AssemblyTranslator::TranslateStatement(const AssemblyStatement& statement) {
    if (statement.name == "def" || statement.name == "nop" || statement.name == "phase")
        return;
    if (!TranslateSpecial(statement))
        TranslateArithmetic(statement);
}

void AssemblyTranslator::TranslateArithmetic(const AssemblyStatement& statement) {
    const std::string& name = statement.name;
    std::string value;
    // Matches the matrix names by shape: in "m4x3" the first digit is the number of parts in each
    // dot product, the second the number of rows.
    if (name.size() == 4 && name[0] == 'm' && name[2] == 'x' && (name[1] == '3' || name[1] == '4') &&
        name[3] >= '2' && name[3] <= '4') {
        value = MatrixProduct(statement, name[1] - '0', name[3] - '0');
    } else {
        const auto rule = std::find_if(std::begin(arithmeticRules), std::end(arithmeticRules),
                                       [&](const auto& r) { return name == r.name; });
        // An instruction of the other stage is reported as unknown, just like a name that is not
        // in the table.
        if (rule == std::end(arithmeticRules) || !(rule->stages & (version.pixel ? Pixel : Vertex)))
            throw std::invalid_argument("unknown instruction '" + name + "'");
        // Two constants of a series may follow the angle.
        if (name != "sincos" || statement.operands.size() != 4)
            RequireOperands(statement, rule->sources + 1u);
        std::vector<std::string> sources;
        for (std::size_t i = 1; i < statement.operands.size(); ++i)
            sources.push_back(SourceText(ReadSource(statement.operands[i])));
        // The extra constants of sincos are parsed, and so checked, but its pattern uses the angle
        // alone.
        value = Fill(rule->value, sources);
    }
    Assign(statement, ReadDestination(statement.operands[0]), value);
}

// The rows are consecutive registers from the second source on.
std::string AssemblyTranslator::MatrixProduct(const AssemblyStatement& statement, int parts, int rows) {
    // "m4x3 r0, v0, c4" becomes the dot products of v0 with c4, c5 and c6, followed by 0.0 to fill
    // the vec4.
    RequireOperands(statement, 3);
    const std::string vector = SourceText(ReadSource(statement.operands[1]));
    const std::string part = parts == 3 ? ".xyz" : "";
    SourceOperand row = ReadSource(statement.operands[2]);
    if (row.name.kind != RegisterKind::Constant && row.name.kind != RegisterKind::Temporary)
        throw std::invalid_argument("the rows of a matrix are constants");
    std::string value = "vec4(";
    // Each row goes through SourceText, so it is checked and counted like any other register, and
    // keeps the swizzle and sign of the written operand.
    for (int i = 0; i < rows; ++i, ++row.name.index)
        value += (i ? ", dot(" : "dot(") + vector + part + ", " + SourceText(row) + part + ")";
    for (int i = rows; i < 4; ++i)
        value += ", 0.0";
    return value + ")";
}

// Gives the text that reads a constant and records how large the uniform array must be.
std::string AssemblyTranslator::ConstantName(const RegisterName& name) {
    const std::string index = std::to_string(name.index);
    if (name.relative >= 0) {
        // The address is known only at run time, so the whole array is declared. The value 256
        // also makes Definitions write RelativeConstant.
        constants = 256;
        return std::string("RelativeConstant(a0.") + "xyzw"[name.relative] + " + " + index + ")";
    }
    if (name.index >= (version.pixel ? 224 : 256))
        throw std::invalid_argument("there is no register c" + index);
    // A defined register hides the one in the uniform array, and so does not enlarge it.
    if (definitions.contains(name.index))
        return "defined" + index;
    // The array must reach the highest index used: reading c5 asks for 6 elements, and a later c2
    // leaves it at that.
    constants = std::max(constants, std::uint16_t(name.index + 1));
    // Early pixel shaders hold constants between -1 and 1 only.
    const bool narrow = version.pixel && version.major == 1;
    const std::string text = std::string(ConstantList()) + "[" + index + "]";
    return narrow ? "clamp(" + text + ", -1.0, 1.0)" : text;
}

// The check also keeps the shift within 32 bits. The reader stops at r31, but the rows of a matrix
// can count past it.
std::string AssemblyTranslator::TemporaryName(const RegisterName& name) {
    if (name.index >= 32)
        throw std::invalid_argument("there is no register r" + std::to_string(name.index));
    temporaries |= 1u << name.index;
    return "r" + std::to_string(name.index);
}

// The order is fixed: division, swizzle, change, then sign or complement. For "-r0_bx2" a part of
// 0.75 becomes 0.5 and then -0.5; the sign applied first would give -2.5.
std::string AssemblyTranslator::SourceText(const SourceOperand& operand) {
    std::string text = NameForReading(operand.name);
    using Change = SourceOperand::Change;
    // Runs before the swizzle, because it needs the register's own z or w. Only x and y are
    // divided: (4, 2, 2, 1) divided by z gives (2, 1, 2, 1).
    if (operand.change == Change::DivideByZ || operand.change == Change::DivideByW)
        text = "vec4(" + text + ".xy * Reciprocal(" + text +
               (operand.change == Change::DivideByZ ? ".z), " : ".w), ") + text + ".zw)";
    if (operand.swizzle != std::array<std::uint8_t, 4>{0, 1, 2, 3}) {
        text += '.';
        for (const std::uint8_t part : operand.swizzle)
            text += "xyzw"[part];
    }
    if (operand.change == Change::Bias)
        text = "(" + text + " - 0.5)";
    else if (operand.change == Change::SignedScale)
        text = "(" + text + " * 2.0 - 1.0)";
    else if (operand.change == Change::Double)
        text = "(" + text + " * 2.0)";
    else if (operand.change == Change::Absolute)
        text = "abs(" + text + ")";
    if (operand.negate)
        return "(-" + text + ")";
    return operand.complement ? "(1.0 - " + text + ")" : text;
}

// Only queues the assignment; WriteAssignments puts it into the body once its group is complete.
void AssemblyTranslator::Assign(const AssemblyStatement& statement, const DestinationOperand& target,
                                const std::string& value) {
    Assignment assignment = {NameForWriting(target.name), Parts(target.mask), value};
    // Scaling comes before clamping: 0.75 with _x2_sat gives 1.5 and then 1.0, whereas the other
    // order could leave results above 1.
    if (statement.scale != 1.0f)
        assignment.value = "(" + assignment.value + ") * " + FloatText(statement.scale);
    if (statement.saturate)
        assignment.value = "clamp(" + assignment.value + ", 0.0, 1.0)";
    // The address register holds integers. mova rounds to the nearest and other instructions round
    // down, so 1.7 gives 2 or 1.
    if (target.name.kind == RegisterKind::Address)
        assignment.value = (statement.name == "mova" ? "ivec4(floor(0.5 + " : "ivec4(floor(") + value + "))";
    assignments.push_back(assignment);
}

void AssemblyTranslator::WriteAssignments() {
    // A single assignment needs no helper variable, since GLSL evaluates the right side completely
    // before it stores. The same parts are picked on both sides: mask 5 writes "r0.xz = (...).xz".
    if (assignments.size() == 1) {
        const Assignment& only = assignments.front();
        body += "    " + only.target + "." + only.parts + " = (" + only.value + ")." + only.parts + ";\n";
    } else if (!assignments.empty()) {
        // All read before any writes.
        std::string writes;
        // The braces give result0, result1 and so on a scope of their own, so the next group can
        // use these names again.
        body += "    {\n";
        for (std::size_t i = 0; i < assignments.size(); ++i) {
            const Assignment& each = assignments[i];
            const std::string result = "result" + std::to_string(i);
            body += "        vec4 " + result + " = " + each.value + ";\n";
            writes += "        " + each.target + "." + each.parts + " = " + result + "." + each.parts + ";\n";
        }
        body += writes + "    }\n";
    }
    assignments.clear();
}

// Declares only registers that were named, so it must be called after everything that names one.
// Starting at zero gives a defined value to parts that are read before they are written.
std::string AssemblyTranslator::TemporaryDeclarations() const {
    std::string text;
    for (int i = 0; i < 32; ++i)
        if (temporaries & (1u << i))
            text += "    vec4 r" + std::to_string(i) + " = vec4(0.0);\n";
    return text;
}

std::string AssemblyTranslator::Definitions() const {
    std::string text = helpers;
    const std::string list = ConstantList();
    // Without any constant in use the block is left out, as GLSL has no arrays of length zero.
    if (constants > 0)
        text += (version.pixel ? "layout(std140, binding = 1) uniform PixelConstants { vec4 "
                               : "layout(std140, binding = 0) uniform VertexConstants { vec4 ") +
                list + "[" + std::to_string(constants) + "]; };\n";
    std::string cases;
    for (const auto& [index, values] : definitions) {
        const std::string name = "defined" + std::to_string(index);
        text += "const vec4 " + name + " = vec4(";
        for (int i = 0; i < 4; ++i)
            text += (i ? ", " : "") + FloatText(values[std::size_t(i)]);
        text += ");\n";
        // An index computed at run time has to find defined registers too, so these cases are
        // tested before the uniform array is read.
        cases += "    if (i == " + std::to_string(index) + ")\n        return " + name + ";\n";
    }
    // An index outside 0 to 255 gives zeros instead of reading past the array.
    if (constants == 256)
        text += "vec4 RelativeConstant(int i) {\n" + cases + "    return i >= 0 && i < 256 ? " + list +
                "[i] : vec4(0.0);\n}\n";
    return text;
}

} // namespace graphics

ShaderResult AssembleShader(std::string_view text) {
    using namespace graphics;
    ShaderFaults faults;
    const AssemblyProgram program = ReadAssembly(text, faults);
    auto code = std::make_shared<ShaderCode>();
    // Translation needs a valid version and complete statements, so it is skipped after any
    // reading fault. It may add faults of its own, which is why they are tested again before the
    // code is handed over.
    if (!faults.Any())
        (program.version.pixel ? TranslatePixelAssembly : TranslateVertexAssembly)(program, faults, *code);
    ShaderResult result;
    result.errors = faults.Text();
    if (!faults.Any())
        result.code = std::move(code);
    return result;
}
