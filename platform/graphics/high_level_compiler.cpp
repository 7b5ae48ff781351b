/*
 * Turns one function of a parsed source into shader code by asking the compiler twice. The first
 * pass declares the numeric constants without registers and shows which of them the entry uses;
 * registers are then given out, and the second pass compiles with those in place. Faults of every
 * step gather in one ShaderFaults, and "#line" directives keep them at the lines of the source.
 * PreprocessSource is the step before all this: HighLevelSource calls it to expand the text that
 * it then parses.
 */
#include "platform/graphics/compiler_process.h"
#include "platform/graphics/high_level_source.h"
#include "platform/graphics/high_level_stage.h"

#include <algorithm>
#include <bitset>
#include <cstdio>
#include <memory>
#include <sstream>

namespace graphics {

namespace {

constexpr int registersOfStage[] = {256, 224}; // vertex, pixel

// "ERROR: 0:7: text" becomes a fault of line 7. What has no line only adds to what has one; alone it belongs
// to the line of the function.
void AddLog(const std::string& log, int function, ShaderFaults& faults) {
    std::istringstream lines(log);
    for (std::string line; std::getline(lines, line);) {
        int number = 0, used = 0;
        // The %n doesn't count in the result of sscanf, so "used" above 0 is what proves that the
        // text matched up to the message. For "ERROR: 0:7: text" number is 7 and used is 12, where
        // "text" starts.
        if (std::sscanf(line.c_str(), "ERROR: 0:%d: %n", &number, &used) == 1 && used > 0 && number > 0)
            faults.Add(number, line.substr(std::size_t(used)));
    }
    if (faults.Any())
        return;
    std::string_view text = log;
    // The order matters: "ERROR: 0:0: text" loses "ERROR: " first, and only then does "0:0: "
    // stand in front.
    for (const std::string_view prefix : {"ERROR: ", "0:0: "})
        if (text.starts_with(prefix))
            text.remove_prefix(prefix.size());
    text = text.substr(0, text.find('\n'));
    faults.Add(function, text.empty() ? "the compiler refuses this function" : std::string(text));
}

class Compilation {
public:
    // The entry has to be among the functions of the source, as the result of find is used
    // unchecked; CompileHighLevel makes sure of it. The lookup goes through this->entry because
    // the parameter has been moved from by then.
    Compilation(const HighLevelSource& source, std::string entry, bool pixel)
        : source(source)
        , entry(std::move(entry))
        , line(source.functions.find(this->entry)->second)
        , pixel(pixel) {}

    ShaderResult Run() {
        ShaderResult result;
        std::vector<std::uint32_t> words;
        // Once to see which constants the entry uses, once with those at their registers.
        if (Translate(FirstDeclarations(), words) && FindUsed(words) && GiveRegisters() &&
            Translate(FinalDeclarations(), words)) {
            auto code = std::make_shared<ShaderCode>();
            code->stage = pixel ? ShaderCode::Stage::Pixel : ShaderCode::Stage::Vertex;
            code->constants = constants;
            std::uint16_t& read = pixel ? code->pixel.constants : code->vertex.constants;
            // Ends up one past the highest register in use: a constant at register 4 that takes 4
            // registers gives 8. Samplers have registers of their own and don't count.
            for (const ShaderConstant& constant : constants)
                if (constant.kind != ConstantClass::Sampler)
                    read = std::max(read, std::uint16_t(constant.firstRegister + constant.registers));
            if (MakeStage(words, samplerNumbers, line, *code, faults))
                result.code = std::move(code);
        }
        // Filled after success too, so it is the code that tells whether the compilation worked.
        result.errors = faults.Text();
        return result;
    }

private:
    static std::string Declaration(const SourceVariable& variable) {
        std::string text = variable.constant.rowMajor ? "row_major " : "";
        text += variable.type + " " + variable.constant.name;
        if (variable.constant.elements > 1)
            text += "[" + std::to_string(variable.constant.elements) + "]";
        return text;
    }

    // Each in its own line, and what follows in the first.
    static std::string AtItsLine(const SourceVariable& variable, const std::string& declaration) {
        return "#line " + std::to_string(variable.line) + "\n" + declaration + ";\n";
    }

    // Samplers carry their place in the list as their number, so that they are known again afterwards.
    std::string SamplerDeclarations() const {
        std::string text;
        int place = 0;
        // Place counts samplers only, in the order of the source. FindUsed counts the same way,
        // and samplerNumbers is indexed by it; the registers written here are not the final ones.
        for (const SourceVariable& variable : source.variables)
            if (variable.kind == SourceVariable::Kind::Sampler)
                text += AtItsLine(variable,
                                  Declaration(variable) + " : register(s" + std::to_string(place++) + ")");
        return text;
    }

