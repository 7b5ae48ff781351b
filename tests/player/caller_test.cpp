/*
 * Puts characters on the player's phone and reads back the picture that the cockpit draws of them.
 * Call makes somebody the partner, Pass renders frames of a twentieth of a second, and Watch
 * measures how much the mouth moves over twenty of them. The fixture builds exchange, people and
 * phone on top of Stage for each test.
 */
#include "engine/script/table.h"
#include "people/character.h"
#include "people/characters.h"
#include "people/phone.h"
#include "tests/effects/stage.h"

#include <optional>

namespace {

// Who is on the phone, as the cockpit shows him.
class Callers : public Stage {
protected:
    // Stage comes first here and last in TearDown, because game is used in between.
    void SetUp() override {
        Stage::SetUp();
        for (const char* name : {"Anim", "LipSync"})
            LinkContent(name);
        game->exchange = std::make_unique<ATS>();
        people.emplace(*game);
        game->phone = std::make_unique<PlayerClient>(*game, *people);
        game->exchange->AddClient(*game->phone);
    }
    void TearDown() override {
        people.reset();
        game->phone.reset();
        game->exchange.reset();
        Stage::TearDown();
    }

    // Without a face he is a stranger.
    void Call(const char* name, const std::string& face) {
        game->phone->HangUp();
        Character& caller = people->Add(name);
        caller.persona.lipSync = face.empty() ? "" : "LipSync\\face.mim";
        caller.holoModels = N5cHandle::New<N5cTable>();
        caller.holoModels.Member("0").Set(face.c_str());
        caller.ResumeCall(people->GetPlayer(), {});
        ASSERT_EQ(game->phone->GetPartner(), &caller);
    }
    void Pass(int frames) {
        for (int i = 0; i < frames; ++i) {
            DevBeginScene();
            ship->caller.Render(0.05f);
            DevEndScene();
        }
    }

    // How much the light of his mouth changes within a second.
    double Watch() {
        double least = 255, most = 0;
        for (int frame = 0; frame < 20; ++frame) {
            Pass(1);
            const Picture face = ReadPicture(DevGetDevice(), ship->caller.GetPicture());
            double light = 0;
            for (UINT y = 68; y < 92; ++y) // the first row is his chest
                for (UINT x = 88; x < 132; ++x)
                    light += (face.At(x, y) >> 8 & 255) / (24.0 * 44);
            least = std::min(least, light);
            most = std::max(most, light);
        }
        return most - least;
    }

    // Optional because it needs the game, which is there only after Stage::SetUp.
    std::optional<CharactersEnum> people;
};

constexpr char Mara[] = "Models\\People\\Mara.n5t";

} // namespace

// Whoever was cut off says the same once more.
TEST_F(Callers, SpeakEachTimeTheyCall) {
    for (const char* const face : {Mara, ""}) {
        SCOPED_TRACE(face);
        Call("Mara", face);
        Pass(4);
        // The speechless face is the measure: if its light changes by 0.4, a speaking one must
        // exceed 2.
        const double silent = Watch();
        for (int call = 0; call < 2; ++call) {
            game->phone->HangUp();
            // Call hangs up as well, but only this frame is drawn with nobody on the phone. The
            // second round then repeats the same message.
            Pass(1);
            Call("Mara", face);
            game->phone->OnVoiceMessage("Sound\\Harbour\\Dialog1.wav");
            Pass(4);
            EXPECT_GT(Watch(), 5 * silent) << call;
        }
    }
}

TEST_F(Callers, DontWearTheFaceOfTheLastOne) {
    Call("Mara", Mara);
    Pass(5);
    ASSERT_TRUE(ship->caller.GetPicture());
    Call("Stranger", "");
    // The point lies in the middle of the mouth. It must be black, apart from alpha, for three
    // frames and lit after five more, so the previous face can't shine through meanwhile.
    for (int frame = 0; frame < 3; ++frame) { // his name stands there already
        Pass(1);
        EXPECT_EQ(ReadPicture(DevGetDevice(), ship->caller.GetPicture()).At(110, 80) & 0xFFFFFF, 0u) << frame;
    }
    Pass(5);
    EXPECT_NE(ReadPicture(DevGetDevice(), ship->caller.GetPicture()).At(110, 80) & 0xFFFFFF, 0u);
    Call("Nobody", "Models\\People\\Nobody.n5t");
    Pass(5);
    // The stranger was visible just before; for this model no picture at all may remain.
    EXPECT_FALSE(ship->caller.GetPicture());
}
