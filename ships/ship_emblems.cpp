/*
 * Keeps the pictures of a ship's record on its model. Binding a model builds fresh nodes and marks
 * the pictures as pending, and the next Update puts them on. Without a model there is no set of
 * emblems, and the other methods do nothing.
 */
#include "ships/ship_emblems.h"

#include "objects/game_scene.h"
#include "ships/emblem_pictures.h"
#include "ships/ship_parts.h"
#include "world/ship.h"

#include <mutex>

void ShipEmblems::BindModel(N5tNode* model) {
    emblems.reset();
    ResourceCache* const textures = ship.GetModelStore();
    if (!model || !textures)
        return;
    emblems.emplace(*textures);
    emblems->BuildNodes(*model);
    arePending = true;
}

void ShipEmblems::Update() {
    if (arePending)
        PutOn();
}

void ShipEmblems::PutOn() {
    // Cleared even if there is no record yet; Update then won't try again until a model is bound
    // anew.
    arePending = false;
    const dmShip* const record = ship.GetShipRecord();
    if (!record || !emblems)
        return;
    for (std::uint32_t i = 0; i < record->Emblems.Count(); ++i)
        PutOn(record->Emblems[i]);
}

// Several pictures in one place are composed, a number of its digits for instance.
void WearEmblem(GameScene& game, Emblems& emblems, Emblems::Row row, int place, float part,
                const EmblemPictures& pictures) {
    const auto& [files, bumps, widths] = pictures;
    const auto column = static_cast<unsigned>(place);
    if (files.empty())
        return;
    // A single picture takes the part that it is given; composed ones are laid out by their widths
    // instead.
    if (files.size() == 1)
        return emblems.SetEmblem(row, column, part, files[0], bumps[0]);
    // Declared before the scene begins, so the lock is held until after DevEndScene.
    const std::lock_guard lock(game.loadingLock);
    DevBeginScene();
    emblems.BuildEmblem(row, column, files, bumps, widths);
    DevEndScene();
}

void ShipEmblems::PutOn(const dmShipEmblem& emblem) {
    if (!emblems)
        return;
    EmblemPictures pictures;
    Emblems::Row row = Emblems::InSigns;
    for (std::uint32_t i = 0; i < emblem.emblems.Count(); ++i)
        if (const dmShipInfo::EmblemHandle& picture = emblem.emblems[i]) {
            // The first picture that exists decides the row for all; empty handles are skipped. If
            // none exists, the place stays as it was.
            if (pictures.files.empty())
                row = Emblems::Row(picture->group);
            pictures.files.emplace_back(picture->File.View());
            pictures.bumps.emplace_back(picture->Bump.View());
            pictures.widths.push_back(picture->Width);
        }
    WearEmblem(ship.game, *emblems, row, emblem.Place, emblem.Number, pictures);
}

// Group and place must be the numbers under which PutOn has set it: the picture's group and the
// emblem's Place.
void ShipEmblems::TakeOff(int group, int place) {
    if (emblems)
        emblems->ReleaseEmblem(Emblems::Row(group), static_cast<unsigned>(place));
}

void ShipEmblems::Prepare() {
    if (emblems)
        emblems->PrepareNodes(ship.IsPlayer());
}

void ShipEmblems::Restore() {
    if (emblems)
        emblems->RestoreNodes(ship.IsPlayer());
}

void UpdateAllShipEmblems() {
    for (DynamicShip* object : AllCollection<DynamicShip>::Array)
        if (auto* ship = dynamic_cast<Ship*>(object); ship && ship->IsLoaded())
            ship->GetParts().emblems.PutOn();
}
