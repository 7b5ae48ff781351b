/*
 * Draws one node of a model with a borrowed picture. The constructor switches the node off, so
 * that it isn't drawn with its model, Draw switches it on for a single call, and the destructor
 * leaves it on if the scene still exists.
 */
#include "interiors/screen_surface.h"

#include "engine/render/device.h"
#include "engine/render/material.h"

namespace {

N5tMaterial* FindMaterial(N5tNode& node) {
    if (N5tMaterial* material = node.GetMaterial())
        return material;
    // Depth first: the first material below the node is the one whose picture is exchanged.
    for (N5tNode* child = node.firstChild; child; child = child->next)
        if (N5tMaterial* material = FindMaterial(*child))
            return material;
    return nullptr;
}

} // namespace

ScreenSurface::ScreenSurface(N5tScene& scene, const N5String& nodeName)
    : scene(&scene)
    , node(scene.FindNode(nodeName.CharPtr())) {
    if (node)
        node->enabled = 0;
}

ScreenSurface::~ScreenSurface() {
    if (Exists())
        node->enabled = 1;
}

void ScreenSurface::Draw(IDirect3DTexture9* picture, const N5mMatrix& cut, const N5mMatrix& place) const {
    N5tMaterial* const material = Exists() ? FindMaterial(*node) : nullptr;
    if (!material)
        return;
    // Put back after drawing, since the material isn't the screen's own and may serve other nodes.
    IDirect3DTexture9* const usual = std::exchange(material->textures[0], picture);
    DevSetTransform(TransformTexture0, cut);
    DevEnableTextureTransform(true, 0);
    DevPushWorldMatrix(ComputeNodeWorldTransform(node->parent) * place, 0);
    node->enabled = 1;
    node->Draw();
    node->enabled = 0;
    DevPopWorldMatrix();
    DevEnableTextureTransform(false, 0);
    material->textures[0] = usual;
}
