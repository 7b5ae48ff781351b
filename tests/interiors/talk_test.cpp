/*
 * Plays telephone calls between scripted people and the player, then checks what the phone, the
 * script's log and the exchange show. A test starts a call from a script or from the phone, lets
 * frames go by with Pass, presses keys through Phone(), and reads the line's state, the last words
 * and the offered answers. The seconds given to Pass are part of what is tested, since reading
 * times, ringing and repeated calls depend on them. Tests of saved games write the mission as
 * script text and run it through Load in a machine that was emptied.
 */
#include "engine/script/exception.h"
#include "engine/script/stdlib.h"
#include "engine/script/vectors.h"
#include "people/direct_phone.h"
#include "tests/interiors/talks.h"

#include <algorithm>
#include <random>
#include <set>

namespace {

// Running this again sets log back to '', so a loaded game or the next pass of a loop starts with
// an empty record. Both handlers add the event's name and a space: 'Offered' and then 'Taken' give
// 'Offered Taken '. An 'answers' table mixes unnamed entries, the ways on, with named keys such as
// 'event'. '__default' lists three answers, but 'secret' is hidden, so two are offered, which is
// the count TalkTo expects unless it is told another.
constexpr char Cast[] = R"(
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
    deal = { '__default' => { 'text' => 'Take it?', 'answers' => { { 'name' => 'yes' }, { 'name' => 'no' } } },
             'yes' => { 'character' => 'Player', 'text' => 'Yes.', 'answers' => { { 'name' => 'done' } } },
             'done' => { 'text' => 'It is on board.', 'answers' => { 'method' => 'hangup', 'event' => 'Given' } },
             'no' => { 'character' => 'Player', 'text' => 'No.' } };
    with (scenario.addCharacter('Mara')) { phone = 'MARA'; dialog = 'talk'; }
    with (scenario.addCharacter('Tovi')) { phone = 'TOVI'; phrases = { 'hi' => { { 'Hi, %0.' } } }; }
)";

