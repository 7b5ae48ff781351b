#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace graphics {

inline bool IsDigit(char c) { return c >= '0' && c <= '9'; }

// Reads shader assembly: lines become statements, operand texts become registers with their modifiers.

struct ShaderVersion {
    bool pixel = false;
    int major = 0;
    int minor = 0;

    bool IsBefore(int otherMajor, int otherMinor) const {
        return major < otherMajor || (major == otherMajor && minor < otherMinor);
    }
};

// Faults of one text, "line: what is wrong", one a line.
class ShaderFaults {
public:
    void Add(int line, const std::string& text);
    bool Any() const { return !text.empty(); }
    const std::string& Text() const { return text; }

private:
    std::string text;
};

struct AssemblyStatement {
    int line = 0;
    bool paired = false; // a leading '+': runs at the same time as the statement before
    std::string name;    // without modifiers, lower case
    float scale = 1.0f;  // _x2 to _d8
    bool saturate = false;
    std::vector<std::string> operands;
};

struct AssemblyProgram {
    ShaderVersion version;
    std::vector<AssemblyStatement> statements;
};

AssemblyProgram ReadAssembly(std::string_view text, ShaderFaults& faults);

enum class RegisterKind : std::uint8_t {
    Temporary,
    Input,
    Constant,
    Address,
    Texture,
    Sampler,
    Position,
    Fog,
    PointSize,
    Colour,
    Coordinate,
    Target,
    Depth,
};

struct RegisterName {
    RegisterKind kind = RegisterKind::Temporary;
    int index = 0;
    int relative = -1; // the part of a0 that is added to the index, or -1
};

struct SourceOperand {
    enum class Change : std::uint8_t { None, Bias, SignedScale, Double, Absolute, DivideByZ, DivideByW };

    RegisterName name;
    std::array<std::uint8_t, 4> swizzle = {0, 1, 2, 3};
    Change change = Change::None;
    bool negate = false;
    bool complement = false; // 1 - x
};

struct DestinationOperand {
    RegisterName name;
    std::uint8_t mask = 15;
};

// Both throw std::invalid_argument with a text for the user when the operand is malformed.
SourceOperand ReadSource(const std::string& text);
DestinationOperand ReadDestination(const std::string& text);

} // namespace graphics
