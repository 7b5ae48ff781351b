#pragma once

#include "engine/render/shader_pair.h"
#include "planets/land_lattice.h"
#include "planets/terrain_materials.h"

#include <map>
#include <tuple>

// The ground's shaders for each distance, season and kind of ground: what isn't seen there costs nothing. All
// of them stand in one file, in which a line that begins with words and a colon belongs only to what has all
// of these.
class LandRings {
public:
    explicit LandRings(const TerrainMaterialSet& materials);

    enum Ring { Near, Far, High }; // the last one from so high up that the ground passes into the globe
    using Cover = LandLattice::Cover;
    using Season = TerrainMaterialSet::Season;
    explicit operator bool() const { return !shaders.empty(); }
    void Bind(Ring ring, Season season, Cover cover) const;

    // Binds one after the other.
    template <class Draw>
    void ForEach(Season season, Draw draw) const {
        for (const auto& [key, pair] : shaders)
            if (std::get<Season>(key) == season) {
                pair.Bind();
                draw();
            }
    }

private:
    using Key = std::tuple<Ring, Season, Cover>;
    static Key Find(Ring ring, Season season, Cover cover);

    std::map<Key, ShaderPair> shaders;
};
