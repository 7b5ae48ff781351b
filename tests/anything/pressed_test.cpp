#include "tests/anything/toddler.h"

namespace {

void PlayRound(Player& player, const Scene& scene, unsigned seed) {
    Pilot pilot(player);
    pilot.StartNewGame();
    scene.begin(player);
    player.Wait(5);
    Toddler(player, seed).Play(400);
    if (pilot.Game().inGame)
        ExpectControls(player);
}

} // namespace

// Whatever is pressed in whatever scene, nothing crashes or complains, and afterwards the ship can be flown.
// TARN_ROUNDS=60 plays for half an hour.
TEST(Anything, MayBePressed) {
    const Boxes boxes;
    PlayRounds([](int round, const Scene& scene) {
        PlayToTheEnd([&](Player& player) { PlayRound(player, scene, unsigned(round)); });
    });
    EXPECT_EQ(boxes.said, "");
}
