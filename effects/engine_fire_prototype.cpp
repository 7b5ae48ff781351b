/*
 * Reads the look of engine fires from a section of an ini file. The base constructor stores where
 * to read, then takes the pictures, sizes and nozzles that the kinds have in common; the derived
 * constructors add their own pictures afterwards with the same helpers. Keys get the prefix in
 * front, so one section can describe several fires, and what is missing falls back to a default.
 */
#include "effects/engine_fire.h"
#include "engine/core/ini_cache.h"

BaseFire::Prototype::Prototype(const std::string& file, const std::string& section, const std::string& prefix)
    : file(file)
    , section(section)
    , prefix(prefix) {
    planeTexture = Texture("PlaneTexture", "Resources\\photon_plane.tga");
    embmTexture = Texture("EmbmTexture", "Resources\\photon_bump.tga");
    explFlashTexture = Texture("ExplFlashTexture", "Resources\\photon_flash.tga");
    explEmbmTexture = Texture("ExplEmbmTexture", "Resources\\photon_flashembm.tga");
    planeEmbmTexture = Texture("PlaneEmbmTexture", "Resources\\photon_planeembm.tga");
    // The member's initial value is passed as the default, so the numbers in the class hold where
    // the file has none.
    explFlashSize = Number("ExplFlashSize", explFlashSize);
    explFlashEmbmSize = Number("ExplFlashEmbmSize", explFlashEmbmSize);
    ReadFires();
}

// A key with an empty value counts as missing. Needs file, section and prefix, so it can be called
// only once these are set.
std::string BaseFire::Prototype::Texture(const char* key, const char* usual) const {
    std::string name;
    IniGetString(name, file, section, prefix + key);
    return name.empty() ? usual : name;
}

float BaseFire::Prototype::Number(const char* key, float usual) const {
    // The parameter is both the default and the place for the result.
    IniGetFloat(usual, file, section, prefix + key);
    return usual;
}

// Reads Fire1, Fire2 and so on up to the first number without an offset; a gap in the numbering
// therefore hides the fires after it.
void BaseFire::Prototype::ReadFires() {
    for (;;) {
        // Two forms of the name: Number puts the prefix in front by itself, the direct calls need
        // it already there.
        const std::string name = "Fire" + std::to_string(fires.size() + 1), key = prefix + name;
        Fire fire;
        if (!IniGetVector(fire.offset, file, section, key + "Offset"))
            return;
        IniGetVector(fire.direction, file, section, key + "Direction");
        if (!IniGetVector(fire.dimensions, file, section, key + "Dimensions")) {
            // The older of two ways to give a size is a radius and a length: radius 0.5 and length
            // 5 become {1, 1, 6}.
            const float across = 2 * Number((name + "Radius").c_str(), 0);
            fire.dimensions = {across, across, 1.2f * Number((name + "MaxLength").c_str(), 0)};
        }
        IniGetN5String(fire.group, file, section, key + "Group");
        fires.push_back(std::move(fire));
    }
}

// The base is built first, so Texture already knows the file, section and prefix here.
PhotonFire::Prototype::Prototype(const std::string& file, const std::string& section,
                                 const std::string& prefix)
    : BaseFire::Prototype(file, section, prefix)
    , texture(Texture("Texture", "Resources\\photon_fire.bmp"))
    , alphaTexture(Texture("AlphaTexture", "Resources\\photon_alpha.tga")) {}

PlanetaryFire::Prototype::Prototype(const std::string& file, const std::string& section,
                                    const std::string& prefix)
    : BaseFire::Prototype(file, section, prefix)
    , texture(Texture("Texture", "Resources\\PlanetaryFire1.bmp"))
    , fireTexture(Texture("FireTexture", "Resources\\PlanetaryFire2.tga"))
    , alphaTexture(Texture("AlphaTexture", "Resources\\photon_alpha.tga"))
    , rndScale(Number("RndScale", 0.1f)) {}

Booster::Prototype::Prototype(const std::string& file, const std::string& section, const std::string& prefix)
    : BaseFire::Prototype(file, section, prefix)
    , boosterTexture(Texture("BoosterTexture", "Resources\\booster_tex.bmp"))
    , boosterFireTexture(Texture("BoosterFireTexture", "Resources\\booster_fire.tga"))
    , boosterAlphaTexture(Texture("BoosterAlphaTexture", "Resources\\booster_alpha.tga"))
    , rndScale(Number("RndScale", 0.1f)) {}