    // Numbers are declared in the order of the source, because FindUsed takes the index of a
    // member for its place among them.
    std::string FirstDeclarations() const {
        std::string text = SamplerDeclarations();
        for (const SourceVariable& variable : source.variables)
            if (variable.kind == SourceVariable::Kind::Number)
                text += AtItsLine(variable, Declaration(variable));
        return text;
    }

    // Needs GiveRegisters to have run. Unused numbers become static: functions that mention them
    // still compile, but they take up no register.
    std::string FinalDeclarations() const {
        std::string text = SamplerDeclarations();
        for (const ShaderConstant& constant : constants)
            if (constant.kind != ConstantClass::Sampler)
                text += AtItsLine(*Find(constant.name), Declaration(*Find(constant.name)) + " : register(c" +
                                                            std::to_string(constant.firstRegister) + ")");
        for (const SourceVariable& variable : source.variables)
            if (variable.kind == SourceVariable::Kind::Number && !IsUsed(variable.constant.name))
                text += AtItsLine(variable, "static " + Declaration(variable));
        return text;
    }

    // The name has to be that of a variable of the source, since the result isn't checked for the
    // end. Those in constants are, being copies of them.
    const SourceVariable* Find(const std::string& name) const {
        const auto found = std::find_if(source.variables.begin(), source.variables.end(),
                                        [&](const SourceVariable& v) { return v.constant.name == name; });
        return &*found;
    }

    bool IsUsed(const std::string& name) const {
        return std::any_of(constants.begin(), constants.end(), [&](const auto& c) { return c.name == name; });
    }

    bool Translate(const std::string& declarations, std::vector<std::uint32_t>& words) {
        const std::string before = declarations + "#line 1\n" + GuardFunctions();
        const CompilerTask::Kind kind =
            pixel ? CompilerTask::Kind::CompilePixel : CompilerTask::Kind::CompileVertex;
        const CompilerAnswer answer = AskCompiler({kind, before + source.code, entry});
        words = answer.Words();
        if (answer.result == CompilerAnswer::Result::Refused)
            AddLog(answer.log, line, faults);
        if (answer.result == CompilerAnswer::Result::Crashed)
            faults.Add(FindCrash(before, kind), "the compiler doesn't understand this");
        // A refusal or a crash has left its fault by now, so callers can stop at false without
        // adding one.
        return answer.result == CompilerAnswer::Result::Done;
    }

    // The line of the declaration without which the compiler gets further.
    int FindCrash(const std::string& before, CompilerTask::Kind kind) const {
        // A binary search over how many declarations to keep: the first "first" of them don't
        // crash the compiler, the first "last" do. With 8 declarations and the sixth at fault it
        // tries 4, 6 and 5 and ends with first = 5, the index of the sixth. A part that is merely
        // refused, perhaps because the entry isn't in it yet, counts as getting further. Each try
        // is a whole call of the compiler.
        std::size_t first = 0, last = source.ends.size();
        while (first + 1 < last) {
            const std::size_t middle = (first + last) / 2;
            const std::string part = source.code.substr(0, source.ends[middle - 1].codeEnd);
            const bool crashes =
                AskCompiler({kind, before + part, entry}).result == CompilerAnswer::Result::Crashed;
            (crashes ? last : first) = middle;
        }
        return first < source.ends.size() ? source.ends[first].line : 0;
    }

    bool FindUsed(const std::vector<std::uint32_t>& words) {
        const StageUse use = FindStageUse(words);
        std::size_t number = 0;
        std::size_t sampler = 0;
        for (const SourceVariable& variable : source.variables) {
            const bool isNumber = variable.kind == SourceVariable::Kind::Number;
            if (!isNumber && variable.kind != SourceVariable::Kind::Sampler)
                continue;
            // Numbers and samplers are counted apart, just as the declarations of the first pass
            // were written. Textures, shaders and strings were not declared there, so they must
            // not move either count.
            const std::vector<std::size_t>& used = isNumber ? use.members : use.samplers;
            const std::size_t place = isNumber ? number++ : sampler++;
            if (std::find(used.begin(), used.end(), place) != used.end())
                constants.push_back(variable.constant);
        }
        // One entry for each sampler of the source, used or not; -1 stays for those that the entry
        // doesn't read.
        samplerNumbers.assign(sampler, -1);
        // More members than were declared means that the compiler added some for the entry's own
        // uniform arguments. Only the last member is looked at, which counts on them being in
        // rising order.
        if (!use.members.empty() && use.members.back() >= number)
            faults.Add(line, "the entry function takes a uniform argument: declare it outside");
        return !faults.Any();
    }

