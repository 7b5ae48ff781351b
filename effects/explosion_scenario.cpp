/*
 * Plays an explosion from a list in an ini file. The constructor has Reader turn the numbered keys
 * into events, so nothing is read once time runs. Update then fires each event when its time has
 * come, and Fire makes the pictures and sounds from it. These are tasks of their own with their
 * own lifetimes, so the scenario can go as soon as the last event has fired. Sizes and radii are
 * multiplied by the scale, but offsets, times and lengths are not.
 */
#include "effects/explosion_scenario.h"

#include "effects/effect_scene.h"
#include "effects/explosion_ring.h"
#include "engine/application/application.h"
#include "engine/core/ini_cache.h"
#include "engine/core/text.h"
#include "engine/sound/sound_buffer.h"

#include <algorithm>

// ---- The list

class ExplosionScenario::Reader {
public:
    Reader(const std::string& file, const std::string& section, const std::string& prefix)
        : file(file)
        , section(section)
        , prefix(prefix) {}

    // Ends at the first number without an event, or with one that nobody knows.
    std::vector<Event> Read() {
        std::vector<Event> events;
        std::string kind;
        // Numbers start at 0 and must have no gap: without an Event3, an Event4 is never reached.
        for (; ReadText("", kind); ++number) {
            Event event{};
            if (!ReadEvent(kind, event))
                break;
            event.time = Number("Time", 0);
            events.push_back(std::move(event));
        }
        return events;
    }

private:
    static constexpr std::size_t MostNames = 16;
    static constexpr int MostParts = 200;

    bool ReadEvent(const N5String& kind, Event& event) {
        const auto is = [&](const char* name) { return kind.CompareCString(name) == 0; };
        // Read before the kind is known, as every kind may have an offset.
        IniGetVector(event.offset, file, section, Key("Offset"));
        if (is("flash"))
            ReadPicture(event, Kind::Flash, "Size", 1, 2);
        else if (is("ring"))
            ReadPicture(event, Kind::Ring, "Radius", 8, 4);
        else if (is("embm"))
            ReadPicture(event, Kind::Distortion, "Radius", 8, 4);
        else if (is("sound"))
            ReadSound(event);
        else if (is("billboards"))
            ReadParts(event);
        else if (is("lineup"))
            ReadLayers(event);
        else
            return false;
        return true;
    }

    void ReadPicture(Event& event, Kind kind, const char* sizeKey, float size, float length) {
        event.kind = kind;
        // There is one name even when the key is missing, since Fire takes the first without
        // asking. Kinds that use ReadNames can end up with none, and check for that when they are
        // fired.
        event.names.resize(1);
        ReadText("Texture", event.names[0]);
        event.size = Number(sizeKey, size);
        event.length = Number("Length", length);
    }

    void ReadSound(Event& event) {
        event.kind = Kind::Sound;
        event.maxDistance = Number("MaxDistance", 20000);
        ReadNames("Sound", event);
    }

    void ReadParts(Event& event) {
        event.kind = Kind::Billboards;
        ReadText("ColorTexture", event.colourTexture);
        event.size = Number("Size", 1);
        event.radius = Number("Radius", 0.3f);
        event.count = 10;
        IniGetInt(event.count, file, section, Key("Count"));
        // Only the upper end is limited. Zero or a negative count shows nothing, as the loop in
        // ShowParts doesn't run.
        event.count = std::min(event.count, MostParts);
        event.length = Number("Length", 4);
        ReadNames("Texture", event);
    }

    void ReadLayers(Event& event) {
        event.kind = Kind::Lineup;
        ReadText("ColorTexture", event.colourTexture);
        ReadNames("Texture", event);
        for (std::size_t i = 0; i < event.names.size(); ++i) {
            const std::string layer = std::to_string(i);
            // A row for a layer that names none. It is chosen once, while reading; a negative row
            // in the file is replaced only in Fire.
            const float row = RandomFraction();
            // The file gives rotations in degrees: 90 becomes 1.57 radians. A negative one stays
            // negative here and tells Fire to choose at random.
            event.layers.push_back({event.names[i], event.colourTexture,
                                    Number("Rotation" + layer, 0) * 0.017453292f, Number("Size" + layer, 1),
                                    Number("Effect" + layer, row), Number("Length" + layer, 4)});
        }
    }

    // Takes Texture0, Texture1 and so on up to the first gap, 16 at most. The number of names so
    // far is the next number, so the list must be empty at the start.
    void ReadNames(const std::string& key, Event& event) {
        std::string name;
        while (event.names.size() < MostNames && ReadText(key + std::to_string(event.names.size()), name))
            event.names.push_back(name);
    }

    // With prefix "Big", the size of event 2 is under "BigEvent2Size". An empty key gives
    // "BigEvent2", which holds the kind.
    std::string Key(const std::string& key) const { return prefix + "Event" + std::to_string(number) + key; }
    bool ReadText(const std::string& key, std::string& text) const {
        // An empty text counts as missing, so it ends a list of names or of events.
        return IniGetString(text, file, section, Key(key)) && !text.empty();
    }
    float Number(const std::string& key, float value) const {
        IniGetFloat(value, file, section, Key(key));
        return value;
    }

    // References are enough: the reader is gone before the constructor's arguments are.
    const std::string &file, &section, &prefix;
    int number = 0;
};