class Calls : public Talks {
protected:
    // The base goes first, because the cast needs the mission and its script library.
    void SetUp() override {
        Talks::SetUp();
        Run(Cast);
    }
    // The order matters. The mission, phone and exchange go before the machine is cleared, both
    // libraries are registered before new scripts use them, and the cast runs before the saved
    // text, so that the saved state has the last word. What the save doesn't hold falls back to
    // the cast: log is '' again, whatever was in it.
    void Load(const std::string& saved) {
        End();
        game.vm->Clear();
        RegisterStdlib(*game.vm);
        RegisterVectorsLibrary(*game.vm);
        Begin();
        Run(Cast); // as the mission's files do
        Run(saved);
    }
    // The named person calls the player, who picks up after two frames and gets twelve more for
    // the question to come. If somebody else rang first, the key picks up that call instead. A
    // failed ASSERT leaves this helper but not the test that called it.
    void TalkTo(const char* name, std::size_t answers = 2) { // up to the first choice
        Run(std::string("scenario.") + name + ".dial(scenario.Player);");
        Pass(0.1);
        Phone().TakeKey();
        Pass(0.6);
        ASSERT_EQ(Phone().GetAnswers().size(), answers);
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
    ASSERT_EQ(Phone().GetAnswers().size(), 2u); // one is hidden
    EXPECT_EQ(Phone().GetAnswers()[0], "Any work?");
    EXPECT_EQ(Get("scenario.inDialog()"), "1");
    // True means that the key was used up, not that an answer was chosen: both answers are still
    // offered. Eight frames later the same digit does choose.
    EXPECT_TRUE(Phone().TakeDigit(1));
    EXPECT_EQ(Phone().GetAnswers().size(), 2u) << "nobody has read them yet";
    Pass(0.4);
    EXPECT_TRUE(Phone().TakeDigit(1));
    // One second leads through 'Any work?', 'Some.' with its event 'Offered', and on to the
    // question 'Will you?', where the next choice is.
    Pass(1);
    EXPECT_EQ(LastLine(), "Will you?");
    EXPECT_EQ(Get("log"), "Offered ");
    ASSERT_EQ(Phone().GetAnswers()[1], "Bye.");
    // "Bye." had digit 2 at the first question and keeps it here. Digit 1 belonged to "Any work?",
    // which was just chosen, so it stays unassigned and "Gladly." gets another one. That is why
    // the test asks for the digit of answer 0 below instead of assuming it.
    EXPECT_EQ(Phone().GetDigit(1), 2) << "as before";
    EXPECT_FALSE(Phone().TakeDigit(1)) << "nobody asks that twice by accident";
    Phone().TakeDigit(Phone().GetDigit(0));
    Pass(0.2);
    EXPECT_EQ(Get("log"), "Offered Taken ");
    EXPECT_EQ(Phone().GetLine(), Client::Line::Idle);
    EXPECT_EQ(Get("scenario.inDialog()"), "0");
}

// A question stays on offer while a line marked 'once' behind it is still unsaid. Four lines lead
// back to the same list, so its size shows what has been used up.
TEST_F(Calls, OfferAQuestionUntilEverythingToItIsSaid) {
    Run(R"(all = { { 'name' => 'why' }, { 'name' => 'tell' }, { 'name' => 'hat' }, { 'name' => 'bye' } };
        scenario.Mara.dialog = {
            '__default' => { 'text' => 'Hello.', 'answers' => all },
            'why' => { 'character' => 'Player', 'text' => 'Why?', 'answers' => { { 'name' => 'so' } } },
            'so' => { 'once' => 1, 'text' => 'So.', 'answers' => all },
            'tell' => { 'character' => 'Player', 'text' => 'Tell me.',
                        'answers' => { 'method' => 'random', { 'name' => 'one', 'probability' => 0.5 },
                                                             { 'name' => 'two', 'probability' => 0.5 } } },
            'one' => { 'once' => 1, 'text' => 'One.', 'answers' => all },
            'two' => { 'once' => 1, 'text' => 'Two.', 'answers' => all },
            'hat' => { 'character' => 'Player', 'once' => 1, 'text' => 'Nice hat.',
                       'answers' => { { 'name' => 'thanks' } } },
            'thanks' => { 'text' => 'Yes.', 'answers' => all },
            'bye' => { 'character' => 'Player', 'text' => 'Bye.' } };)");
    TalkTo("Mara", 4);
    std::set<std::string> heard;
    // These are the answers left after "Tell me." was asked once and twice. The first time 'one'
    // or 'two' is drawn and the other remains, so all four stay. The second time the draw must
    // give the other one, and then "Tell me." goes and three stay.
    for (const std::size_t left : {4u, 3u}) {
        const std::vector<N5String> answers = Phone().GetAnswers();
        const auto question = std::ranges::find(answers, N5String("Tell me."));
        ASSERT_NE(question, answers.end());
        Phone().SelectAnswer(static_cast<int>(question - answers.begin()));
        Pass(1);
        heard.insert(LastLine());
        ASSERT_EQ(Phone().GetAnswers().size(), left);
        EXPECT_EQ(Phone().GetAnswers()[0], "Why?") << "nobody has asked it yet";
    }
    EXPECT_EQ(heard, (std::set<std::string>{"One.", "Two."}));
    // The list is now "Why?", "Nice hat.", "Bye.", so index 1 praises the hat. Here the question
    // itself is marked 'once', and having said it leaves "Why?" and "Bye.".
    Phone().SelectAnswer(1);
    Pass(1);
    EXPECT_EQ(LastLine(), "Yes.");
    EXPECT_EQ(Phone().GetAnswers().size(), 2u) << "he has praised it already";
}

// Whoever has heard somebody's first words needn't hear them again, also in a loaded game.
TEST_F(Calls, BeginWithOtherWordsTheNextTime) {
    // Makes one whole call and returns what was being said after the given seconds. The line is
    // copied before digit 0 hangs up, and the second after that lets the call end before the next
    // one starts.
    const auto listen = [&](double seconds) {
        Run("scenario.Mara.dial(scenario.Player);");
        Pass(0.1);
        Phone().TakeKey();
        Pass(seconds);
        const std::string line = LastLine();
        Phone().TakeDigit(0);
        Pass(1);
        return line;
    };
    const std::string give = "scenario.Mara.dialog = 'tale';";
    Run("tale = { '__default' => { 'text' => 'Hello, I am Mara Venn.' }, '__again' => { 'text' => 'Yes?' } "
        "};" +
        give);
    // Four frames are too short to read the greeting, so this call must not count as heard, and
    // the next one begins with '__default' again.
    listen(0.2);
    EXPECT_EQ(listen(0.2), "Hello, I am Mara Venn.") << "he hung up before he could read it";
    Run("scenario.Mara.dial(scenario.Player);");
    Pass(0.1);
    Phone().TakeKey();
    // Twenty seconds are enough to read the greeting to its end. From here on '__again' is used.
    Pass(20);
    EXPECT_EQ(listen(0.2), "Yes?");
    const std::string saved = Save();
    // The table gets another '__default' text than before, so the last check can tell the new
    // greeting from the old one. The saved text must carry the fact that Mara was heard, since the
    // table itself doesn't.
    Load("tale = { '__default' => { 'text' => 'Hello.' }, '__again' => { 'text' => 'Yes?' } };" + saved);
    EXPECT_EQ(listen(0.2), "Yes?");
    // Assigning a dialog forgets that she was heard, even if the name is the same as before.
    Run(give);
    EXPECT_EQ(listen(0.2), "Hello.") << "it is a new one";
}

// What the player has agreed to holds, also when he doesn't wait for the other one's last words.
TEST_F(Calls, KeepTheirWordWhenHeHangsUp) {
    // Returns the log two frames after hanging up, which is time enough for an event that hanging
    // up sets off.
    const auto hangUp = [&] {
        Phone().TakeDigit(0);
        Pass(0.1);
        return Get("log");
    };
    Run("scenario.Mara.dialog = 'deal';");
    TalkTo("Mara");
    EXPECT_EQ(hangUp(), "") << "he hasn't answered";
    TalkTo("Mara");
    // Digit 1 is 'yes', which leads to 'done'. Its event 'Given' belongs to what follows the line,
    // so after six frames the line is being said and nothing has been logged yet.
    Phone().TakeDigit(1);
    Pass(0.3);
    EXPECT_EQ(LastLine(), "It is on board.");
    const std::string saved = Save();
    EXPECT_EQ(hangUp(), "Given ");
    // Loading empties the log, so the second 'Given ' comes from the restored call. The game was
    // saved before the event, and hanging up must set it off there as well.
    Load(saved);
    Pass(2); // she calls again
    EXPECT_EQ(LastLine(), "It is on board.");
    EXPECT_EQ(hangUp(), "Given ");
}

// Works on the phone alone, without a call. Nine answers take digits 1 to 9, and choosing the
// first uses digit 1. The single answers offered afterwards get 2, 3 and 4, though 1 is free
// again: a used digit goes behind those that were used longer ago or not at all.
TEST_F(Calls, GiveAUsedDigitAwayAsLateAsTheyCan) {
    Phone().OfferAnswers({"a", "b", "c", "d", "e", "f", "g", "h", "i"}); // there are no more digits
    Phone().SelectAnswer(0);
    for (int digit = 2; digit <= 4; ++digit) {
        Phone().OfferAnswers({"new" + std::to_string(digit)});
        EXPECT_EQ(Phone().GetDigit(0), digit) << "whoever pressed the one before twice agreed to this";
    }
}

TEST_F(Calls, TakeAnswersAsSoonAsTheyCanBeRead) {
    Phone().OfferAnswers({"Yes.", "No."});
    Pass(0.2);
    EXPECT_TRUE(Phone().MayBeAnswered());
    // The two halves wait for the same 0.2 seconds and differ in this key alone. A key pressed
    // shortly before new answers come makes them wait longer, so that a second press doesn't
    // choose one unread.
    Phone().TakeKey();
    Phone().OfferAnswers({"Never.", "Always."});
    Pass(0.2);
    EXPECT_FALSE(Phone().MayBeAnswered()) << "that key was meant for what came before them";
}

// Tovi has phrases but no dialog, so he doesn't pick up. The phone must still be calling after
// three seconds and have given up after eight; the exact limit is left open. Mara has a dialog and
// picks up within ten.
TEST_F(Calls, EndByThemselvesWhenNobodyAnswers) {
    Phone().Call("TOVI"); // he has nothing to say
    Pass(3);
    EXPECT_EQ(Phone().GetLine(), Client::Line::Calling);
    Pass(5);
    EXPECT_EQ(Phone().GetLine(), Client::Line::Idle);
    Phone().Call("MARA");
    Pass(10);
    EXPECT_EQ(Phone().GetLine(), Client::Line::Connected);
}

// Whatever ends a talk, the phone is free again and the next talk begins as the first did.
TEST_F(Calls, EndWithEitherSideAndWithWhoeverGoes) {
    // The empty text stands for the player, who hangs up himself with digit 0.
    for (const char* end : {"", "scenario.Mara.hangUp();", "scenario.Mara.delete();",
                            "scenario.deleteCharacter('Mara');", "scenario.Mara.phone = 'GONE';"}) {
        // The pass before may have deleted Mara or changed her number, so the cast is made anew.
        // If the earlier talk had left something behind, TalkTo would fail here.
        Run(Cast);
        TalkTo("Mara");
        Run("h = scenario.Mara;");
        *end ? Run(end) : void(Phone().TakeDigit(0));
        Pass(0.1);
        // A changed number isn't expected to end the talk at once. The player hangs up instead, so
        // that the line is free for what follows.
        if (std::string_view(end).find("phone") == std::string_view::npos) {
            EXPECT_EQ(Phone().GetLine(), Client::Line::Idle) << end;
            EXPECT_TRUE(Phone().GetAnswers().empty()) << end;
            EXPECT_EQ(Get("scenario.inDialog()"), "0") << end;
        } else {
            Phone().HangUp();
        }
    }
    Run("scenario.Mara.delete();");
    // The last pass left Mara alive, so h still named her until the line above. A variable that
    // held a deleted person tests as empty, and reading a member through it throws. Run catches
    // parser errors alone, which lets this exception through.
    EXPECT_EQ(Get("!h"), "1");
    EXPECT_THROW(Run("x = h.name;"), N5cException);
}

TEST_F(Calls, BusyLinesAreCalledAgainUntilSomebodyAnswers) {
    // Tovi dials first, so the key pressed in TalkTo("Mara") picks up his call. The helper's count
    // still fits, because he was given the same dialog.
    Run("scenario.Tovi.dialog = 'talk'; scenario.Tovi.dial('PLAYER');");
    TalkTo("Mara"); // Tovi was first
    EXPECT_EQ(Phone().GetPartnerName(), "Tovi");
    Phone().Call("MARA"); // whoever calls leaves the talk that he was in
    Pass(0.1);
    EXPECT_EQ(Phone().GetPartnerName(), "Mara");
    EXPECT_FALSE(Person("Tovi").IsTalking());
    Phone().HangUp();
    Phone().Call("NOBODY");
    EXPECT_EQ(Phone().GetLine(), Client::Line::Idle);
}

TEST_F(Calls, AreNotCutOffByTheBusyToneBefore) {
    Run("scenario.Mara.dial('TOVI');"); // who doesn't pick up
    // Mara is busy with her own call to Tovi, so the player gets the busy tone. Vera's call must
    // get through to him all the same and end that tone, without a key being pressed.
    Phone().Call("MARA");
    EXPECT_TRUE(Phone().IsBusy());
    Run("with (scenario.addCharacter('Vera')) { phone = 'VERA'; dialog = 'talk'; dial(scenario.Player); }");
    Pass(10);
    EXPECT_EQ(Phone().GetPartnerName(), "Vera");
    EXPECT_FALSE(Phone().IsBusy());
}

// Digit 0 refuses the ringing call. The caller keeps trying, but not within five seconds; after
// fifteen she has called again and the phone has answered without a key.
TEST_F(Calls, APhoneThatIsPutDownWhileItRingsIsCalledAgainLater) {
    Run("scenario.Mara.dial('PLAYER');");
    Pass(0.1);
    Phone().TakeDigit(0);
    Pass(5);
    EXPECT_EQ(Phone().GetLine(), Client::Line::Idle);
    Pass(10); // the phone picks up by itself
    EXPECT_EQ(Phone().GetLine(), Client::Line::Connected);
}

// The player is in a room: the phone rings when he has left it, and whoever wanted to call can be talked to.
TEST_F(Calls, WaitUntilThePlayerIsOutside) {
    // The least that a room can be: it connects a caller at once, and shows neither words nor
    // answers. Being idle here means that the call didn't reach the phone.
    struct Room : DirectPhone {
        void TalkTo(Character&) override {}
        void PickUp(Character& character) override { character.OnConnected(); }
        void Speak(Character&, const RoomLine&) override {}
        void ClearAnswers() override {}
        void AddAnswer(const N5String&) override {}
    } room;
    mission->characters->SetRoom(&room);
    Run("scenario.Mara.dial(scenario.Player);");
    Pass(1);
    EXPECT_EQ(Phone().GetLine(), Client::Line::Idle);
    // Two frames after he has left the room, the call that was held back rings, without Mara being
    // told to dial again.
    mission->characters->SetRoom(nullptr);
    Pass(0.1);
    EXPECT_EQ(Phone().GetLine(), Client::Line::Called);

    mission->characters->SetRoom(&room);
    // The conference is asked for while he is in the room, and then he calls one of its speakers
    // himself. It must count as a dialog without leaving the phone in a call.
    Run("scenario.conference({ { scenario.Mara, 'Where are you?' } }, 'asked');");
    Pass(0.1);
    Phone().Call("MARA"); // from a gun tower, perhaps
    Pass(5);
    EXPECT_EQ(Get("scenario.inDialog()"), "1");
    EXPECT_EQ(Phone().GetLine(), Client::Line::Idle) << "its tone would never end";
    // The event must arrive within two frames, or a script that waits for 'asked' would stand
    // still. The room is a local of this test, so it also has to be taken back before the test
    // ends, as TearDown runs later.
    mission->characters->SetRoom(nullptr);
    Pass(0.1);
    EXPECT_EQ(Get("log"), "asked ") << "nobody waits for it in vain";
}

// The mission's file may hold its people first, and what they say behind them.
TEST_F(Calls, FindADialogThatIsMadeLater) {
    // The name is looked up when it is needed, not when it is assigned, so this line may come
    // before the table exists. The comparison below also shows that the complaint is written once,
    // although the call and two frames had occasion for it.
    Run("scenario.Tovi.dialog = 'later';");
    testing::internal::CaptureStderr();
    Phone().Call("TOVI");
    Pass(0.1);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Tovi can't talk: there is no dialog called 'later'\n");
    Run("later = talk;");
    Pass(0.1);
    Phone().HangUp();
    TalkTo("Tovi");
}

TEST_F(Calls, NameTheMistakesOfADialog) {
    // Assigning this table writes nothing that the test would see, for the capture begins later:
    // the messages belong to the start of the call. They follow the order of the lines,
    // '__default', 'yes', 'no'. TalkTo still expects two answers, so the missing 'noo' counts as
    // one of them, and a mistake doesn't stop the talk.
    Run("scenario.Mara.dialog = { '__default' => { 'text' => 'Tea?', 'answers' => { { 'name' => 'yes' },"
        " { 'name' => 'noo' } } }, 'yes' => { 'text' => 'Yes.', 'character' => 'Playr', 'answers' =>"
        " { 'method' => 'random', { 'name' => 'no', 'probability' => 0.5 }, { 'name' => 'no' } } },"
        " 'no' => { 'text' => 'No.', 'answer' => 1, 'answers' => { { 'next' => 'yes' } },"
        " 'preStateSwitch' => 'immediate' } };");
    testing::internal::CaptureStderr();
    TalkTo("Mara");
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "Mara's dialog has no 'noo', to which '__default' leads\n"
              "Mara's dialog has a random answer to 'yes' without a 'probability'\n"
              "Mara's dialog has a line of 'Playr', whom nobody knows, in 'yes'\n"
              "Mara's dialog has 'answer' in 'no', which nothing reads\n"
              "Mara's dialog has an answer to 'no' without a 'name'\n"
              "Mara's dialog has 'next' in 'no', which nothing reads\n"
              "Mara's dialog has the preStateSwitch 'immediate' in 'no', which should be 'immidate' or"
              " 'delayed'\n");
}

