#pragma once

#include "objects/damage_system.h"

#include <string>

// The damage that all objects show in the same way.

// Other textures on the node's model: the ones that it has, or a single one of them.
//   Node0Damage0Effectdiffuse=burnt.tga       beside the model
//   Node0Damage0EffectdiffuseFrom=hull.tga    what it takes the place of; without it, of all
class SwitchTexture : public DamageSystem::Effect {
public:
    ~SwitchTexture() override { Release(); }

    void Read(const N5String& file, const N5String& section, const N5String& key) override;
    void SwitchOn(const N5mVector&) override { Load(); }
    void SwitchOff() override { Release(); }
    void BeginRender() override;
    void BindModel() override { Load(); } // not in the middle of a fight
    void UnbindModel() override { Release(); }

protected:
    explicit SwitchTexture(unsigned slot)
        : slot(slot) {}

private:
    void Load();
    void Release();
    void Cover(N5tNode& model, const IDirect3DTexture9* from);

    const unsigned slot; // of the materials
    std::string toTexture, fromTexture;
    IDirect3DTexture9* texture = nullptr;
};

struct SwitchDiffuseTexture : SwitchTexture {
    SwitchDiffuseTexture()
        : SwitchTexture(0) {}
};
struct SwitchBumpTexture : SwitchTexture {
    SwitchBumpTexture()
        : SwitchTexture(1) {}
};

// A part of the model breaks off. Which one, and what is seen of it, each owner says.
class BreakPart : public DamageSystem::Effect {
public:
    void ShapeModel(bool damaged) const override;
    void BindModel() override;
    void UnbindModel() override { part = nullptr; }

protected:
    virtual N5tNode* FindPart() const = 0; // the node's own "oblomki_part", or what takes its place
    N5tNode* FindNamedPart() const;        // of the node if it has one, else of all of the model

    N5tNode* part = nullptr;
};

// Another shape of the node's model, where its first child is a switch: the effect's key says which, counted
// from 1. The first is the one of an intact node.
class SwitchModel : public DamageSystem::Effect {
public:
    void Read(const N5String& file, const N5String& section, const N5String& key) override;
    void SwitchOn(const N5mVector&) override;
    void SwitchOff() override;
    void ShapeModel(bool damaged) const override { Select(damaged ? selection : Intact); }

private:
    static constexpr int Intact = 1;
    void Select(int shape) const;

    int selection = Intact;
};