ExplosionScenario::ExplosionScenario(const std::string& file, const std::string& section,
                                     const std::string& prefix, const TVector<double>& position, float scale,
                                     bool localSpace)
    : N5aTask("ExplosionScenario", 1, 1)
    , position(position)
    , scale(scale)
    , localSpace(localSpace)
    , events(Reader(file, section, prefix).Read()) {}

void ExplosionScenario::Update() {
    // A long frame fires all that has come due. The order of the file holds: with times 0, 1 and
    // 0.5, the third event waits for the second and comes together with it.
    while (next < events.size() && events[next].time <= elapsed)
        Fire(events[next++]);
    // Time is added after firing, so events at time 0 come in the first Update.
    if (next < events.size())
        elapsed += manager->clock.frameTime;
    else
        flags |= Deleting;
}

// ---- The events

void ExplosionScenario::Fire(const Event& event) {
    const TVector<double> place = position + Widen(event.offset);
    switch (event.kind) {
    case Kind::Flash:
        Add(new MegaExplosionFlash(event.names[0].c_str(), place, event.size * scale, event.length));
        break;
    case Kind::Sound:
        PlaySound(event);
        break;
    case Kind::Billboards:
        ShowParts(event, place);
        break;
    case Kind::Lineup: {
        // A copy, because the event is const and the scale and the random values belong to this
        // firing.
        std::vector<MegaExplosionLinedup::Layer> layers = event.layers;
        for (MegaExplosionLinedup::Layer& layer : layers) {
            layer.size *= scale;
            if (layer.rotation < 0)
                layer.rotation = RandomFraction() * 6.2831853f;
            if (layer.colourRow < 0)
                layer.colourRow = RandomFraction();
        }
        Add(new MegaExplosionLinedup(layers, place, 10));
        break;
    }
    case Kind::Ring:
        ShowRing(event, place);
        break;
    case Kind::Distortion:
        Add(new MegaExplosionEmbmPart(event.names[0].c_str(), place, event.size * scale, 1, event.length));
        break;
    }
}

void ExplosionScenario::Add(ExplosionElement* element) { element->AddTo(*manager, localSpace); }

void ExplosionScenario::ShowParts(const Event& event, const TVector<double>& place) {
    // Without names the remainder below would divide by zero.
    if (event.names.empty())
        return;
    // The first part loads the colours and the later ones are made from it, so that the whole
    // group has the same.
    const MegaExplosionPart* first = nullptr;
    for (int i = 0; i < event.count; ++i) {
        const TVector<double> at = place + Widen(SignedRandomVector() * (event.radius * scale));
        // The cast comes before the remainder, so a negative number can't give a negative index.
        const char* texture = event.names[std::size_t(RandomNumber()) % event.names.size()].c_str();
        MegaExplosionPart* part =
            first ? new MegaExplosionPart(texture, at, event.size * scale, 0, 10, event.length, *first)
                  : new MegaExplosionPart(texture, event.colourTexture.c_str(), at, event.size * scale, 0, 10,
                                          event.length);
        if (!first)
            first = part;
        Add(part);
    }
}

void ExplosionScenario::ShowRing(const Event& event, const TVector<double>& place) {
    // Chosen once for both halves. With an axis each they would not close to one ring.
    const N5mVector axis = Normalized({RandomFraction(), RandomFraction(), RandomFraction()});
    for (const ExplosionRing::Half half : {ExplosionRing::Front, ExplosionRing::Back})
        Add(new ExplosionRing(event.names[0].c_str(), place, event.size * scale, half, axis, event.length));
}

// ---- Sounds

namespace {

// A sound at a place in the world, heard from the player's ship. Goes when it has ended.
class PlacedSound final : public N5aTask {
public:
    PlacedSound(const std::string& file, const TVector<double>& position, float maxDistance)
        : N5aTask("PlacedSound", 1, 0)
        , position(position)
        , maxDistance(maxDistance)
        , buffer({file, SOUND_EFFECTS, SOUND_POOLED | SOUND_PAN}) {
        // Before Play, so that the first moment already has the right volume and pan.
        Hear();
        buffer.VaryPitch();
        buffer.Play();
    }

    void Update() override {
        // Heard anew in each Update, so volume and pan follow the player's ship while the sound
        // lasts.
        if (buffer.IsPlaying())
            Hear();
        else
            flags |= Deleting;
    }

private:
    void Hear() {
        const auto listener = EffectScene::FindViewer();
        // With no viewer the last volume and pan stay.
        if (!listener)
            return;
        // The nearer distance is a tenth of the farther: 2000 metres for the usual 20000.
        const HeardSound heard = HearSound(listener->ToScene(position), 0.1f * maxDistance, maxDistance);
        buffer.SetVolume(heard.volume);
        buffer.SetPan(heard.pan);
    }

    // Its own copy, as the sound can outlast the scenario.
    const TVector<double> position;
    const float maxDistance;
    N5sSoundBuffer buffer;
};

} // namespace

void ExplosionScenario::PlaySound(const Event& event) {
    const auto listener = EffectScene::FindViewer();
    // Decided once, when the event fires. A sound that is out of reach then is not started, even
    // if the player comes nearer later.
    if (!listener || event.names.empty() || listener->ToScene(position).Length() >= event.maxDistance)
        return;
    const std::string& name = event.names[std::size_t(RandomNumber()) % event.names.size()];
    manager->AddTask(new PlacedSound(name, position, event.maxDistance));
}
