/*
 * Shows damage on an object's model by covering textures, hiding a part or choosing another shape.
 * The effects read their settings from the ini file and reach the model through their owner
 * object, so each of them copes with a model that isn't loaded. Textures are acquired at the first
 * drawing and go back to the store they came from.
 */
#include "objects/damage_effects.h"

#include "engine/core/ini_cache.h"
#include "engine/render/material.h"
#include "engine/render/nodes.h"
#include "engine/render/resource_cache.h"
#include "objects/live_object.h"
#include "objects/object_loading.h"

// ---- Textures

void SwitchTexture::Read(const N5String& file, const N5String& section, const N5String& key) {
    std::string model;
    IniGetString(model, file, "Ship", "Model");
    // Names are relative to the model's folder, which itself is relative to the ini file's. Empty
    // names stay empty, since Load and BeginRender test for that.
    const std::string folder = std::string(GetPathFolder(file)) + std::string(GetPathFolder(model));
    if (IniGetString(toTexture, file, section, key) && !toTexture.empty())
        toTexture = folder + toTexture;
    if (IniGetString(fromTexture, file, section, key + "From") && !fromTexture.empty())
        fromTexture = folder + fromTexture;
}

// Load and Release both ask here, so a texture has to be released while its owner is still in the
// same list; otherwise it would go to another store.
static ResourceCache& GetStore(const DamageSystem::Effect& effect) {
    ResourceCache* const own = effect.GetOwnerObject().GetModelStore();
    return own ? *own : ResourceCache::Instance();
}

void SwitchTexture::Load() {
    if (!texture && !toTexture.empty())
        texture = GetStore(*this).AcquireTexture(toTexture.c_str());
}

void SwitchTexture::Release() {
    if (texture)
        GetStore(*this).ReleaseTexture(texture);
    texture = nullptr;
}

void SwitchTexture::BeginRender() {
    N5tNode* const model = GetModelNode();
    if (!model)
        return;
    Load();
    const IDirect3DTexture9* from = nullptr;
    if (!fromTexture.empty()) {
        N5tScene* const scene = GetOwnerObject().GetSceneNode();
        from = scene ? scene->Textures().Find(fromTexture.c_str(), "") : nullptr;
        // A null from is what an effect without a "From" name hands to Cover, so a texture that
        // wasn't found must not get that far.
        if (!from)
            return;
    }
    if (texture)
        Cover(*model, from);
}

void SwitchTexture::Cover(N5tNode& model, const IDirect3DTexture9* from) {
    if (N5tMaterial* material = model.GetMaterial())
        node->system.Cover(material->textures[slot], texture, from);
    // Goes down through all descendants, also below nodes without a material, but not to the
    // siblings of the first node.
    for (N5tNode* child = model.firstChild; child; child = child->next)
        Cover(*child, from);
}

// ---- Parts

void BreakPart::BindModel() { part = GetOwnerObject().GetModelNode() ? FindPart() : nullptr; }

void BreakPart::ShapeModel(bool damaged) const {
    if (part)
        part->enabled = !damaged;
}

N5tNode* BreakPart::FindNamedPart() const {
    constexpr const char* name = "oblomki_part";
    N5tNode* const own = GetModelNode() ? GetModelNode()->FindByName(name) : nullptr;
    // Searches the effect's own node first, then the whole model; null if neither has the part.
    // The owner's model must exist, which BindModel checks before it calls FindPart.
    return own ? own : GetOwnerObject().GetModelNode()->FindByName(name);
}

// ---- Models

void SwitchModel::Read(const N5String& file, const N5String& section, const N5String& key) {
    IniGetInt(selection, file, section, key);
}

// The owner changes the shape, told by the node's index; the position of the hit plays no part.
void SwitchModel::SwitchOn(const N5mVector&) { GetOwnerObject().ShowSystemDamage(node->GetIndex(), true); }
void SwitchModel::SwitchOff() { GetOwnerObject().ShowSystemDamage(node->GetIndex(), false); }

void SwitchModel::Select(int shape) const {
    const N5tNode* const model = GetModelNode();
    // Works just when the first child is a switch. The cast gives null for another node or for
    // none, and the model stays as it is.
    if (auto* shapes = dynamic_cast<N5tSwitch*>(model ? model->firstChild : nullptr))
        shapes->selection = shape;
}