TEST_F(Calls, NameTheMistakesOfAnimations) {
    // Unlike the mistakes of a dialog, these are reported on assignment, so the capture has to
    // begin before the script runs. 'stand' may follow itself, which is why 'look' alone is named.
    testing::internal::CaptureStderr();
    Run("scenario.Mara.animations = { 'Idle' => { { 'stand' => { 'stand.N5A', 'look' => 0.5, 'stand' => 0.5 "
        "} } },"
        " 'Dialog' => 'talk.N5A' };");
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "Mara's animations: state 'Idle': 'stand' leads to 'look', which isn't there\n"
              "Mara's animations: state 'Dialog': 'talk.N5A' should be a table\n");
}

TEST_F(Calls, ADialogInACircleLeavesTheGameRunning) {
    // Neither line has words or a sound, so nothing holds the talk up. If it were followed until
    // somebody speaks, a single update would run forever and Pass would not return.
    Run("round = { '__default' => { 'answers' => { { 'name' => 'there' } } },"
        "          'there' => { 'answers' => { { 'name' => '__default' } } } };"
        "scenario.Mara.dialog = 'round'; scenario.Mara.dial('PLAYER');");
    Pass(2);
    EXPECT_EQ(Get("scenario.inDialog()"), "1");
    Phone().TakeDigit(0);
    Pass(0.1);
    EXPECT_EQ(Get("scenario.inDialog()"), "0");
}

