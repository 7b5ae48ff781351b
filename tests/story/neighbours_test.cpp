/*
 * Checks a neighbour's call from both ends: he rings when the player stops near by, stays silent
 * afterwards, and answers when he is called himself. The phone book follows the distance, with his
 * entry there at 900 and gone at 9000.
 */
#include "people/phone.h"
#include "tests/story/reader.h"

// Who lives where the player can stop: he calls, once, and can be called from near by.
TEST(Story, HasNeighboursWhoCallWhoeverStays) {
    PlayStory([](Player& player, Reader& reader) {
        // The first job's call is awaited and ended, so that the next one that may be answered is
        // the neighbour's.
        player.WaitUntil([&] { return reader.game.phone->MayBeAnswered(); }, 60); // the harbour's first job
        reader.Run("scenario.Mara.hangUp(); scenario.playerShip.godsMode = 1;"
                   "scenario.findObject('Intruder').delete();");
        reader.Begin("OpenWorld", "Free flight");
        reader.StepBy(0.1f);
        const auto isListed = [&] {
            return std::ranges::count(reader.game.phone->GetPhoneBook(), N5String("Free Port")) > 0;
        };
        const auto stopAt = [&](int metres) {
            reader.Run("scenario.playerShip.stop(); scenario.playerShip.position ="
                       " beside(scenario.findObject('Free Port'), 0, " +
                       std::to_string(metres) + ", 0);");
        };
        stopAt(900);
        player.WaitUntil([&] { return reader.game.phone->MayBeAnswered(); }, 60);
        EXPECT_EQ(reader.game.phone->GetPartnerName(), "Benno");
        EXPECT_TRUE(isListed());
        reader.game.phone->HangUp();
        // Time passes quickly with the ship still in place. An idle line at the end shows that
        // staying on doesn't make him ring again, while his number still works.
        reader.game.framesToSkip = 300;
        player.Wait(300);
        EXPECT_EQ(reader.game.phone->GetLine(), Client::Line::Idle) << "he has said it";
        reader.game.phone->Call("Free Port");
        player.WaitUntil([&] { return !reader.game.phone->GetConversation().empty(); });
        EXPECT_TRUE(reader.game.phone->GetConversation().back().text.View().starts_with("Still Benno"))
            << std::string(reader.game.phone->GetConversation().back().text);
        reader.game.phone->HangUp();
        stopAt(9000);
        player.WaitUntil([&] { return !isListed(); }, 60);
    });
}
