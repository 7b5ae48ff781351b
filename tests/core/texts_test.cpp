/*
 * Checks the conversion of literals to the single-byte Cyrillic code page and the reading of
 * numbers from the front of a text.
 */
#include "engine/core/game_text.h"
#include "engine/core/number_text.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(Texts, LiteralsAreInTheGamesLetters) {
    // The literal is split after B9 because a hex escape would swallow the 5 as another digit.
    EXPECT_STREQ("Ошибка: Ёж, №5 “я”"_game, "\xCE\xF8\xE8\xE1\xEA\xE0: \xA8\xE6, \xB9"
                                            "5 \x93\xFF\x94");
}

TEST(Texts, NumbersAtTheBeginningOfATextCount) {
    struct Case {
        const char* text;
        double number;
        int integer;
    };
    // Integers stop at the exponent, so "1e+021" is 1. Text without leading digits gives 0.
    const Case cases[] = {
        {"", 0, 0},
        {" \t12.75km", 12.75, 12},
        {"+3", 3, 3},
        {"-.5", -.5, 0},
        {"1e+021", 1e21, 1},
        {"2e-05x", 2e-5, 2},
        {"0x10", 0, 0},
        {"inf", 0, 0},
        {"nan", 0, 0},
        {"+-1", 0, 0},
        {"1e999", HUGE_VAL, 1},
        {"1,5", 1, 1},
        {"-", 0, 0},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(LeadingNumber(c.text), c.number) << c.text;
        EXPECT_EQ(LeadingInteger(c.text), c.integer) << c.text;
    }
}
