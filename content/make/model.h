#pragma once

#include "content/make/detail_levels.h"
#include "content/make/shapes.h"

#include <string>
#include <vector>

// A model as a tree of parts. Each part is a group node of its name, which can be moved, and flies off on its
// own when the model breaks up.

// What a shape is covered with. Texture files lie in Models/Textures, beside the model's folder; for models
// elsewhere they are paths.
struct Surface {
    const char* material;
    std::vector<std::string> textures;
    double crease = 35;
};

struct ModelPart {
    struct Covered {
        Surface surface;
        Shape shape;
    };

    std::string name;
    std::vector<Covered> meshes;
    std::vector<ModelPart> parts;
    Shape volume; // what can be hit; a few triangles
    // The part's own space, for what turns or moves it. Everything above is given in the whole model's.
    N5mMatrix place;
    bool showsOne = false; // of its parts, which the game chooses. It has no space of its own then.
};

N5mMatrix At(float x, float y, float z);
ModelPart Mirrored(const ModelPart& part, const std::string& name); // without the parts below it

// From where somebody sees it.
struct ModelView {
    const char* name;
    N5mVector eye, target;
    float fieldOfView; // radians
    N5mVector up{0, 0, 1};
};

std::string WriteModel(const ModelPart& root, const ModelView* view = nullptr);
std::string WriteMesh(const std::string& name, const Surface& surface, const LevelledMesh& mesh); // alone
// Only the first mesh and the volume of each part, side by side and of the same name.
std::string WriteParts(const std::vector<ModelPart>& parts);
