#pragma once

#include "engine/render/shader_pair.h"
#include "planets/land_lattice.h"
#include "planets/terrain_materials.h"

#include <map>
#include <memory>
#include <string>
#include <tuple>

// The ground's shaders for each distance, season and kind of ground: what isn't seen there costs nothing. All
// of them stand in one file, in which a line that begins with words and a colon belongs only to what has all
// of these.
class LandRings {
public:
    // A planet's are kept for its next time, with all that drivers made of them.
    static std::shared_ptr<const LandRings> Find(const TerrainMaterialSet& materials);

    enum Ring { Near, Far, High }; // the last one from so high up that the ground passes into the globe
    using Cover = LandLattice::Cover;
    using Season = TerrainMaterialSet::Season;
    explicit operator bool() const { return !shaders.empty(); }
    void Bind(Ring ring, Season season, Cover cover) const;

    // Binds one after the other that has never been bound.
    template <class Draw>
    void ForEachNew(Season season, Draw draw) const {
        for (const auto& [key, shader] : shaders)
            if (std::get<Season>(key) == season && shader.isNew) {
                shader.Bind();
                draw();
            }
    }

private:
    struct Shader {
        void Bind() const {
            isNew = false;
            pair.Bind();
        }
        ShaderPair pair;
        mutable bool isNew = true; // for the drawing thread
    };
    using Key = std::tuple<Ring, Season, Cover>;
    static Key KeyOf(Ring ring, Season season, Cover cover);
    LandRings(const std::string& vertex, const std::string& pixel, const TerrainMaterialSet& materials);

    std::map<Key, Shader> shaders;
};
