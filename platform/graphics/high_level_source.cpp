/*
 * Reads a shader source into variables, techniques, functions and simple constants, and builds the
 * code that is handed to the compiler. The constructor has the text expanded, splits it into
 * tokens and reads one global declaration after another; a SourceFault ends this at once.
 * Variables and techniques leave the text, since Compilation declares the variables itself, while
 * functions, structs and constants stay. The changes are collected as edits by offset, and
 * ApplyEdits makes the code from them in a single pass at the end. What is taken out leaves its
 * line breaks behind, so faults still name the right lines.
 */
#include "platform/graphics/high_level_source.h"

#include <algorithm>

namespace graphics {

namespace {

// "float4x3" into its parts.
bool ReadNumericType(std::string_view name, ShaderConstant& constant) {
    static constexpr std::pair<std::string_view, ConstantType> types[] = {
        {"float", ConstantType::Float}, {"half", ConstantType::Float}, {"double", ConstantType::Float},
        {"int", ConstantType::Int},     {"bool", ConstantType::Bool},
    };
    // A result of false can leave the constant changed: "float5" has set its type and kind before
    // its size turns out to be none.
    for (const auto& [prefix, type] : types) {
        if (!name.starts_with(prefix))
            continue;
        const std::string_view size = name.substr(prefix.size());
        const auto digit = [&](std::size_t i) { return size[i] >= '1' && size[i] <= '4'; };
        constant.type = type;
        constant.rows = constant.columns = 1;
        constant.kind = ConstantClass::Scalar;
        if (size.empty())
            return true;
        // "float3" is a vector of 1 row and 3 columns, "float4x3" a matrix of 4 rows and 3
        // columns.
        if (size.size() == 1 && digit(0)) {
            constant.columns = std::uint8_t(size[0] - '0');
            constant.kind = ConstantClass::Vector;
            return true;
        }
        if (size.size() == 3 && digit(0) && size[1] == 'x' && digit(2)) {
            constant.rows = std::uint8_t(size[0] - '0');
            constant.columns = std::uint8_t(size[2] - '0');
            constant.kind = ConstantClass::Matrix;
            return true;
        }
    }
    return false;
}

bool IsOneOf(std::string_view name, std::initializer_list<std::string_view> names) {
    return std::any_of(names.begin(), names.end(),
                       [&](std::string_view each) { return SameName(name, each); });
}

bool IsSampler(std::string_view type) {
    return IsOneOf(type, {"sampler", "sampler2D", "sampler3D", "samplerCUBE"});
}
bool IsTextureType(std::string_view type) {
    return IsOneOf(type, {"texture", "texture1D", "texture2D", "texture3D", "textureCUBE"});
}
bool IsShader(std::string_view type) { return IsOneOf(type, {"vertexshader", "pixelshader"}); }

} // namespace

void SkipAnnotations(SourceReader& reader) {
    if (!reader.Take("<"))
        return;
    while (!reader.Take(">")) {
        if (reader.AtEnd())
            reader.Fail("expected '>'");
        reader.Next();
    }
}

// Appends values in one flat list, however they are nested: "{float2(1, 2), 3}" gives 1, 2, 3.
// Each brace or constructor is one call deeper, and the limit on the depth keeps the stack
// bounded.
void ReadValues(SourceReader& reader, const NamedNumbers& numbers, std::vector<float>& values, int depth) {
    if (depth > 20)
        reader.Fail("this value is too deep");
    ShaderConstant type;
    const bool constructs = reader.Peek(1).text == "(" && ReadNumericType(reader.Peek().text, type);
    if (constructs)
        reader.Next();
    if (!constructs && !reader.At("{")) {
        values.push_back(float(reader.Expression(numbers)));
        return;
    }
    const std::string_view end = reader.Next().text == "{" ? "}" : ")";
    const std::size_t start = values.size();
    // An empty list and a comma before the end are accepted here; ReadDetails compares the number
    // of values afterwards.
    while (!reader.Take(end)) {
        if (values.size() > 65536 || reader.AtEnd())
            reader.Fail("expected '" + std::string(end) + "'");
        ReadValues(reader, numbers, values, depth + 1);
        if (!reader.At(end))
            reader.Expect(",");
    }
    // One value in a constructor counts for each component: "float3(1)" becomes 1, 1, 1.
    if (constructs && values.size() == start + 1)
        values.resize(start + std::size_t(type.rows) * type.columns, values.back());
}

HighLevelSource::HighLevelSource(std::string_view original)
    : text(PreprocessSource(original, faults)) {
    if (faults.Any())
        return;
    tokens = SplitSource(text);
    SourceReader reader(tokens);
    try {
        while (!reader.AtEnd()) {
            const int line = reader.Peek().line;
            ReadGlobal(reader);
            // Keeps the line where the declaration starts and the offset where the next one does.
            // ApplyEdits adds the matching place in the code, by which FindCrash cuts the source.
            ends.push_back({line, reader.Peek().offset});
        }
    } catch (const SourceFault& fault) {
        faults.Add(fault.line, fault.text);
        // The edits are left unapplied, so there is no code; CompileHighLevel looks at the faults
        // first.
        return;
    }
    ApplyEdits();
}

void HighLevelSource::ReadGlobal(SourceReader& reader) {
    const std::size_t begin = reader.Peek().offset;
    if (reader.Take(";"))
        return;
    if (SameName(reader.Peek().text, "technique"))
        return ReadTechnique(reader);
    if (reader.At("["))
        return reader.SkipBlock();
    if (reader.Take("struct")) {
        reader.Name();
        reader.SkipBlock();
        return reader.Expect(";");
    }

    bool isConstant = false, rowMajor = false;
    while (IsOneOf(reader.Peek().text, {"static", "const", "uniform", "extern", "shared", "volatile",
                                        "inline", "precise", "row_major", "column_major"})) {
        // Only static and const make a constant that stays in the source. A uniform or extern
        // variable is one that is set from outside.
        isConstant |= reader.At("static") || reader.At("const");
        rowMajor |= reader.At("row_major");
        reader.Next();
    }
    const std::string type = reader.Name();
    if (reader.Peek(1).text == "(") {
        const std::size_t function = reader.Position();
        const int line = reader.Peek().line;
        // A later declaration of the same name replaces the line, so a body that follows its
        // prototype gives its own.
        functions[reader.Name()] = line;
        CheckArguments(reader);
        reader.SkipBlock();
        if (reader.Take(":"))
            reader.Name();
        if (reader.Take(";"))
            return;
        if (!reader.At("{"))
            reader.Fail("expected '{'");
        reader.SkipBlock();
        // From the name of the function to behind its body, so that default values of arguments
        // are covered too.
        return GuardFunction(function, reader.Position());
    }
    if (isConstant)
        return ReadConstant(reader, begin);
    ReadVariables(reader, type, rowMajor);
    // Starts at the modifiers and reaches up to the next token, so the breaks between the two
    // declarations are kept by TakeOut as well.
    TakeOut(begin, reader.Peek().offset);
}

void HighLevelSource::TakeOut(std::size_t begin, std::size_t end) {
    const auto lines =
        std::count(text.begin() + std::ptrdiff_t(begin), text.begin() + std::ptrdiff_t(end), '\n');
    edits.push_back({begin, end, std::string(std::size_t(lines), '\n')});
}

void HighLevelSource::ReadTechnique(SourceReader& reader) {
    const std::size_t begin = reader.Next().offset;
    SourceTechnique technique;
    if (reader.Peek().kind == SourceToken::Kind::Name)
        technique.name = reader.Name();
    SkipAnnotations(reader);
    if (!reader.At("{"))
        reader.Fail("expected '{'");
    // Only the place of the "{" is kept; the contents are skipped here.
    technique.block = reader.Position();
    reader.SkipBlock();
    techniques.push_back(technique);
    TakeOut(begin, reader.Peek().offset);
}

// Constants of the source stay in it. Simple ones may give the size of an array.
void HighLevelSource::ReadConstant(SourceReader& reader, std::size_t begin) {
    // A global "const" without static is a uniform in HLSL. It would become a member that FindUsed
    // doesn't know of, and shift the places of the others.
    if (text.compare(begin, 6, "static") != 0)
        edits.push_back({begin, begin, "static "});
    // Only a plain number is noted: after "static const int Count = 4;" an array may be declared
    // as "Lights[Count]". Other constants are left to the compiler.
    if (reader.Peek(1).text == "=" && reader.Peek(2).kind == SourceToken::Kind::Number &&
        reader.Peek(3).text == ";") {
        const std::string name = reader.Name();
        reader.Expect("=");
        numbers[name] = reader.Expression(numbers);
    }
    reader.SkipStatement();
}

void HighLevelSource::ReadVariables(SourceReader& reader, const std::string& type, bool rowMajor) {
    // Holds what the names of one declaration share; each name gets a copy, so the array size or
    // register of one doesn't reach the next.
    SourceVariable common;
    common.type = type;
    common.constant.rowMajor = rowMajor;
    if (IsSampler(type)) {
        common.kind = SourceVariable::Kind::Sampler;
        common.constant.kind = ConstantClass::Sampler;
    } else if (IsTextureType(type)) {
        common.kind = SourceVariable::Kind::Texture;
    } else if (IsShader(type)) {
        common.kind = SourceVariable::Kind::Shader;
    } else if (SameName(type, "string")) {
        common.kind = SourceVariable::Kind::Text;
    } else {
        if (type == "matrix" || type == "vector")
            common.type = type == "matrix" ? "float4x4" : "float4";
        if (!ReadNumericType(common.type, common.constant))
            reader.Fail("unknown type '" + type + "'");
    }
    do {
        SourceVariable variable = common;
        variable.line = reader.Peek().line;
        variable.constant.name = reader.Name();
        ReadDetails(reader, variable);
        if (SameName(variable.type, "sampler"))
            variable.type = SamplerType(variable.constant.name);
        // Names are unique across variables of every kind, which Compilation relies on when it
        // finds them by name.
        const auto sameName = [&](const auto& v) { return v.constant.name == variable.constant.name; };
        if (std::any_of(variables.begin(), variables.end(), sameName))
            throw SourceFault{variable.line, "'" + variable.constant.name + "' is there twice"};
        variables.push_back(variable);
    } while (reader.Take(","));
    reader.Expect(";");
}

void HighLevelSource::ReadDetails(SourceReader& reader, SourceVariable& variable) {
    if (reader.Take("[")) {
        const double elements = reader.Expression(numbers);
        // Written as a negation so that NaN is refused too. The upper limit also keeps the number
        // within 16 bits; a fraction is cut off.
        if (!(elements >= 1 && elements <= 1024))
            reader.Fail("an array has 1 to 1024 elements");
        variable.constant.elements = std::uint16_t(elements);
        reader.Expect("]");
    }
    while (reader.Take(":")) {
        const std::string name = reader.Name();
        if (name != "register") {
            variable.semantic = name;
            continue;
        }
        reader.Expect("(");
        const std::string place = reader.Name();
        // A "c" or "s" with one to three digits, so stoi cannot overflow: "c12" gives 12. Whether
        // the register exists and is free is checked by GiveRegisters, once the constant is in
        // use.
        const bool known = place.size() > 1 && place.size() < 5 && (place[0] == 'c' || place[0] == 's') &&
                           place.find_first_not_of("0123456789", 1) == std::string::npos;
        if (!known)
            reader.Fail("'" + place + "' is no register");
        variable.givenRegister = std::stoi(place.substr(1));
        reader.Expect(")");
    }
    SkipAnnotations(reader);
    if (!reader.Take("="))
        return;
    if (variable.kind != SourceVariable::Kind::Number) {
        // Values of samplers, textures and the like are kept as the position of their first token.
        // Blocks are skipped whole, so a ";" inside the braces of a sampler's states doesn't end
        // the declaration.
        variable.value = reader.Position();
        while (!reader.At(";") && !reader.At(",")) {
            if (reader.AtEnd() || reader.At("}"))
                reader.Fail("expected ';'");
            reader.At("{") || reader.At("(") ? reader.SkipBlock() : void(reader.Next());
        }
        return;
    }
    std::vector<float>& initial = variable.constant.initial;
    ReadValues(reader, numbers, initial);
    const std::size_t size =
        std::size_t(variable.constant.rows) * variable.constant.columns * variable.constant.elements;
    // One value fills everything: "float4 a[2] = 0" gives 8 zeros. Otherwise the number has to
    // match exactly, so a float3 with 2 values is refused.
    if (initial.size() == 1)
        initial.assign(size, initial[0]);
    if (initial.size() != size)
        throw SourceFault{variable.line, "'" + variable.constant.name + "' takes " + std::to_string(size) +
                                             " values, not " + std::to_string(initial.size())};
}

// A plain "sampler" is what it is read with.
std::string HighLevelSource::SamplerType(const std::string& name) const {
    // Looks through the whole source for a call with the name as its first argument: "texCUBE(Sky,
    // d)" makes Sky a samplerCUBE. Prefixes cover variants such as tex3Dlod, and without a telling
    // call it is a sampler2D.
    for (std::size_t i = 2; i < tokens.size(); ++i) {
        if (tokens[i].text != name || tokens[i - 1].text != "(")
            continue;
        if (tokens[i - 2].text.starts_with("texCUBE"))
            return "samplerCUBE";
        if (tokens[i - 2].text.starts_with("tex3D"))
            return "sampler3D";
    }
    return "sampler2D";
}

void HighLevelSource::ApplyEdits() {
    // Stable, because edits at the same offset have to stay in the order in which they were
    // recorded. In "a ? b++ : c" both "Value_(" and "Step_(" go in front of b, which has to give
    // "Value_(Step_(b, 1))".
    std::stable_sort(edits.begin(), edits.end(),
                     [](const Edit& a, const Edit& b) { return a.begin < b.begin; });
    std::size_t edit = 0;
    std::size_t done = 0;
    std::size_t declaration = 0;
    // Copies the text not yet dealt with; end must not lie before done, so edits may not overlap.
    const auto copy = [&](std::size_t end) {
        code.append(text, done, end - done);
        done = end;
    };
    for (const SourceToken& token : tokens) {
        for (; declaration < ends.size() && ends[declaration].end <= token.offset; ++declaration) {
            // A declaration that was taken out has moved done to its end already, and there is
            // nothing to copy. The place is noted before the edits at this token, so a "static "
            // put in front of the next declaration doesn't count to this one.
            if (done < ends[declaration].end && (edit == edits.size() || edits[edit].begin >= token.offset))
                copy(ends[declaration].end);
            ends[declaration].codeEnd = code.size();
        }
        for (; edit < edits.size() && edits[edit].begin <= token.offset; ++edit) {
            copy(edits[edit].begin);
            code += edits[edit].text;
            done = edits[edit].end;
        }
        // Tokens within a part that was taken out lie before done and are passed over.
        if (token.offset >= done && token.text == "sampler") { // a function's argument
            copy(token.offset);
            code += "sampler2D";
            done = token.offset + token.text.size();
        }
    }
    copy(text.size());
    // Declarations with no token behind them were not reached in the loop and end with the code.
    for (; declaration < ends.size(); ++declaration)
        ends[declaration].codeEnd = code.size();
}

} // namespace graphics