TEST_F(Calls, LinesThatNobodyHearsStayLongEnoughToBeRead) {
    Run("scenario.conference({ { scenario.Tovi, 'I have something to tell you.' },"
        "                      { scenario.Player, 'Go on.' }, { scenario.Mara, 'So have I.' } }, 'told');"
        "scenario.conference({ { scenario.Mara, 'And another thing.' } }, 'again');");
    // The lines have no sound, so their length comes from their text. Counted from picking up, the
    // first is there after one second, the second after four, and after eight the first conference
    // is over and the second has begun by itself.
    Pass(0.5);
    Phone().TakeKey();
    Pass(1);
    EXPECT_EQ(LastLine(), "I have something to tell you.");
    Pass(3);
    EXPECT_EQ(LastLine(), "Go on.");
    EXPECT_EQ(Get("scenario.conferencePlaying()"), "1");
    Pass(4);
    EXPECT_EQ(Get("log"), "told ");
    EXPECT_EQ(LastLine(), "And another thing.");
    EXPECT_TRUE(Person("Mara").HasDialog());
    // Hanging up ends the conference, but its event still comes, so a script that waits for
    // 'again' goes on.
    Phone().HangUp(); // in the middle of a line
    Pass(1);
    EXPECT_EQ(Get("log"), "told again ");
    EXPECT_EQ(Get("scenario.conferencePlaying()"), "0");

    // With 'other' hidden one way is left, and the talk takes it by itself once the line has been
    // read. Digit 1 cuts that time short, and two frames later 'Go.' is said.
    Run("way = { '__default' => { 'text' => 'There is one way.', 'answers' => { { 'name' => 'other' },"
        " { 'name' => 'go' } } }, 'other' => { 'hidden' => 1 }, 'go' => { 'text' => 'Go.' } };"
        "scenario.Mara.dialog = 'way'; scenario.Mara.dial('PLAYER');");
    Pass(1);
    EXPECT_EQ(LastLine(), "There is one way.");
    EXPECT_TRUE(Phone().TakeDigit(1)) << "he wants to answer already";
    Pass(0.1);
    EXPECT_EQ(LastLine(), "Go.");
}

