#pragma once

#include "content/make/model.h"
#include "content/make/pictures.h"
#include "content/make/steps.h"

// Ships as they are seen from far away: one mesh with a plain colour for each surface. All of them share two
// pictures.
class FarModels {
public:
    explicit FarModels(const Path& textures)
        : textures(textures) {}

    std::string Write(const ModelPart& ship);
    void WritePictures() const; // when all ships are written

private:
    float FindPlace(const Surface& surface); // in the pictures, from 0 to 1
    Colour FindColour(const std::string& texture) const;

    const Path textures; // their folder
    std::vector<std::vector<std::string>> surfaces;
};
