#include "player/caller_face.h"

#include "engine/core/ini_cache.h"
#include "engine/render/render_target_scope.h"
#include "game/running_game.h"
#include "people/characters.h"
#include "people/phone.h"

#include <utility>

static constexpr float PictureTime = 1 / 20.0f; // seconds that one is shown: heads move slowly

void CallerFace::Load() {
    IniGetString(testModel, game.settingsPath, "Testing", "FaceModel");
    IniGetString(testAnimation, game.settingsPath, "Testing", "FaceAnimation");
}

void CallerFace::MoveMouth(const N5String& lips) {
    const N5String& heard = game.phone->GetVoiceFile();
    if (heard == voice)
        return;
    voice = heard;
    N5lsTimeLine* const mouth = head.GetTimeLine();
    if (mouth && heard.IsEmpty())
        mouth->Stop();
    else if (mouth)
        mouth->Load(GetTimeLineOf(heard), std::string(lips));
}

CallerFace::Look CallerFace::FindLook() const {
    const bool talks = game.phone && game.phone->GetLine() == Client::Line::Connected;
    const Character* const partner = talks ? game.phone->GetPartner() : nullptr;
    if (!partner)
        return {N5String(testModel), N5String(testAnimation), {}};
    const Look own{partner->GetHoloModel(), partner->GetHoloAnimation(), partner->persona.lipSync};
    return own.model.IsEmpty() ? Look{StrangerModel, StrangerAnimation, "LipSync\\face.mim"} : own;
}

// The game would halt for a moment if somebody were loaded, drawn and shown for the first time in one frame.
void CallerFace::Render(float time) {
    if (hologram)
        hologram->Keep();
    const auto [model, animation, lips] = FindLook();
    if (model != head.GetModel()) {
        head.SetModel(model);
        head.AddAnimation(animation);
        voice = ""; // the new head's mouth rests
        unseen = PictureTime;
        isReady = false;
        if (IDirect3DTexture9* const last = GetPicture()) { // nobody else wears his face
            const RenderTargetScope dark(*last);
            DevClear(ClearTarget, 0);
        }
        return;
    }
    if (model.IsEmpty())
        return hologram.reset();
    if (!std::exchange(isReady, true)) {
        head.Render(0);
        return;
    }
    MoveMouth(lips);
    unseen += time;
    if (unseen < PictureTime)
        return;
    IDirect3DTexture9* const picture = head.Render(std::exchange(unseen, 0.0f));
    if (!picture) // else he would wear the last caller's face
        return hologram.reset();
    if (!hologram)
        hologram = std::make_unique<Hologram>();
    constexpr N5mVector blue{0, 0.06f, 0.18f};
    hologram->Show(*picture, {blue, 80});
}
