/*
 * Parses shader assembly in two stages. ReadAssembly blanks the comments, reads the version from
 * the first line with content and cuts each further line into a name, modifiers and operand texts.
 * ReadSource and ReadDestination later turn such an operand text into a register with its swizzle,
 * change or mask, when the translator asks for it. Faults in the line structure are collected with
 * their line, while malformed operands throw and leave it to the caller to add the line.
 */
#include "platform/graphics/assembly_reader.h"

#include <algorithm>
#include <cctype>
#include <stdexcept>

namespace graphics {

namespace {

// The line feed is missing on purpose: it separates statements and is handled by ReadAssembly
// alone.
bool IsSpace(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\f' || c == '\v'; }
bool IsLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }

std::string LowerCase(std::string_view text) {
    std::string lower(text);
    for (char& c : lower)
        if (c >= 'A' && c <= 'Z')
            c = char(c + 'a' - 'A');
    return lower;
}

std::string_view Trim(std::string_view text) {
    while (!text.empty() && IsSpace(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && IsSpace(text.back()))
        text.remove_suffix(1);
    return text;
}

// Comments become blanks; line feeds stay, so that lines keep their numbers.
std::string WithoutComments(std::string_view text) {
    // Works on a copy of the same length, so only characters within comments change. A semicolon
    // starts a comment just as two slashes do.
    std::string clean(text);
    for (std::size_t i = 0; i < clean.size();) {
        const bool block = clean.compare(i, 2, "/*") == 0;
        if (!block && clean.compare(i, 2, "//") != 0 && clean[i] != ';') {
            ++i;
            continue;
        }
        std::size_t end = block ? clean.find("*/", i + 2) : clean.find('\n', i);
        end = end == std::string::npos ? clean.size() : end + (block ? 2 : 0);
        for (; i < end; ++i)
            if (clean[i] != '\n')
                clean[i] = ' ';
    }
    return clean;
}

// Accepts both "ps.1.4" and "ps_1_4". The version is filled in before it is checked against the
// known ones, so its content counts only when the result is true.
bool ReadVersion(std::string name, ShaderVersion& version) {
    std::replace(name.begin(), name.end(), '.', '_');
    if (name.size() != 6 || name[1] != 's' || name[2] != '_' || name[4] != '_')
        return false;
    version.pixel = name[0] == 'p';
    version.major = name[3] - '0';
    version.minor = IsDigit(name[5]) ? name[5] - '0' : 1; // 2_x, 2_a and 2_b are richer kinds of 2_0
    // The digits are searched as a pair: "ps_1_4" gives "14", which is found, while "vs_1_4" fails
    // because the vertex list lacks it.
    const std::string known = version.pixel ? "11 12 13 14 20 21" : "11 20 21";
    const char digits[] = {char('0' + version.major), char('0' + version.minor), 0};
    return (name[0] == 'v' || name[0] == 'p') && known.find(digits) != std::string::npos;
}

struct ScaleName {
    const char* name;
    float scale;
};
constexpr ScaleName scales[] = {{"x2", 2.0f}, {"x4", 4.0f},  {"x8", 8.0f},
                                {"d2", 0.5f}, {"d4", 0.25f}, {"d8", 0.125f}};

// "add_x2_sat" is "add" with two modifiers. Declarations keep their whole name.
bool TakeModifiers(AssemblyStatement& statement) {
    // Cutting "dcl_2d" at its underscore would leave a suffix that is no modifier and would be
    // refused below.
    if (statement.name.starts_with("dcl"))
        return true;
    std::size_t end = statement.name.find('_');
    std::string rest = end == std::string::npos ? "" : statement.name.substr(end + 1);
    // Without an underscore the end is npos, and the minimum then keeps the whole name.
    statement.name.resize(std::min(end, statement.name.size()));
    while (!rest.empty()) {
        end = std::min(rest.find('_'), rest.size());
        const std::string modifier = rest.substr(0, end);
        // After the last modifier this asks for one character more than there is, which erase cuts
        // to the length, so the loop ends. "pp" is accepted without effect.
        rest.erase(0, end + 1);
        const auto scale = std::find_if(std::begin(scales), std::end(scales),
                                        [&](const auto& s) { return modifier == s.name; });
        if (scale != std::end(scales))
            statement.scale = scale->scale;
        else if (modifier == "sat")
            statement.saturate = true;
        else if (modifier != "pp")
            return false;
    }
    return true;
}

// The text must come trimmed. "r0, r1" gives two operands, an empty text none, and "r0," gives
// "r0" and an empty one, so that the count or the operand reader can report it.
std::vector<std::string> SplitOperands(std::string_view text) {
    std::vector<std::string> operands;
    while (!text.empty()) {
        const std::size_t comma = std::min(text.find(','), text.size());
        operands.emplace_back(Trim(text.substr(0, comma)));
        if (comma == text.size())
            break;
        text.remove_prefix(comma + 1);
        if (Trim(text).empty())
            operands.emplace_back(); // a trailing comma lacks its operand
    }
    return operands;
}

// A cursor over one operand text. Blanks are skipped before each token, so "c[ a0.x + 5 ]" reads
// like "c[a0.x+5]". It keeps a reference to the text, which must outlive it, and quotes the whole
// of it in a failure.
class OperandReader {
public:
    explicit OperandReader(const std::string& text)
        : text(text) {}

    bool AtEnd() {
        SkipSpace();
        return position == text.size();
    }

    bool Take(char c) {
        SkipSpace();
        if (position == text.size() || text[position] != c)
            return false;
        ++position;
        return true;
    }

    void Expect(char c) {
        if (!Take(c))
            Fail();
    }

    // Gives an empty string when no letter follows; callers have to refuse that themselves. Lower
    // case makes "R0.XY" equal to "r0.xy".
    std::string Letters() {
        SkipSpace();
        const std::size_t start = position;
        while (position < text.size() && IsLetter(text[position]))
            ++position;
        return LowerCase(std::string_view(text).substr(start, position - start));
    }

    bool AtNumber() {
        SkipSpace();
        return position < text.size() && IsDigit(text[position]);
    }

    int Number() {
        int value = 0;
        if (!AtNumber())
            Fail();
        // The limit is checked after each digit, so a long row of digits fails before the value
        // can overflow.
        for (; position < text.size() && IsDigit(text[position]); ++position)
            if ((value = value * 10 + text[position] - '0') > 9999)
                Fail();
        return value;
    }

    [[noreturn]] void Fail() const { throw std::invalid_argument("'" + text + "' is not an operand"); }

private:
    void SkipSpace() {
        while (position < text.size() && IsSpace(text[position]))
            ++position;
    }

    const std::string& text;
    std::size_t position = 0;
};

// Colour letters stand four places after their counterparts, so 'g' at place 5 gives 1, the same
// as 'y'. Any other letter gives -1.
int PartNumber(char c) {
    const std::size_t place = std::string_view("xyzwrgba").find(c);
    return place == std::string_view::npos ? -1 : int(place % 4);
}

struct RegisterPrefix {
    const char* prefix;
    RegisterKind kind;
    int count; // 0: has no number
};
// The counts are those of the richest version: texts are taken unvalidated.
constexpr RegisterPrefix prefixes[] = {
    {"r", RegisterKind::Temporary, 32},   {"v", RegisterKind::Input, 16},
    {"c", RegisterKind::Constant, 256},   {"a", RegisterKind::Address, 1},
    {"t", RegisterKind::Texture, 8},      {"s", RegisterKind::Sampler, 16},
    {"opos", RegisterKind::Position, 0},  {"ofog", RegisterKind::Fog, 0},
    {"opts", RegisterKind::PointSize, 0}, {"od", RegisterKind::Colour, 2},
    {"ot", RegisterKind::Coordinate, 8},  {"oc", RegisterKind::Target, 1},
    {"odepth", RegisterKind::Depth, 0},
};

// One of "a0.x", "5", joined by '+'.
void ReadIndex(OperandReader& reader, RegisterName& name) {
    // Numbers add up, including one before the bracket: "c5[a0.x + 2]" ends with index 7 and
    // relative 0. The continue in this loop jumps to the condition, so a '+' is still taken after
    // a number.
    do {
        if (reader.AtNumber()) {
            name.index += reader.Number();
            continue;
        }
        // A second address register is refused, since a name holds just one relative part.
        if (name.relative >= 0 || reader.Letters() != "a" || reader.Number() != 0)
            reader.Fail();
        const std::string part = reader.Take('.') ? reader.Letters() : "x";
        name.relative = part.size() == 1 ? PartNumber(part[0]) : -1;
        if (name.relative < 0)
            reader.Fail();
    } while (reader.Take('+'));
}

// Prefixes are compared whole, so "od" is never taken for another register that shares a letter.
// Kinds without a number return at once and leave further characters to the caller.
RegisterName ReadRegister(OperandReader& reader) {
    const std::string letters = reader.Letters();
    const auto prefix = std::find_if(std::begin(prefixes), std::end(prefixes),
                                     [&](const auto& p) { return letters == p.prefix; });
    if (prefix == std::end(prefixes))
        reader.Fail();
    RegisterName name;
    name.kind = prefix->kind;
    if (prefix->count == 0)
        return name;
    const bool numbered = reader.AtNumber();
    if (numbered)
        name.index = reader.Number();
    if (name.kind == RegisterKind::Constant && reader.Take('[')) {
        ReadIndex(reader, name);
        reader.Expect(']');
    } else if (!numbered) {
        reader.Fail();
    }
    // For a relative constant this limits only the fixed part, as the address is known only when
    // the shader runs.
    if (name.index >= prefix->count)
        throw std::invalid_argument("there is no register " + letters + std::to_string(name.index));
    return name;
}

// ".xy" becomes 0, 1, 1, 1 and ".w" becomes 3, 3, 3, 3, which is how scalar instructions can read
// the last part.
void ReadSwizzle(OperandReader& reader, SourceOperand& operand) {
    const std::string parts = reader.Letters();
    if (parts.empty() || parts.size() > 4)
        reader.Fail();
    for (std::size_t i = 0; i < 4; ++i) {
        const int part = PartNumber(parts[std::min(i, parts.size() - 1)]); // the last part repeats
        if (part < 0)
            reader.Fail();
        operand.swizzle[i] = std::uint8_t(part);
    }
}

void ReadChange(OperandReader& reader, SourceOperand& operand) {
    std::string name = reader.Letters();
    // Letters stops at a digit, so "bx2" arrives as "bx" and 2 and is joined again here.
    if (reader.AtNumber())
        name += std::to_string(reader.Number());
    using Change = SourceOperand::Change;
    if (name == "bias")
        operand.change = Change::Bias;
    else if (name == "bx2")
        operand.change = Change::SignedScale;
    else if (name == "x2")
        operand.change = Change::Double;
    else if (name == "abs")
        operand.change = Change::Absolute;
    else if (name == "dz" || name == "db")
        operand.change = Change::DivideByZ;
    else if (name == "dw" || name == "da")
        operand.change = Change::DivideByW;
    else
        reader.Fail();
}

} // namespace

void ShaderFaults::Add(int line, const std::string& fault) {
    text += std::to_string(line) + ": " + fault + "\n";
}

// Only a bad version ends the reading, as nothing after it could be judged; other faults are
// collected and reading goes on. A major version of 0 means that no version has been read yet.
AssemblyProgram ReadAssembly(std::string_view text, ShaderFaults& faults) {
    AssemblyProgram program;
    const std::string clean = WithoutComments(text);
    int line = 0;
    for (std::size_t start = 0; start < clean.size();) {
        const std::size_t end = std::min(clean.find('\n', start), clean.size());
        std::string_view rest = Trim(std::string_view(clean).substr(start, end - start));
        // Advancing before the checks lets each continue below move on to the next line. On the
        // last line the start passes the end of the text and the loop stops.
        start = end + 1;
        ++line;
        if (rest.empty())
            continue;
        AssemblyStatement statement;
        statement.line = line;
        if (rest.front() == '+') {
            statement.paired = true;
            rest = Trim(rest.substr(1));
        }
        const std::size_t nameEnd = std::min(rest.find_first_of(" \t"), rest.size());
        statement.name = LowerCase(rest.substr(0, nameEnd));
        if (program.version.major == 0) {
            if (!ReadVersion(statement.name, program.version) || nameEnd != rest.size()) {
                faults.Add(line,
                           "a shader starts with its version, '" + statement.name + "' is none of the known");
                return program;
            }
            continue;
        }
        if (!TakeModifiers(statement))
            faults.Add(line, "unknown modifier in '" + std::string(rest.substr(0, nameEnd)) + "'");
        statement.operands = SplitOperands(Trim(rest.substr(nameEnd)));
        program.statements.push_back(std::move(statement));
    }
    if (program.version.major == 0)
        faults.Add(std::max(line, 1), "the shader is empty");
    return program;
}

// The prefix is either "1-" or "-", so complement and negate never meet. After the register a
// swizzle and a change may follow in either order, each at most once: "r0_bx2.x" and "r0.x_bx2"
// give the same operand.
SourceOperand ReadSource(const std::string& text) {
    OperandReader reader(text);
    SourceOperand operand;
    if (reader.AtNumber()) {
        if (reader.Number() != 1)
            reader.Fail();
        reader.Expect('-');
        operand.complement = true;
    } else {
        operand.negate = reader.Take('-');
    }
    operand.name = ReadRegister(reader);
    bool swizzled = false;
    while (!reader.AtEnd()) {
        if (!swizzled && reader.Take('.')) {
            ReadSwizzle(reader, operand);
            swizzled = true;
        } else if (operand.change == SourceOperand::Change::None && reader.Take('_')) {
            ReadChange(reader, operand);
        } else {
            reader.Fail();
        }
    }
    return operand;
}

// The order of the parts does not matter: ".xz" and ".zx" both give the mask 1 + 4 = 5. A dot
// without parts leaves the mask at 0 and is refused; without a dot all four parts are written.
DestinationOperand ReadDestination(const std::string& text) {
    OperandReader reader(text);
    DestinationOperand operand;
    operand.name = ReadRegister(reader);
    if (reader.Take('.')) {
        operand.mask = 0;
        for (const char c : reader.Letters()) {
            const int part = PartNumber(c);
            if (part < 0)
                reader.Fail();
            operand.mask |= std::uint8_t(1 << part);
        }
    }
    if (operand.mask == 0 || !reader.AtEnd())
        reader.Fail();
    return operand;
}

} // namespace graphics
