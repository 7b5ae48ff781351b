#include "weaponry/shot_sounds.h"

#include "app/game_app.h"
#include "effects/effect_scene.h"
#include "engine/sound/sound_system.h"
#include "objects/flight/dynamic_ship.h"

#include <algorithm>

ShotSounds::~ShotSounds() {
    if (sounds)
        pool->Release(sounds, list);
}

void ShotSounds::Load(const StaticObject& owner, const N5String& file, int count) {
    const GameApp* game = GameApp::Get();
    if (sounds || file.IsEmpty() || !N5sSystem::Get() || !game || !game->soundPool)
        return;
    const auto* ship = dynamic_cast<const DynamicShip*>(&owner);
    pool = game->soundPool.get();
    list = ship && ship->IsPlayer() ? 1 : 0;
    sounds = pool->Acquire({std::string(file), count, SOUND_EFFECTS, list, SOUND_PAN});
}

void ShotSounds::Play(const TVector<double>& place) const {
    constexpr float full = 50, silence = 1500; // metres
    const auto listener = EffectScene::FindViewer();
    if (!sounds || !listener)
        return;
    const N5mVector heard = listener->ToScene(place);
    const float away = heard.Length();
    SoundBuffersPoolObject::Element* sound = away < silence ? sounds->FindIdle() : nullptr;
    if (!sound)
        return;
    sound->buffer->SetVolume(1 - std::max(away - full, 0.0f) / (silence - full));
    sound->buffer->SetPan(away > 0.01f ? 0.1f * heard.x / away : 0);
    sound->buffer->Rewind();
    sound->buffer->Play();
}
