/*
 * Hands out digits so that one is reused only after the longest rest. Offer and OnChosen share a
 * running count, and each digit keeps the answer it last stood for with the count at that time.
 * Offer must come first, as the other methods read the digits it gave.
 */
#include "people/answer_digits.h"

#include <algorithm>
#include <numeric>

void AnswerDigits::Offer(const std::vector<N5String>& answers, std::size_t digitCount) {
    digits.assign(answers.size(), 0);
    uses.resize(digitCount);
    ++offers;
    const auto give = [&](auto fits) { // the digit that was longest without an answer
        for (std::size_t i = 0; i < answers.size(); ++i) {
            Use* oldest = nullptr;
            // The test against offers bars a digit that was already given in this round of
            // answers, even to an equal answer.
            for (Use& use : uses)
                if (digits[i] == 0 && use.offered < offers && fits(use.answer, answers[i]) &&
                    (!oldest || use.offered < oldest->offered))
                    oldest = &use;
            if (!oldest)
                continue;
            digits[i] = static_cast<int>(oldest - uses.data()) + 1;
            *oldest = {answers[i], offers};
        }
    };
    // Known answers get their digits back first, then unused digits go, then old ones. With two
    // digits, "Yes" on 1 and "No" on 2, and "Yes" chosen, a new answer gets 2.
    give([](const N5String& before, const N5String& answer) { return before == answer; });
    give([](const N5String& before, const N5String&) { return before.IsEmpty(); });
    give([](const N5String&, const N5String&) { return true; });
}

void AnswerDigits::OnChosen(std::size_t answer) {
    if (answer < digits.size() && digits[answer] > 0) // a player who presses it twice means the same twice
        uses[static_cast<std::size_t>(digits[answer]) - 1].offered = ++offers;
}

void AnswerDigits::Forget() {
    digits.clear();
    uses.clear();
}

int AnswerDigits::FindAnswer(int digit) const {
    const auto answer = digit > 0 ? std::ranges::find(digits, digit) : digits.end();
    return answer == digits.end() ? -1 : static_cast<int>(answer - digits.begin());
}

std::vector<std::size_t> AnswerDigits::SortAnswers() const {
    std::vector<std::size_t> answers(digits.size());
    std::iota(answers.begin(), answers.end(), std::size_t(0));
    // The 10 puts answers without a digit behind 1 to 9, in the order they were offered.
    std::ranges::stable_sort(answers, {}, [this](std::size_t i) { return digits[i] > 0 ? digits[i] : 10; });
    return answers;
}