TEST_F(Calls, EndWithWhatWasBeingSaid) {
    Run("scenario.Tovi.dial('PLAYER');");
    Pass(0.1);
    Phone().TakeKey();
    ASSERT_EQ(Phone().GetLine(), Client::Line::Connected);
    // Spoken words wait in the exchange until its Update. Hanging up before that leaves them on
    // their way to a phone that nobody holds, and they must be dropped. Updating the exchange
    // alone keeps the rest of a frame out of the test.
    Person("Tovi").Speak({"Listen!", "listen.wav", ""});
    Phone().HangUp();
    game.exchange->Update();
    EXPECT_EQ(Phone().GetVoiceFile(), "") << "nobody is on the line";
    EXPECT_TRUE(Phone().GetConversation().empty()) << "the next call would begin with it";
}

// He hears who says something and hangs up at once, until another one is on the line.
TEST_F(Calls, BeginWithoutTheLastWordsOfTheOneBefore) {
    // The order counts, since the moments are compared with >= below.
    enum Delivered { AtOnce, WhileItRings, WhileTheyTalk };
    for (const Delivered delivered : {AtOnce, WhileItRings, WhileTheyTalk}) {
        SCOPED_TRACE(delivered);
        // Called at three moments, it updates the exchange at the chosen one. With WhileItRings
        // the voice file is '' at first, 'bye.wav' while Mara rings, and '' once she is on the
        // line. With WhileTheyTalk it stays '' throughout, because the words arrive when somebody
        // else is connected.
        const auto deliver = [&](Delivered now) {
            if (now == delivered)
                game.exchange->Update();
            EXPECT_EQ(Phone().GetVoiceFile(), now >= delivered && now != WhileTheyTalk ? "bye.wav" : "")
                << "she would speak with his voice";
        };
        Run("scenario.Tovi.dial('PLAYER');");
        Pass(0.1);
        Phone().TakeKey();
        Person("Tovi").Speak({"Bye!", "bye.wav", ""});
        Run("scenario.Tovi.hangUp();");
        deliver(AtOnce);
        Run("scenario.Mara.dial('PLAYER');");
        deliver(WhileItRings);
        Phone().TakeKey();
        ASSERT_EQ(Phone().GetPartnerName(), "Mara");
        deliver(WhileTheyTalk);
        EXPECT_TRUE(Phone().GetConversation().empty());
        Phone().HangUp();
    }
}

