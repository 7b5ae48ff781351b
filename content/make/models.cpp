#include "content/make/models.h"

#include "content/make/steps.h"

// Each model has a folder of its own: its description and other files that belong to it come beside it.
void MakeModels(const Path& game) {
    for (const ModelPart& model :
         {Kestrel(), Goshawk(), Pelican(), Mule(), Station(), Gate(), Asteroid(), Container()})
        WriteBytes(game / "Models" / model.name / (model.name + ".n5t"), WriteModel(model));
    WriteBytes(game / "Models" / "Asteroids" / "Asteroids.n5t", WriteParts(Asteroids()));
}
