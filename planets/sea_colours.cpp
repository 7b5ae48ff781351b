/*
 * Averages each of the folder's two sea pictures into one colour and darkens it channel by
 * channel.
 */
#include "planets/sea_colours.h"

#include "planets/globe.h"
#include "planets/surface_picture.h"

namespace {

N5mVector Find(const std::string& folder, const char* key, const N5mVector& thrownBack,
               const N5mVector& missing) {
    const SurfacePicture picture(ReadPlanetText(folder, key));
    const N5mVector mean = picture.GetMean();
    // The fixed colour is used as it stands, without the factors, when there is no picture.
    return picture ? N5mVector{mean.x * thrownBack.x, mean.y * thrownBack.y, mean.z * thrownBack.z} : missing;
}

} // namespace

SeaColours::SeaColours(const std::string& folder)
    : shallow(Find(folder, "Sea0", {0.345f, 0.364f, 0.399f}, {0.035f, 0.125f, 0.155f}))
    , deep(Find(folder, "Sea1", {0.176f, 0.178f, 0.186f}, {0.018f, 0.060f, 0.118f})) {}
