/*
 * Starts an explosion from the settings and keeps it going. The constructor reads a Description
 * and gives the flash, ring, pieces and first parts to the game, where they go on by themselves;
 * Update then moves the sound and lets Burst add the parts still to come. A scenario is handed to
 * another task, and this one ends at once. Otherwise the object stays until no parts are left and
 * ten seconds are over, and with it the sound that it owns.
 */
#include "effects/mega_explosion.h"

#include "effects/effect_scene.h"
#include "effects/explosion_billboards.h"
#include "effects/explosion_ring.h"
#include "effects/explosion_scenario.h"
#include "effects/explosion_smoke.h"
#include "effects/land_explosion.h"
#include "engine/application/application.h"
#include "engine/core/ini_cache.h"
#include "engine/sound/sound_buffer.h"

#include <algorithm>

namespace {

constexpr unsigned OverLand = 3; // the kind that sends up smoke, when the settings describe it
constexpr float PartLifetime = 4, RingLifetime = 4, Lifetime = 10; // seconds
constexpr int PartsInBurst = 3, MostPieces = 200;
constexpr float SoundReach = 20000, SilentFrom = 17000; // metres

} // namespace

// Lives only during the constructor, as file and section are references to the caller's strings.
// Keys are put together: kind 1 and "texture" give effect1texture.
struct MegaExplosion::Description {
    Description(const std::string& file, const std::string& section, unsigned kind)
        : file(file)
        , section(section)
        , prefix("effect" + std::to_string(kind)) {}

    std::string Text(const std::string& key) const { return IniGetText(file, section, prefix + key); }
    float Number(const char* key, float value) const {
        IniGetFloat(value, file, section, prefix + key);
        return value;
    }
    // Held between 0 and 200, so that no number in the settings can flood the game with pieces.
    int Count(const char* key, int count) const {
        IniGetInt(count, file, section, prefix + key);
        return std::clamp(count, 0, MostPieces);
    }

    const std::string &file, &section;
    const std::string prefix;
};

void MegaExplosion::Start(N5aApplication& game, const TVector<double>& position, float scale,
                          const N5mVector& velocity, unsigned kind, bool localSpace) {
    game.AddTask(
        new MegaExplosion(game, game.settingsPath, "Explosion", position, scale, velocity, kind, localSpace));
}

MegaExplosion::MegaExplosion(N5aApplication& game, const std::string& file, const std::string& section,
                             const TVector<double>& position, float scale, const N5mVector& velocity,
                             unsigned kind, bool localSpace)
    : N5aTask("MegaExplosion", 1, 1)
    , game(game)
    , position(position)
    , velocity(velocity)
    , scale(std::max(0.0f, scale))
    , localSpace(localSpace) {
    if (EffectScene* scene = EffectScene::Get(); scene && !localSpace)
        scene->ShakeView(position, scale);

    const Description description(file, section, kind);
    const std::string type = description.Text("Type");
    // The scenario takes over the whole explosion, so nothing below may run for it.
    if (type == "scenario") {
        game.AddTask(new ExplosionScenario(file, section, description.prefix, position, scale, localSpace));
        flags |= Deleting;
        return;
    }
    // This kind leaves partsToCome at 0, so Update never calls Burst, which would find no textures
    // to choose from.
    if (type == "lineup") {
        Show(new MegaExplosionLinedup(
            MegaExplosionLinedup::ReadLayers(file, section, description.prefix, scale), position, 10));
    } else {
        ShowParts(description);
    }
    StartSound(description);
    ShowPieces(description);
    ShowFlash(description);
    if (kind == OverLand && !localSpace)
        ShowSmokeOverLand();
    burstCountdown = RandomFraction() * 0.3f;
    ShowRing(description);
}

MegaExplosion::~MegaExplosion() = default;

// ---- What it shows

void MegaExplosion::Show(ExplosionElement* element) { element->AddTo(game, localSpace); }

void MegaExplosion::ShowParts(const Description& description) {
    partsToCome = description.Count("ConsiquentExplosions", 0);
    textures.push_back(description.Text("texture"));
    // After the unnumbered texture the size is 1, so the search goes on with texture1 and texture2
    // and ends at the first gap.
    for (;;) {
        std::string texture = description.Text("texture" + std::to_string(textures.size()));
        if (texture.empty())
            break;
        textures.push_back(std::move(texture));
    }
    colourTexture = description.Text("colorTexture");
    for (int i = description.Count("partNumber", 10); i > 0; --i)
        ShowPart(0, 10);
}

void MegaExplosion::ShowPart(float start, std::uint32_t priority) {
    const TVector<double> place = position + Widen(SignedRandomVector() * (scale / 3));
    // The size divides here, so textures must not be empty; ShowParts puts in the first one
    // whatever its name.
    const std::string& texture = textures[std::size_t(RandomNumber()) % textures.size()];
    Show(new MegaExplosionPart(texture.c_str(), colourTexture.c_str(), place, scale, start, priority,
                               PartLifetime));
}

