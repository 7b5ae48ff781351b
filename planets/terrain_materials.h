#pragma once

#include "engine/render/texture_holder.h"
#include "planets/ground_map.h"

#include <array>
#include <string>

// What lies on the ground of a planet to land on: four layers, which its pixel shader mixes by what the land
// is like there, in summer and in winter. The pictures stand in the planet's folder: "tert.tga" is grass,
// "terd.tga" the floor of woods, "terd1.tga" bare earth and "ters.tga" rock; those for winter end in
// "_winter". Each is told by one colour that gets lighter and darker, so all four fit into one texture.
class TerrainMaterialSet {
public:
    TerrainMaterialSet(const std::string& folder, const GroundMap& map);

    enum Season { Summer, Winter };
    bool Has(Season season) const { return layers[season].picture != nullptr; }
    IDirect3DTexture9* GetLayers(Season season) const { return layers[season].picture.get(); }
    IDirect3DTexture9* GetRelief() const { return relief.get(); }
    float GetTileLength() const { return PatchLength / nearTiles; } // metres, near by
    // Of what one stands on, in such a tile.
    float GetDetailRepeats() const { return detailTiles / nearTiles; }
    // From there on, in metres, nothing is left of what is near by.
    float GetNearEnd() const { return farBegin; }

    // After those of the land's vertices. The relief begins at a place of the map.
    void SetVertexConstants(const GroundMap::Place& reliefStart) const;
    // What never changes stands in the pixel shaders' texts: c4, and c6 to c14.
    std::string DefineConstants(Season season) const;
    // c5. The sun's direction lies in the planet's axes, as the camera, which is so many kilometres high. The
    // relief lies on the map, or as it is seen from above a pole.
    void SetPixelConstants(Season season, const TVector<double>& camera, double height,
                           const N5mVector& towardsSun, bool isPolar) const;

    // How much is seen of small patches of snow from high up, where their repeats lie side by side.
    static constexpr float SnowPatchesFromAbove = 0.2f;

    // How often pictures are repeated is counted on such a length, in metres.
    static constexpr float PatchLength = 1562.5f;

private:
    struct Layers {
        TextureHolder picture;
        std::array<std::array<float, 4>, 4> dark{}, lighter{}; // colours, and what is added to them
    };
    static Layers LoadLayers(const std::string& folder, const char* ending);
    void PaintRelief(const GroundMap& map);

    float nearTiles, farTiles, detailTiles;
    // Metres from the camera: where what is near by begins to fade, and where it has gone.
    float nearEnd, farBegin;
    Layers layers[2];
    TextureHolder relief;
    float steepness[2] = {}; // of the relief, coarse and fine, in metres a metre where its picture is white
    double repeats[2];
    const float snowHigher; // than usual, in metres
};