// Nobody was on the phone any more when he said it.
TEST_F(Calls, BeginWithoutHisOwnLastWordsToSeveralPeople) {
    Run("scenario.conference({ { scenario.Tovi, 'Warm.' }, { scenario.Player, 'Very.' } }, 'warm');");
    Pass(10);
    ASSERT_EQ(Get("log"), "warm ");
    Run("scenario.Tovi.dial('PLAYER');");
    // No frame passes between dialling and picking up, so clearing the old words can't be left to
    // an update.
    Phone().PickUp();
    ASSERT_EQ(Phone().GetLine(), Client::Line::Connected);
    EXPECT_TRUE(Phone().GetConversation().empty());
}

// Picked up and passed over in the same frame.
TEST_F(Calls, ShowTheQuestionToWhoeverIsTooQuickForIt) {
    Run("scenario.Mara.dial('PLAYER');");
    Pass(0.1);
    Phone().TakeKey();
    // The first key picks up and the second would skip what is being said. The greeting and its
    // answers must still appear, or he would face a choice without its question.
    Phone().TakeKey();
    Pass(0.1);
    EXPECT_EQ(Phone().GetAnswers().size(), 2u);
    EXPECT_EQ(LastLine(), "Hello.");
}

TEST_F(Calls, GoOnAfterASavedGameWhereTheyWere) {
    // Sets many fields to values that are easy to lose: quotes of both kinds in a name, fractions,
    // vectors, nested tables, a variable that refers to a person. Tovi is deleted although the
    // cast makes him again on loading, so the save has to record who is gone. Heir takes a name
    // that was just given up, so deleting and renaming must not be confused.
    Run("with (scenario.addCharacter('O\\'Brien \"Q\"')) {"
        "  firstName = 'Q'; lastName = 'Brien'; phone = 'Q'; cash = 77; model = 'q.n5t'; holoModelIndex = 1;"
        "  location = 'Bar'; position = vector(1, 2, 3.5); targetPoint = vector(4, 5, 6); rotation = 0.25;"
        "  lipSync = 'q.mim'; contactType = 'ENEMY'; defaultTalkingVideo = 't'; defaultStillVideo = 's';"
        "  advancedFace = false; focusPoint = vector(0.1, 0, 0); fullHoloModels = { 'a.n5t', 'b.n5t' };"
        "  phrases = { 'hi' => { 'parameters' => 1, { 0.25, 'Hi %0', 'hi.wav' }, { 'Yo' } } };"
        "  dialog = { '__default' => { 'text' => 'Mine.' } };"
        "}"
        "scenario.addToPhoneBook('Q'); var storable friend = scenario['O\\'Brien \"Q\"'];"
        "scenario.deleteCharacter('Tovi'); scenario.deleteCharacter('Ilan');"
        "scenario.addCharacter('Heir').name = 'Ilan'; scenario.Player.name = 'Ace';"
        "scenario.Player.cash = 77; scenario.log('It\\'s late.');");
    TalkTo("Mara");
    Phone().TakeDigit(1);
    Pass(0.5);
    ASSERT_EQ(LastLine(), "Will you?");
    const std::string saved = Save();
    Load(saved);
    // Saving right after loading, before a frame passes, must give the same text again. A field
    // that is written but not read back, or changed on the way, shows up here.
    EXPECT_EQ(Save(), saved);
    EXPECT_EQ(mission->characters->Find("Tovi"), nullptr);
    EXPECT_NE(mission->characters->Find("Ilan"), nullptr); // another one, who took the name
    EXPECT_EQ(Get("scenario.Player.name + scenario.Player.cash"), "Ace77");
    // The type was given as 'ENEMY' and is read back in small letters.
    EXPECT_EQ(Get("friend.contactType + friend.cash + friend.fullHoloModels[1]"), "enemy77b.n5t");
    Pass(2);
    ASSERT_EQ(Phone().GetAnswers().size(), 2u);
    EXPECT_EQ(LastLine(), "Will you?");
    // Digit 1 was used before saving and would be refused for "Gladly." in the same call. The
    // loaded phone doesn't remember that, so 1 is the first answer again.
    Phone().TakeDigit(1);
    Pass(0.5);
    EXPECT_EQ(Get("log"), "Taken ");
}