void MegaExplosion::ShowPieces(const Description& description) {
    const int count =
        localSpace ? 0 : description.Count("Particles", 0); // their smoke stands in the location
    if (count <= 0)
        return;
    IDirect3DTexture9* texture = LoadEffectTexture(description.Text("ParticleTexture").c_str());
    for (int i = 0; i < count; ++i) {
        const N5mVector away = SignedRandomVector() * (0.3f * scale);
        game.AddTask(new ExplosionParticle(position, away, texture, scale / (19 + 5 * RandomFraction())));
    }
}

void MegaExplosion::ShowFlash(const Description& description) {
    const std::string texture = description.Text("flashtexture");
    if (texture.empty())
        return;
    // The size counts in scales: 20 at a scale of 40 gives 800.
    const float size = description.Number("flashsize", 20), time = description.Number("flashtime", 2.2f);
    Show(new MegaExplosionFlash(texture.c_str(), position, size * scale, time));
}

void MegaExplosion::ShowRing(const Description& description) {
    const float radius = description.Number("RingRadius", 0);
    if (radius == 0)
        return;
    const std::string texture = description.Text("RingTexture");
    // Chosen once, outside the loop, so that both halves share an axis and make one ring.
    const N5mVector axis = Normalized({RandomFraction(), RandomFraction(), RandomFraction()});
    for (const ExplosionRing::Half half : {ExplosionRing::Front, ExplosionRing::Back})
        Show(new ExplosionRing(texture.c_str(), position, radius * scale, half, axis, RingLifetime));
}

void MegaExplosion::ShowSmokeOverLand() {
    const EffectScene* scene = EffectScene::Get();
    // Without a scene the place counts as airless, and no smoke is made.
    game.AddTask(new LandExplosion(position, scene && scene->IsInAir(position)));
}

// The centre goes on with what exploded, a sixth of its size at most each time.
void MegaExplosion::Burst() {
    TVector<double> way = Widen(velocity) * sinceBurst;
    // At scale 60 a step ends at 10 metres: 100 metres a second for 0.2 seconds would be 20 and is
    // halved. A length of 0 does not pass the test, so it never divides.
    if (const double length = way.Length(); length > scale / 6)
        way *= scale / 6 / length;
    position += way;
    for (int i = 0; i < PartsInBurst; ++i)
        ShowPart(age * 0.5f, 9);
    // Ten parts to come take four bursts, 10, 7, 4, 1, -2, and give twelve; the count may end
    // below 0.
    partsToCome -= PartsInBurst;
    // Added, not set, so that the time by which this burst came late is taken off the next wait.
    burstCountdown += RandomFraction() * 0.3f;
    sinceBurst = 0;
}

// ---- What is heard

void MegaExplosion::StartSound(const Description& description) {
    const std::string file = description.Text("sound");
    // Decided once: what starts 20000 metres away or farther stays silent even when the viewer
    // comes nearer.
    const auto listener = EffectScene::FindViewer();
    if (file.empty() || localSpace || !listener || listener->ToScene(position).Length() >= SoundReach)
        return;
    sound = std::make_unique<N5sSoundBuffer>(SoundParameters{file, SOUND_EFFECTS, SOUND_3D | SOUND_POOLED});
    N5sSound3D place(*sound);
    place.SetMinDistance(1000, N5sSound3D::Deferred);
    place.SetMaxDistance(SoundReach, N5sSound3D::Deferred);
    // Placed before Play, so that its first moment already comes from the right side.
    PlaceSound(N5sSound3D::AtOnce);
    sound->VaryPitch();
    sound->Play();
}

void MegaExplosion::PlaceSound(int apply) {
    const auto listener = EffectScene::FindViewer();
    if (!listener)
        return;
    const N5mVector place = listener->ToScene(position);
    // The explosion counts as standing still, so to the listener it moves against the listener's
    // own velocity, turned into the listener's axes.
    N5mVector away = -listener->velocity;
    away.TransformDirection(away, listener->turn);
    N5sSound3D heard(*sound);
    heard.SetPosition(place.x, place.y, place.z, apply);
    heard.SetVelocity(away.x, away.y, away.z, apply);
    // Half at 8500 metres, 0 from 17000 on. A sound begun between there and 20000 metres can still
    // be heard once the viewer comes nearer.
    sound->SetVolume(std::max(0.0f, 1 - place.Length() / SilentFrom));
}

void MegaExplosion::Update() {
    if (sound)
        PlaceSound(N5sSound3D::Deferred);
    age += game.clock.frameTime;
    sinceBurst += game.clock.frameTime;
    burstCountdown -= game.clock.frameTime;
    if (partsToCome > 0 && burstCountdown < 0)
        Burst();
    // Parts still to come keep the task alive beyond Lifetime.
    if (partsToCome <= 0 && age > Lifetime)
        flags |= Deleting;
}
