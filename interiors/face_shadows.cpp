/*
 * Draws faces with a shadow material in place of their own. Prepare has to succeed before a model
 * is drawn, since it binds the two shared textures and places the ball of shadows; Draw then takes
 * over the passes of each node that is such a face.
 */
#include "interiors/face_shadows.h"

#include "engine/render/bone.h"
#include "engine/render/device.h"
#include "engine/render/scene.h"
#include "engine/render/scene_lights.h"

#include <string>

namespace {

bool IsFace(const N5tNode& node) { return node.name.CompareCString("face") == 0; }

// The last digit of the name, which says by how many bones a vertex is moved; 0 without one.
std::size_t FindNumber(std::string_view name) {
    const std::size_t at = name.find_last_of("0123456789");
    const auto number = at == name.npos ? 0 : static_cast<std::size_t>(name[at] - '0');
    // "SKINDF4" gives 4 and "SKINDF12" gives 2. A 9 becomes 0, because the skins end at 8.
    return number <= 8 ? number : 0;
}

// Where the bone is now, in the model.
N5mVector FindPlace(N5tNode& bone) {
    N5mMatrix place;
    // From the bone up to the root, each pose applied after those below it; nodes that aren't
    // bones add nothing.
    for (N5tNode* node = &bone; node; node = node->parent)
        if (auto* moved = dynamic_cast<N5skBone*>(node))
            place = place * moved->pose;
    return place.t;
}

} // namespace

FaceShadows::FaceShadows()
    : targets(AcquireRenderTargets(512, 512, TextureA8R8G8B8, 0, 2)) {
    // Place 0 is for a material without a number, places 1 to 8 for "SKINSHADOW1_S" to
    // "SKINSHADOW8_S".
    skins[0].Parse("SKINSHADOW", "", 0);
    for (std::size_t i = 1; i < skins.size(); ++i)
        skins[i].Parse(("SKINSHADOW" + std::to_string(i) + "_S").c_str(), "", 0);
}

FaceShadows::~FaceShadows() {
    // Unbound first, so that no pass still refers to targets that are given back.
    SetBlendPassTextures(nullptr, nullptr);
    if (targets)
        ReleaseRenderTargets(targets);
}

bool FaceShadows::Prepare(N5tScene& person) {
    N5tNode* const jaw = person.firstBone ? person.firstBone->FindByName("BoneMasseter") : nullptr;
    N5tNode* face = person.FindNode("face");
    if (!face)
        face = person.FindNode("Face");
    if (!targets || !jaw || !face)
        return false;
    N5mMatrix intoFace;
    N5mMatrix::Inverse(intoFace, ComputeNodeWorldTransform(face->parent));
    SetBlendPassTextures(targets->Shared(0), targets->Shared(1));
    SetViewerPosition(FindPlace(*jaw).TransformPointSelf(intoFace), Radius);
    return true;
}

bool FaceShadows::Draw(N5tNode& node, int code, int pass, int& result) {
    N5tMaterial* const own = node.GetMaterial();
    if (!own || !IsFace(node) || own->name.View().find("SKINDF") == std::string_view::npos)
        return false;
    N5tMaterial& skin = skins[FindNumber(own->name)];
    if (code == 0) {
        // Models share the skins, so each draw has to bring its own textures.
        skin.textures[0] = own->textures[0];
        skin.textures[1] = own->textures[1];
        result = static_cast<int>(skin.Begin());
    } else if (code == 1) {
        skin.EndEffect();
    } else {
        result = skin.ApplyPass(static_cast<unsigned>(pass), &node);
    }
    return true;
}
