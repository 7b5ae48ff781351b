/*
 * Parses a script text and lets the assembler fill the result, whose debug lines must exist before
 * it starts.
 */
#include "engine/script/compiler.h"

#include "engine/script/assembler.h"
#include "engine/script/parser.h"

#include <algorithm>

void N5cDebugLines::Record(std::size_t word, std::int32_t line) {
    if (lines.size() < word)
        lines.resize(word, lines.empty() ? -1 : line);
    lines.push_back(line);
}

CompiledScript CompileScript(std::string_view text, std::string_view sourceName, N5cBlobMap* blobs) {
    N5cParser parser;
    const N5cSyntaxNode* tree = parser.Parse(text);
    CompiledScript script;
    script.lines = std::make_unique<N5cDebugLines>();
    script.lines->source = sourceName;
    N5cAssembler(script, blobs).GenerateProgram(tree);
    return script;
}
