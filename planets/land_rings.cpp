/*
 * Makes a pixel shader for each kind of ground out of one text, keeping the lines whose words fit,
 * and pairs each with the same vertex shader. KeyOf folds combinations that can share a shader
 * into one key, both when shaders are built and when they are bound, so the two agree. Find keeps
 * every set until the program ends and shares it between planets with the same texts and
 * constants.
 */
#include "planets/land_rings.h"

#include "planets/land_shader.h"
#include "platform/files.h"
#include "platform/log.h"

#include <algorithm>
#include <sstream>
#include <string>
#include <vector>

namespace {

using Words = std::vector<std::string>;

Words WordsOf(const std::string& text) {
    std::istringstream stream(text);
    Words words;
    for (std::string word; stream >> word;)
        words.push_back(word);
    return words;
}

// Lines that begin with a semicolon stay whole, even with a colon in them. With "near low summer
// land" chosen, "low land: x" leaves " x", while "low sea: x" is dropped.
std::string ChooseLines(const std::string& text, const Words& chosen) {
    std::istringstream lines(text);
    std::string kept;
    for (std::string line; std::getline(lines, line);) {
        const std::size_t colon = line.starts_with(';') ? std::string::npos : line.find(':');
        const auto isChosen = [&](const std::string& word) {
            return std::ranges::find(chosen, word) != chosen.end();
        };
        if (colon == std::string::npos)
            kept += line + '\n';
        else if (std::ranges::all_of(WordsOf(line.substr(0, colon)), isChosen))
            kept += line.substr(colon + 1) + '\n';
    }
    return kept;
}

// Indexed by the enumerators, so the order must be theirs.
constexpr const char* RingWords[] = {"near low", "far low", "high"};
constexpr const char* SeasonWords[] = {"summer", "winter"};
// A line for "sea" reaches Shore and Sea, one for "shore" only Shore and one for "open" only Sea.
constexpr const char* CoverWords[] = {"land", "land sea shore", "sea open"};

} // namespace

// From high up coasts are those of the globe, wherever the lattice has them, and the sea knows neither
// seasons nor details.
LandRings::Key LandRings::KeyOf(Ring ring, Season season, Cover cover) {
    if (ring == High)
        return {High, season, Cover::Shore};
    return cover == Cover::Sea ? Key{Far, Season::Summer, cover} : Key{ring, season, cover};
}

std::shared_ptr<const LandRings> LandRings::Find(const TerrainMaterialSet& materials) {
    static std::map<std::string, std::shared_ptr<const LandRings>> known; // by all that they are made of
    const std::string vertex = ReadWholeText("vsh\\land.vsh").value_or(""),
                      pixel = ReadWholeText("psh\\land.psh").value_or("");
    std::string all = vertex + pixel;
    for (const Season season : {Season::Summer, Season::Winter})
        if (materials.Has(season))
            all += materials.DefineConstants(season);
    auto& rings = known[all];
    if (!rings)
        rings.reset(new LandRings(vertex, pixel, materials));
    return rings;
}

LandRings::LandRings(const std::string& vertex, const std::string& pixel,
                     const TerrainMaterialSet& materials) {
    if (vertex.empty() || pixel.empty()) {
        Log("the shaders of the ground are missing");
        return;
    }
    for (const Season season : {Season::Summer, Season::Winter})
        for (const Ring ring : {Near, Far, High})
            for (const Cover cover : {Cover::Land, Cover::Shore, Cover::Sea}) {
                // Of 18 combinations at most 11 keys are left: five for each season and one for
                // the sea. Summer comes first, so the sea's shader gets summer's words and
                // constants.
                const Key key = KeyOf(ring, season, cover);
                if (shaders.contains(key) || (season == Season::Winter && !materials.Has(season)))
                    continue;
                const std::string words = std::string(RingWords[std::get<Ring>(key)]) + ' ' +
                                          SeasonWords[season] + ' ' +
                                          CoverWords[static_cast<int>(std::get<Cover>(key))];
                ShaderPair pair(vertex,
                                ChooseLines(pixel, WordsOf(words)) + materials.DefineConstants(season),
                                LandVertexLayout);
                // All or nothing: after one failure the map is empty, and the whole set counts as
                // false.
                if (!pair) {
                    shaders.clear();
                    return;
                }
                shaders.emplace(key, Shader{std::move(pair)});
            }
}

// The key must have been built: for winter without winter materials, at() throws unless the key is
// the sea's.
void LandRings::Bind(Ring ring, Season season, Cover cover) const {
    shaders.at(KeyOf(ring, season, cover)).Bind();
}
