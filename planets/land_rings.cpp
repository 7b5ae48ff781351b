#include "planets/land_rings.h"

#include "planets/land_shader.h"
#include "platform/files.h"
#include "platform/log.h"

#include <sstream>
#include <string>

static std::string ChooseLines(const std::string& text, std::string_view ring) {
    std::istringstream lines(text);
    std::string chosen, line;
    while (std::getline(lines, line)) {
        const std::size_t colon = line.starts_with(';') ? std::string::npos : line.find(':');
        if (colon == std::string::npos)
            chosen += line + '\n';
        else if (line.compare(0, colon, ring) == 0)
            chosen += line.substr(colon + 1) + '\n';
    }
    return chosen;
}

LandRings::LandRings() {
    const std::string vertex = ReadWholeText("vsh\\land.vsh").value_or(""),
                      pixel = ReadWholeText("psh\\land.psh").value_or("");
    if (vertex.empty() || pixel.empty()) {
        Log("the shaders of the ground are missing");
        return;
    }
    rings = {ShaderPair(vertex, ChooseLines(pixel, "near"), LandVertexLayout),
             ShaderPair(vertex, ChooseLines(pixel, "far"), LandVertexLayout),
             ShaderPair(vertex, ChooseLines(pixel, "high"), LandVertexLayout)};
}