// The script that leads the call finds the line open, and what it had him say is said.
TEST_F(Calls, ThatAScriptLeadsGoOnInASavedGame) {
    Run("scenario.Tovi.phrases = { 'work' => { { 'Work\\'s done.' } }, 'bye' => { { 'Bye.', 'bye.wav' } } };"
        "scenario.Tovi.dial('PLAYER');");
    Pass(0.1);
    Phone().TakeKey();
    Run("scenario.Tovi.say('work');");
    Pass(0.2);
    // The second phrase, the answer and the dialog are given just before saving, with no frame in
    // between. After loading, the phrase that was being said comes again and 'Bye.' follows it.
    Run("scenario.Tovi.addToList('Wait!'); scenario.Tovi.say('bye'); scenario.Tovi.dialog = 'talk';");
    const std::string saved = Save();
    Load(saved);
    EXPECT_EQ(Save(), saved);
    EXPECT_EQ(Get("scenario.Tovi.inConversation()"), "1");
    EXPECT_EQ(Get("scenario.inDialog()"), "0") << "that is for the next call";
    Pass(0.1);
    ASSERT_FALSE(Phone().GetConversation().empty());
    EXPECT_EQ(LastLine(), "Work's done.");
    Pass(0.2);
    EXPECT_EQ(LastLine(), "Bye.");
    EXPECT_EQ(Phone().GetAnswers(), std::vector<N5String>{"Wait!"});
    // Neither of Mara's calls may touch the list: adding would make it two, and clearing would
    // leave none.
    Run("scenario.Mara.addToList('Hello?'); scenario.Mara.clearList();");
    EXPECT_EQ(Phone().GetAnswers().size(), 1u) << "she isn't on the line";
    Run("scenario.Player.addToList('Bye, then.');");
    EXPECT_EQ(Phone().GetAnswers().size(), 2u) << "his own words";
    Run("scenario.Tovi.hangUp();");
    EXPECT_EQ(Phone().GetLine(), Client::Line::Idle);
}

// Others were waiting meanwhile.
TEST_F(Calls, KeepWhoWasOnTheLineInASavedGame) {
    // Tovi holds the line once with a dialog and once with a conference, while Mara is kept
    // waiting. If the loaded game simply let everybody dial again, she could come first.
    for (const char* call : {"scenario.Tovi.dialog = 'talk'; scenario.Tovi.dial('PLAYER');",
                             "scenario.conference({ { scenario.Tovi, 'Are you there?' } }, 'warm');"}) {
        Run(std::string(call) + "scenario.Mara.dial('PLAYER');");
        Pass(0.2);
        Phone().TakeKey();
        Pass(0.2);
        ASSERT_EQ(Phone().GetPartnerName(), "Tovi");
        const std::string saved = Save();
        Load(saved);
        EXPECT_EQ(Save(), saved);
        Pass(0.2);
        EXPECT_EQ(Phone().GetPartnerName(), "Tovi") << call;
        // Loading nothing leaves the bare cast, so the next pass doesn't inherit these calls.
        Load("");
    }
}

