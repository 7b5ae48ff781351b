#pragma once

#include "effects/explosion_billboards.h"
#include "effects/explosion_element.h"
#include "engine/core/task.h"
#include "engine/core/vector.h"

#include <string>
#include <vector>

// An explosion told as a list of events in an ini file: what is shown and heard, where and when.
class ExplosionScenario : public N5aTask {
public:
    // The events' keys begin with the prefix.
    ExplosionScenario(const std::string& file, const std::string& section, const std::string& prefix,
                      const TVector<double>& position, float scale, bool localSpace);

    void Update() override;

private:
    enum class Kind { Flash, Sound, Billboards, Lineup, Ring, Distortion };
    struct Event {
        Kind kind;
        float time = 0;                 // seconds after the explosion
        std::vector<std::string> names; // of textures, or of sounds to choose from
        std::string colourTexture;
        N5mVector offset; // metres
        float size = 1;   // times the explosion's scale, as the radius
        float length = 4; // seconds
        float radius = 0; // in which the parts of a group lie
        int count = 0;
        std::vector<MegaExplosionLinedup::Layer> layers;
        float maxDistance = 0; // metres, at which a sound can't be heard any more
    };
    class Reader;

    void Fire(const Event& event);
    void ShowParts(const Event& event, const TVector<double>& place);
    void ShowRing(const Event& event, const TVector<double>& place);
    void PlaySound(const Event& event);
    void Add(ExplosionElement* element); // to the passes of a room or of the location

    const TVector<double> position;
    const float scale;
    const bool localSpace;
    std::vector<Event> events; // in the order of the file, in which they come
    std::size_t next = 0;
    float elapsed = 0; // seconds
};
