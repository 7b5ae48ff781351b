#include "tests/interiors/talks.h"

#include <random>

namespace {

constexpr char People[] = R"(
    log = '';
    on event(e: 'type' => 'Dialog') { log = log + e.name + ' '; }
    on event(e: 'type' => 'Conference') { log = log + e.name + ' '; }
    talk = { '__default' => { 'text' => 'Hello.', 'answers' => { { 'name' => 'ask' }, { 'name' => 'secret' },
                                                               { 'name' => 'bye' } } },
             'ask' => { 'character' => 'Player', 'text' => 'Any work?', 'answers' => { { 'name' => 'yes' } } },
             'secret' => { 'hidden' => 1, 'text' => 'Psst.' },
             'yes' => { 'text' => 'Some.', 'sound' => 'some.wav',
                        'answers' => { 'event' => 'Offered', { 'name' => 'more' } } },
             'more' => { 'text' => 'Will you?', 'answers' => { { 'name' => 'take' }, { 'name' => 'bye' } } },
             'take' => { 'character' => 'Player', 'text' => 'Gladly.',
                         'answers' => { 'method' => 'hangup', 'event' => 'Taken' } },
             'bye' => { 'character' => 'Player', 'text' => 'Bye.' } };
    with (scenario.addCharacter('Mara')) { phone = 'MARA'; dialog = 'talk'; }
    with (scenario.addCharacter('Tovi')) { phone = 'TOVI'; phrases = { 'hi' => { { 'Hi, %0.' } } }; }
)";

class Calls : public Talks {
protected:
    void SetUp() override {
        Talks::SetUp();
        Run(People);
    }
};

TEST_F(Calls, AnAnswerLeadsThroughTheDialogToTheMission) {
    Run("scenario.Mara.dial(scenario.Player);");
    Pass(0.2);
    ASSERT_EQ(Phone().GetLine(), Client::Line::Called);
    EXPECT_EQ(Phone().GetPartnerName(), "Mara");
    Phone().TakeKey();
    Pass(0.2);
    EXPECT_EQ(LastLine(), "Hello.");
    ASSERT_EQ(Phone().answers.size(), 2u); // one is hidden
    EXPECT_EQ(Phone().answers[0], "Any work?");
    EXPECT_EQ(Get("scenario.inDialog()"), "1");
    EXPECT_TRUE(Phone().TakeDigit(1));
    Pass(0.5);
    EXPECT_EQ(LastLine(), "Will you?");
    EXPECT_EQ(Get("log"), "Offered ");
    Phone().TakeDigit(1);
    Pass(0.2);
    EXPECT_EQ(Get("log"), "Offered Taken ");
    EXPECT_EQ(Phone().GetLine(), Client::Line::Idle);
    EXPECT_EQ(Get("scenario.inDialog()"), "0");
}

} // namespace
