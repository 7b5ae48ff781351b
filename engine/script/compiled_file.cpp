#include "engine/script/compiler.h"
#include "engine/script/exception.h"
#include "engine/script/instructions.h"
#include "platform/bytes.h"
#include "platform/files.h"

#include <limits>

// A compiled file is a row of blocks:
//   "N5C'", the number of code words, the words
//   and perhaps "3DI'", the length of the source's name, the name, the number of lines, the lines
// Numbers have 32 bits, the low byte first.

namespace {

constexpr std::string_view BlockMagic = "N5C'";
constexpr std::string_view LinesMagic = "3DI'";

template <class Number>
void Append(std::string& file, const std::vector<Number>& numbers) {
    file.append(reinterpret_cast<const char*>(numbers.data()), numbers.size() * sizeof(Number));
}

void AppendCount(std::string& file, std::size_t count) {
    auto number = static_cast<std::uint32_t>(count);
    file.append(reinterpret_cast<const char*>(&number), sizeof number);
}

[[noreturn]] void ThrowDamaged() { throw N5cException("damaged script file"); }

std::string_view TakeText(ByteReader& file, std::size_t size) {
    auto bytes = file.Take(size);
    if (file.Overrun())
        ThrowDamaged();
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// A count and as many numbers.
template <class Number>
std::vector<Number> TakeNumbers(ByteReader& file) {
    std::string_view bytes = TakeText(file, std::size_t{4} * file.UInt32());
    std::vector<Number> numbers(bytes.size() / 4);
    if (!bytes.empty())
        std::memcpy(numbers.data(), bytes.data(), bytes.size());
    return numbers;
}

bool SkipMagic(ByteReader& file, std::string_view magic) {
    std::size_t start = file.Position();
    if (file.Left() >= magic.size() && TakeText(file, magic.size()) == magic)
        return true;
    file.Seek(start);
    return false;
}

std::unique_ptr<N5cDebugLines> ReadLines(ByteReader& file, std::size_t words) {
    auto lines = std::make_unique<N5cDebugLines>();
    lines->source = TakeText(file, file.UInt32());
    lines->lines = TakeNumbers<std::int32_t>(file);
    if (lines->lines.size() > words)
        ThrowDamaged();
    for (std::int32_t line : lines->lines)
        if (line < -1 || line == std::numeric_limits<std::int32_t>::max()) // it is shown with 1 added
            ThrowDamaged();
    return lines;
}

// What the machine takes for granted when it steps from instruction to instruction.
void CheckCode(const ScriptCode& code) {
    auto count = static_cast<std::uint32_t>(code.size());
    std::vector<bool> begins(code.size()); // an instruction, not an operand
    auto last = ScriptWord::Nop;
    for (std::uint32_t at = 0; at < count;) {
        std::uint32_t size = ScriptInstructionSize(code.data(), count, at);
        if (size == 0)
            ThrowDamaged();
        auto word = static_cast<ScriptWord>(code[at]);
        bool bodyBefore = last == ScriptWord::AddFunctionBody || last == ScriptWord::SetCoroutineBody;
        if (bodyBefore && word != ScriptWord::Jump)
            ThrowDamaged();
        last = word;
        begins[at] = true;
        at += size;
    }
    if (last != ScriptWord::End)
        ThrowDamaged();
    for (std::uint32_t at = 0; at < count; at += ScriptInstructionSize(code.data(), count, at)) {
        bool jumps = DescribeScriptWord(code[at]).operands == ScriptOperands::Target;
        if (jumps && (code[at + 1] >= count || !begins[code[at + 1]]))
            ThrowDamaged();
    }
}

} // namespace

std::string CompileScriptBlock(std::string_view text, const std::string& path, unsigned options,
                               N5cBlobMap* blobs) {
    N5cBlobMap found;
    CompiledScript script = CompileScript(text, FullPath(path), &found);

    std::string block(BlockMagic);
    AppendCount(block, script.code.size());
    const std::size_t codeStart = block.size();
    Append(block, script.code);
    if (options & CompileWithDebugLines) {
        block += LinesMagic;
        AppendCount(block, script.lines->source.size());
        block += script.lines->source;
        AppendCount(block, script.lines->lines.size());
        Append(block, script.lines->lines);
    }
    if (blobs)
        for (N5cBlobMap::Record& blob : found.records) {
            blob.position += static_cast<std::uint32_t>(codeStart);
            blobs->records.push_back(std::move(blob));
        }
    return block;
}

bool CompileScriptToFile(std::string_view text, const std::string& path, unsigned options,
                         N5cBlobMap* blobs) {
    N5cBlobMap found;
    const std::string block = CompileScriptBlock(text, path, options, &found);
    File file(path, options & CompileAppending ? "ab" : "wb");
    if (!file)
        return false;
    const auto fileStart = static_cast<std::size_t>(file.Size());
    if (!file.Write(block) || !file.Close())
        return false;
    if (blobs)
        for (N5cBlobMap::Record& blob : found.records) {
            blob.position += static_cast<std::uint32_t>(fileStart);
            blobs->records.push_back(std::move(blob));
        }
    return true;
}

bool IsCompiledScript(std::string_view file) { return file.starts_with(BlockMagic); }

bool IsCompiledScriptFile(const std::string& path) {
    File file(path, "rb");
    if (!file)
        throw N5cException(ScriptResult::FileNotFound);
    char magic[BlockMagic.size()];
    return file.Read(magic, sizeof magic) == sizeof magic && IsCompiledScript({magic, sizeof magic});
}

CompiledScript ReadCompiledScript(std::string_view bytes, unsigned block) {
    ByteReader file({reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()});
    for (;; --block) {
        if (file.Left() == 0)
            throw N5cException("no such block in the script file");
        if (!SkipMagic(file, BlockMagic))
            ThrowDamaged();
        CompiledScript script;
        script.code = TakeNumbers<std::uint32_t>(file);
        if (SkipMagic(file, LinesMagic))
            script.lines = ReadLines(file, script.code.size());
        script.isLast = file.Left() == 0;
        if (!script.isLast && !IsCompiledScript(bytes.substr(file.Position())))
            ThrowDamaged();
        if (block == 0) {
            CheckCode(script.code);
            return script;
        }
    }
}