    // First those that name theirs, then the others in order wherever they fit.
    bool GiveRegisters() {
        std::bitset<256> taken[2]; // numbers, samplers
        for (const bool given : {true, false})
            for (ShaderConstant& constant : constants) {
                const SourceVariable& variable = *Find(constant.name);
                if ((variable.givenRegister >= 0) != given)
                    continue;
                const bool isSampler = constant.kind == ConstantClass::Sampler;
                const int limit = isSampler ? 16 : registersOfStage[pixel];
                // A matrix takes a register for each column, or for each row if it is row_major;
                // anything smaller takes one. A float4x3 takes 3, or 4 as row_major, and an array
                // of 10 such takes 30 or 40.
                const int size = isSampler ? 1
                                           : constant.elements * (constant.rowMajor   ? constant.rows
                                                                  : constant.rows > 1 ? constant.columns
                                                                                      : 1);
                std::bitset<256>& places = taken[isSampler];
                const auto fits = [&](int at) {
                    // The limit is tested first, which keeps the index within the bitset however
                    // large the array is.
                    for (int i = at; i < at + size; ++i)
                        if (i >= limit || places[std::size_t(i)])
                            return false;
                    return true;
                };
                // A register named in the source is taken or refused as it is. The others try each
                // place from 0 up, so they fill gaps; if there is none, at stops at the limit,
                // where fits fails and the fault below is reported.
                int at = given ? variable.givenRegister : 0;
                while (!given && at < limit && !fits(at))
                    ++at;
                if (!fits(at)) {
                    faults.Add(variable.line,
                               "there is no room for '" + constant.name + "' in the registers");
                    return false;
                }
                for (int i = at; i < at + size; ++i)
                    places.set(std::size_t(i));
                constant.firstRegister = std::uint16_t(at);
                constant.registers = std::uint16_t(size);
            }
        // Translates places to registers: if the second sampler of the source is used and got
        // register 4, samplerNumbers[1] becomes 4. MakeStage receives this list along with the
        // code of the second pass, in which samplers still carry their places.
        std::size_t place = 0;
        for (const SourceVariable& variable : source.variables) {
            if (variable.kind != SourceVariable::Kind::Sampler)
                continue;
            for (const ShaderConstant& constant : constants)
                if (constant.name == variable.constant.name)
                    samplerNumbers[place] = constant.firstRegister;
            ++place;
        }
        // The block is declared in the order of its registers.
        std::stable_sort(constants.begin(), constants.end(),
                         [](const auto& a, const auto& b) { return a.firstRegister < b.firstRegister; });
        return true;
    }

    // Held by reference, so the source has to outlive this object.
    const HighLevelSource& source;
    // Has to stay in front of line, whose initializer reads it; members are initialized in the
    // order of their declaration.
    const std::string entry;
    const int line; // of the entry
    const bool pixel;
    ShaderFaults faults;
    std::vector<ShaderConstant> constants; // those that the entry uses
    std::vector<int> samplerNumbers;       // by place in the source
};

} // namespace

std::string PreprocessSource(std::string_view text, ShaderFaults& faults) {
    // The text ends at its first null character, if it has one. The output is returned even after
    // a failure, so the caller has to look at the faults before using it.
    const CompilerAnswer answer =
        AskCompiler({CompilerTask::Kind::Expand, text.substr(0, text.find('\0')), {}});
    if (answer.result == CompilerAnswer::Result::Refused)
        AddLog(answer.log, 1, faults);
    if (answer.result == CompilerAnswer::Result::Crashed)
        faults.Add(1, "the compiler doesn't understand this");
    return answer.output;
}

ShaderResult CompileHighLevel(const HighLevelSource& source, const std::string& entry,
                              std::string_view profile) {
    ShaderResult result;
    const bool pixel = profile.starts_with("ps_");
    // The minimum keeps substr from throwing on a profile of fewer than 3 characters. "ps_2_0"
    // leaves "2_0"; a version has to be 3 characters long and start with "1_" or "2_".
    const std::string_view version = profile.substr(std::min<std::size_t>(3, profile.size()));
    if ((!pixel && !profile.starts_with("vs_")) ||
        (!version.starts_with("1_") && !version.starts_with("2_")) || version.size() != 3)
        result.errors = "0: unknown profile '" + std::string(profile) + "'\n";
    else if (source.faults.Any())
        result.errors = source.faults.Text();
    else if (!source.functions.contains(entry))
        result.errors = "0: there is no function '" + entry + "'\n";
    else
        result = Compilation(source, entry, pixel).Run();
    return result;
}

} // namespace graphics

ShaderResult CompileShader(std::string_view text, const std::string& entry, std::string_view profile) {
    // The temporary source lives until the call has returned, which covers the reference that
    // Compilation keeps.
    return graphics::CompileHighLevel(graphics::HighLevelSource(text), entry, profile);
}
