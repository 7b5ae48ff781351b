/*
 * Feeds a running game hundreds of random statements and checks that it survives them and that its
 * saved text, once loaded, is saved as the same text again. Each round begins a new game and seeds
 * Gibberish with the number of the round, so a round can be repeated by itself. Gibberish joins
 * the expressions below with member names and the variables a to l, and frames pass in between.
 */
#include "platform/system.h"
#include "tests/scriptapi/gibberish.h"
#include "tests/scriptapi/small_world.h"
#include "tests/support/settings.h"

namespace {

// These are put into statements as text and evaluated there, so a create call makes another object
// each time it is picked. In doubles, 1e300 * 1e300 is infinity, and that times 0 is not a number.
constexpr const char* Things[] = {
    "scenario",
    "scenario.playerShip",
    "scenario.findObject('Scout')",
    "scenario.findObject('Hermit')",
    "scenario.findObject('Harbour')",
    "scenario.findObject('Gate')",
    "scenario.findObject('Course')",
    "scenario.findObject('Harbour').room['Bar']",
    "scenario.createShip('Fighter', 'Terna', 'enemy', 1, 0, vector(0, 9000, 0))",
    "scenario.createShip('Barge', 'Shards')",
    "scenario.createObject('thing.n5t', vector(0, 0, 9000))",
    "scenario.race('competition', scenario.findObject('Course'))",
    "scenario.race('training', scenario.findObject('Course'))",
    "scenario.createTimeout('x = 1;', 0.3, 1)",
    "scenario.timer(5)",
    "scenario.wing({scenario.findObject('Scout'), scenario.createShip('Fighter', 'Terna')})",
    "spline('cardinal', 'vector', 1, {0, vector(0, 0, 0)}, {1, vector(0, 500, 0)}, {2, vector(9, 0, 0)})",
    "spline('linear', 'number', 0, {0, 1})",
    "{scenario.findObject('Scout'), 'Gun', 5}",
    "vector(0, 9000, 1)",
    "vector(0, 0, 0)",
    "vector(1e300, 1, 1) * 1e300",
    "matrix()",
    "nil",
    "0",
    "1",
    "2.5",
    "-1",
    "4000000000",
    "1e300",
    "1e300 * 1e300 * 0",
    "''",
    "'Fighter'",
    "'Gun'",
    "'Terna'",
    "'enemy'",
    "'red'",
    "'primary'",
    "'all'",
    "'Guard'",
    "'Fly'",
    "'Attack'",
};

} // namespace

// While scripts make no sense and objects come and go, the game goes on, and what it saves gives the same
// text again. TARN_ROUNDS=500 goes on for long, TARN_SEED=7 begins with round 7.
TEST_F(SmallWorld, BearsAnyScript) {
    const MessageBoxHook before =
        SetMessageBoxHook([](const std::string&, const std::string&, std::uint32_t) { return int(IDOK); });
    // With TARN_SEED=7 and TARN_ROUNDS=500 the rounds are 7 to 506, with neither they are 1 to 3.
    const int first = GetTestSetting("TARN_SEED", 1), rounds = GetTestSetting("TARN_ROUNDS", 3);
    for (int round = first; round < first + rounds; ++round) {
        SCOPED_TRACE("TARN_SEED=" + std::to_string(round));
        std::ofstream log("chaos.txt");
        End();
        Begin();
        AddTrack();
        Gibberish gibberish(*game->vm, Things, static_cast<unsigned>(round));
        // The names a to l are the twelve that Gibberish draws from. They are storable, so what
        // they hold at the end goes into the saved text.
        for (char name = 'a'; name < 'm'; ++name)
            Run("var storable " + std::string(1, name) + " = scenario;");
        for (int i = 0; i < 600; ++i) {
            const std::string statement = gibberish.MakeStatement();
            // Flushed before the statement runs, so after a crash the last line of chaos.txt is
            // the one that caused it.
            log << statement << std::endl;
            try {
                game->vm->RunString(statement);
            } catch (const N5cException&) {
            } catch (const N5cParser::Exception&) { // some names are words of the language
            }
            // Drawn from the same generator as the statements, so it belongs to what the seed
            // repeats.
            if (gibberish.Below(10) == 0)
                Pass(0.1);
        }
        Pass(0.2);
        const std::string saved = Save();
        End();
        Begin(saved);
        const std::string again = Save();
        if (saved != again) {
            std::ofstream("first.txt") << saved;
            std::ofstream("second.txt") << again;
        }
        // Comparing to a bool keeps the two long texts out of the message.
        EXPECT_EQ(saved == again, true) << "see first.txt and second.txt";
    }
    SetMessageBoxHook(before);
}
