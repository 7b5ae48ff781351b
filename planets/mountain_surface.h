#pragma once

#include "engine/render/state_scope.h"
#include "engine/render/texture_holder.h"

#include <array>
#include <string>
#include <vector>

class GroundMap;

// What the ground of a moon looks like, from space and from near by. Its folder's "planet.ini" says:
//
//   GlobalTex0                      colours that are repeated on the globe
//   GlobalTex1                      those that are seen from near by
//   GlobalTexIsMap=1                GlobalTex0 has the colours of half the globe, which the other half
//   repeats PoleTex                         what lies round both poles, seen from above, 60 degrees wide
//   GlobalHeightMap                 craters and hills, three of them along Width, and larger ones above them
//   LocalHeightMap                  what lies on the ground: stones and small craters
//   MountainsTex0 to MountainsTex3  dust, rubble where it is steeper, rock, and what is young and bright
//   Width=10000, Amplitude=300      metres: the mountains' pattern and how high it is
//   EcoTiling=10, DetailTiling=50   how often the kinds of ground are repeated along Width: seen from above,
//   and
//                                   from near by, where what lies on them is repeated as often
//
// Of the pictures of the kinds of ground one sees how light they are, in the two colours that fit them best.
class MountainSurface {
public:
    MountainSurface(const std::string& folder, const GroundMap& map);

    static constexpr DWORD PictureCount = 7;
    // Binds all pictures, from sampler 0 on, until Unbind.
    void Bind(StateScope& states) const;
    static void Unbind();
    // The constants of the pixel shader from c3 on, for a height over the ground in kilometres.
    std::vector<D3DXVECTOR4> GetLook(double height) const;

    static constexpr double DetailsUpTo = 6; // kilometres over the ground: what lies on it isn't seen above

    double GetWidth() const { return width; }           // metres, after which everything begins anew
    double GetTileLength() const { return tileLength; } // of what is seen from near by

private:
    // Of the four kinds red, green and blue: by how light they are, and what they always have.
    using Colours = std::array<std::array<float, 4>, 6>;

    void LoadKinds(const std::string& folder, const N5mVector& farTint, const N5mVector& nearTint);

    std::array<TextureHolder, PictureCount> pictures;
    Colours farColours{}, nearColours{}; // without what the picture that is seen there has of them
    std::array<float, 4> lights{};       // on the average
    std::array<float, 3> repeats{};      // of the craters on half a round
    double width, tileLength, kindRepeats = 0;
    float kindPart = 0; // how often kinds of ground are repeated as seen from above, for each repeat near by
    double radius;      // kilometres
    float depth = 0;    // of craters, in parts of their picture's width
};
