#pragma once

#include "engine/script/parser.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// Script text in, code words for the virtual machine out; and the compiled files that hold such words.
// Lines count from 0 everywhere in here and are shown counting from 1.

// One program: instruction words with their operands behind them. The last word is `End`.
using ScriptCode = std::vector<std::uint32_t>;

// Where each code word came from. -1: unknown.
struct N5cDebugLines {
    std::string source; // full path of the script, empty for a text from memory
    std::vector<std::int32_t> lines;

    std::int32_t LineOf(std::size_t word) const { return word < lines.size() ? lines[word] : -1; }

    // Words between the last recorded one and this one belong to this line too.
    void Record(std::size_t word, std::int32_t line);
};

struct CompiledScript {
    ScriptCode code;
    std::unique_ptr<N5cDebugLines> lines; // none when the file was written without them
    bool isLast = true;                   // no other block follows in the file
};

// Room that a script reserved with __alloc_blob, to be filled in the finished file.
struct N5cBlobMap {
    struct Record {
        std::string name;
        std::uint32_t position; // of the first byte, in the file
        std::uint32_t size;
    };
    std::vector<Record> records;

    std::uint32_t PositionAt(std::size_t index) const { return records[index].position; }
};

// ---- Compiling. A text that is no script throws N5cParser::Exception.

// The source name goes into the debug lines: the script's full path, or nothing for a text from memory.
// Blobs are listed with their positions from the first code word on.
CompiledScript CompileScript(std::string_view text, std::string_view sourceName = {},
                             N5cBlobMap* blobs = nullptr);

enum CompileOption : unsigned {
    CompileWithDebugLines = 1,
    CompileAppending = 2, // behind the blocks that the file already has
};

// A block of the compiled file that will have this path. Blobs are listed with their positions in the block.
std::string CompileScriptBlock(std::string_view text, const std::string& path, unsigned options,
                               N5cBlobMap* blobs = nullptr);

// For tools and tests. Leaves the file as it was when the text does not compile. False: the file could not be
// written.
bool CompileScriptToFile(std::string_view text, const std::string& path, unsigned options,
                         N5cBlobMap* blobs = nullptr);

// ---- Reading compiled files

bool IsCompiledScript(std::string_view file);
bool IsCompiledScriptFile(const std::string& path); // throws N5cException when it can't be opened

// One block of a compiled file's bytes. Throws N5cException when the file is damaged or ends before that
// block. What it returns is safe to step through: every instruction is known and whole, every jump ends on an
// instruction, every function body begins behind a jump, and the code cannot run past its `End`.
CompiledScript ReadCompiledScript(std::string_view file, unsigned block);
