#pragma once

#include "engine/core/text.h"

#include <cstddef>
#include <vector>

// Which digit stands for which answer, from 1 on. An answer keeps its digit while a talk lasts, and another
// one gets it as late as possible: a player who presses a digit twice says nothing that he hasn't read.
class AnswerDigits {
public:
    void Offer(const std::vector<N5String>& answers, std::size_t digitCount);
    void OnChosen(std::size_t answer);
    void Forget(); // the talk is over

    int GetDigit(std::size_t answer) const { return digits[answer]; } // 0: there are too many
    int FindAnswer(int digit) const;                                  // -1: none
    std::vector<std::size_t> SortAnswers() const;                     // by their digits, as they are shown

private:
    std::vector<int> digits; // of the answers that are offered now
    struct Use {
        N5String answer; // for which a digit stood last
        int offered = 0; // and when, on the count below
    };
    std::vector<Use> uses; // of each digit, from 1 on
    int offers = 0;
};
