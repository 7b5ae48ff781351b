#include "platform/system.h"
#include "tests/scriptapi/small_world.h"

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <random>

// Scripts without any sense: every member that docs/missions.md names, of any value, with anything for
// arguments, while objects come and go. The game goes on, and what it saves gives the same text again.

namespace {

int Setting(const char* name, int usual) {
    const char* text = std::getenv(name);
    return text ? std::atoi(text) : usual;
}

std::vector<std::string> ReadMemberNames() {
    std::ifstream file(SOURCE_FOLDER "/docs/missions.md");
    const std::string text{std::istreambuf_iterator<char>(file), {}};
    std::vector<std::string> names;
    std::string word;
    bool isCode = false;
    for (const char letter : text) {
        if (std::isalnum(static_cast<unsigned char>(letter)) || letter == '_') {
            word += letter;
            continue;
        }
        if (isCode && !word.empty() && !std::isdigit(static_cast<unsigned char>(word[0])))
            names.push_back(word);
        word.clear();
        isCode ^= letter == '`';
    }
    std::ranges::sort(names);
    names.erase(std::ranges::unique(names).begin(), names.end());
    return names;
}

// What a mission might hold in its hands.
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

class Gibberish {
public:
    Gibberish(N5cVM& vm, unsigned seed)
        : variables(vm.GetGlobalTable())
        , names(ReadMemberNames())
        , random(seed) {}

    std::string MakeStatement() {
        const std::string to = Variable(), from = Variable(), member = from + "." + MemberOf(from);
        switch (Below(12)) {
        case 0:
        case 1:
        case 2:
            return to + " = " + Pick(Things) + ";";
        case 3:
        case 4:
        case 5:
            return to + " = " + member + ";";
        case 6:
        case 7:
            return to + " = " + member + MakeArguments();
        case 8:
            return member + " = " + Variable() + ";";
        case 9:
            return member + "." + Pick(names) + " = " + Variable() + ";";
        case 10:
            return to + " = " + from + "[" + Variable() + "];";
        default:
            return to + " = " + from + " " + Pick(Operators) + " " + Variable() + ";";
        }
    }
    std::uint32_t Below(std::size_t count) { return static_cast<std::uint32_t>(random() % count); }

private:
    static constexpr const char* Operators[] = {"+", "-", "*", "/", "==", "<", "mod", "and"};

    std::string Variable() { return std::string(1, static_cast<char>('a' + Below(12))); }
    // Most often one that it has.
    std::string MemberOf(const std::string& variable) {
        const N5cHandle value = variables.Member(variable.c_str());
        std::string name = Pick(names);
        for (int i = 0; i < 100 && !value.HasMember(name.c_str()); ++i)
            name = Pick(names);
        return name;
    }
    std::string MakeArguments() {
        std::string text = "(";
        for (std::uint32_t i = Below(5); i > 0; --i)
            text += Variable() + (i > 1 ? ", " : "");
        return text + ");";
    }
    template <class List>
    std::string Pick(const List& list) {
        return list[Below(std::size(list))];
    }

    const N5cHandle variables;
    const std::vector<std::string> names;
    std::mt19937 random;
};

} // namespace

// TARN_ROUNDS=500 goes on for long, TARN_SEED=7 begins with round 7.
TEST_F(SmallWorld, BearsAnyScript) {
    const MessageBoxHook before =
        SetMessageBoxHook([](const std::string&, const std::string&, std::uint32_t) { return int(IDOK); });
    const int first = Setting("TARN_SEED", 1), rounds = Setting("TARN_ROUNDS", 3);
    for (int round = first; round < first + rounds; ++round) {
        SCOPED_TRACE("TARN_SEED=" + std::to_string(round));
        std::ofstream log("chaos.txt");
        End();
        Begin();
        AddTrack();
        Gibberish gibberish(*game->vm, static_cast<unsigned>(round));
        for (char name = 'a'; name < 'm'; ++name)
            Run(std::string("var storable ") + name + " = scenario;");
        for (int i = 0; i < 600; ++i) {
            const std::string statement = gibberish.MakeStatement();
            log << statement << std::endl;
            try {
                game->vm->RunString(statement);
            } catch (const N5cException&) {
            } catch (const N5cParser::Exception&) { // some names are words of the language
            }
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
        EXPECT_EQ(saved == again, true) << "see first.txt and second.txt";
    }
    SetMessageBoxHook(before);
}