// The line that was being said comes again, and then those that nobody has heard yet.
TEST_F(Calls, OfSeveralPeopleGoOnAfterASavedGame) {
    Run("scenario.conference({ { scenario.Tovi, 'It\\'s warm.' }, { scenario.Mara, 'Is it? I have been "
        "inside since Tuesday.' },"
        "                      { scenario.Player, 'Very.' } }, 'warm');"
        "scenario.conference({ { scenario.Mara, 'And late.' } });");
    Pass(0.5);
    Phone().TakeKey();
    Pass(4);
    ASSERT_EQ(LastLine(), "Is it? I have been inside since Tuesday.");
    const std::string saved = Save();
    Load(saved);
    EXPECT_EQ(Save(), saved);
    Pass(2);
    EXPECT_EQ(LastLine(), "Is it? I have been inside since Tuesday.");
    std::string last;
    // The phone's conversation may be empty once the call is over, and LastLine needs at least one
    // line. The last words seen are therefore kept for the check after the loop.
    for (int second = 0; second < 20; ++second, Pass(1))
        if (!Phone().GetConversation().empty())
            last = LastLine();
    EXPECT_EQ(Get("log"), "warm ");
    EXPECT_EQ(last, "And late.");
}

// The first start takes the money from PlayerMoney without its fraction. The second finds cash
// that was already set and leaves it, as otherwise starting would undo what a save restored.
TEST_F(Calls, ANewGameGivesTheMoneyThatASavedOneKeeps) {
    Run("PlayerMoney = 1500.7;");
    mission->Start();
    EXPECT_EQ(Get("scenario.Player.cash"), "1500");
    Run("scenario.Player.cash = 20;");
    mission->Start();
    EXPECT_EQ(Get("scenario.Player.cash"), "20");
}

// Everybody calls everybody, says something, hangs up and goes, at all speeds: two who are connected always
// name each other, and in the end the player can still be called.
TEST_F(Calls, SurviveWhateverPeopleDo) {
    // The fixed seed and plain remainders give the same steps on each run, so a failure can be
    // repeated from its step number.
    std::mt19937 random(7);
    const auto pick = [&](auto... choices) {
        const std::common_type_t<decltype(choices)...> all[] = {choices...};
        return std::string(all[random() % sizeof...(choices)]);
    };
    Run("scenario.Tovi.dialog = 'talk';");
    for (int step = 0; step < 4000; ++step) {
        const std::string who = pick("Mara", "Tovi", "Ilan"), other = pick("Mara", "Tovi", "Ilan", "Player");
        // One step in twenty deletes somebody, perhaps in the middle of a call. The next script
        // adds the same name again, so that the actions below find a person.
        if (random() % 20 == 0)
            Run("scenario.deleteCharacter('" + who + "');");
        Run("with (scenario.addCharacter('" + who + "')) { phone = '" + who + "'; dialog = 'talk'; }");
        // The callee is added too, as he may have been deleted earlier. Caller and callee can be
        // the same, which has to be survived as well.
        const std::string one = "scenario." + who, call = "(scenario.addCharacter('" + other + "'));";
        switch (random() % 8) {
        case 0:
            Run(one + ".dial" + call);
            break;
        case 1:
            Run(one + ".hangUp();");
            break;
        case 2:
            Run(one + ".pickUp();");
            break;
        case 3:
            Run("scenario.conference({ { " + one + ", 'Hm.', 'hm.wav' } }, 'c');");
            break;
        case 4:
            Phone().Call(who);
            break;
        case 5:
            Phone().TakeKey();
            break;
        // Two of the eight cases end here. Digit 0 hangs up, and 1 to 3 try an answer whether or
        // not there is one.
        default:
            Phone().TakeDigit(static_cast<int>(random() % 4));
            break;
        }
        // At 20 frames a second this is one frame of 0.05 seconds, at 199 it is two of about
        // 0.005.
        Pass(0.01, 1.0f / static_cast<float>(20 + random() % 180));
        for (std::size_t i = 0; i < mission->characters->GetCount(); ++i) {
            const Character& character = mission->characters->At(i);
            // The peer is looked at for connected people alone. A one-sided connection would leave
            // somebody talking to a person who is gone or speaks with another.
            ASSERT_TRUE(character.GetLine() != Client::Line::Connected ||
                        character.GetPeer()->GetPeer() == &character)
                << step;
        }
    }
    for (const char* name : {"Mara", "Tovi", "Ilan"})
        Run(std::string("scenario.deleteCharacter('") + name + "');");
    Pass(30);
    EXPECT_EQ(Phone().GetLine(), Client::Line::Idle);
    EXPECT_EQ(Get("scenario.conferencePlaying()"), "0");
    Run(Cast);
    TalkTo("Mara");
}

} // namespace
