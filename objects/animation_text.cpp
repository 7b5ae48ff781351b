/*
 * Splits an animation's text into words and builds the animation's actions from them.
 * Animation::Read goes through entries up to the closing brace: a span, node names parted by
 * commas, the name of an action and its values. The action reads its values itself, through the
 * methods for ranges and axes. All of them move the same file position, and a false from one of
 * them ends the whole reading.
 */
#include "objects/animation_text.h"

#include "engine/core/number_text.h"
#include "objects/model_animations.h"

#include <algorithm>
#include <cctype>

bool AnimationText::Next(std::string& word) {
    constexpr std::size_t longest = 199;
    word.clear();
    for (char letter; file.Read(&letter, 1) == 1;) {
        const bool isBlank = static_cast<unsigned char>(letter) <= ' ';
        if (isBlank && word.empty())
            continue;
        if (isBlank)
            return true;
        // The comma ends the word but is put back, so that the next call returns it alone: "a,b"
        // gives "a", "," and "b".
        if (letter == ',' && !word.empty()) {
            file.Seek(-1, SEEK_CUR);
            return true;
        }
        // A word may have 199 letters; one more fails instead of cutting the word short.
        if (word.size() == longest)
            return false;
        word += letter;
        if (letter == ',')
            return true;
    }
    return !word.empty();
}

bool AnimationText::Require(std::string& word) { return Next(word) && word != "}"; }

bool AnimationText::ReadNumber(float& number) {
    std::string word;
    if (!Require(word))
        return false;
    number = static_cast<float>(LeadingNumber(word));
    return true;
}

bool AnimationText::ReadRange(float& from, float& to) {
    std::string word;
    if (!Require(word))
        return false;
    const std::size_t arrow = word.find('>');
    // "0>90" sets from to 0 and leaves "90" for to. Without an arrow from keeps its value. Blanks
    // around the arrow would split the range into several words.
    if (arrow != std::string::npos) {
        from = static_cast<float>(LeadingNumber(word));
        word.erase(0, arrow + 1);
    }
    to = static_cast<float>(LeadingNumber(word));
    return true;
}

bool AnimationText::ReadRange(N5mVector& from, N5mVector& to) {
    return ReadRange(from.x, to.x) && ReadRange(from.y, to.y) && ReadRange(from.z, to.z);
}

bool AnimationText::ReadAxis(N5mVector& axis) {
    std::string word;
    if (!Require(word))
        return false;
    const std::string_view names = "xyz";
    // "Y" gives index 1 and so the axis 0, 1, 0. Another word, even a single digit, counts as the
    // first of three numbers.
    const std::size_t index =
        word.size() == 1 ? names.find(static_cast<char>(std::tolower(word[0]))) : names.npos;
    if (index != names.npos) {
        axis = {index == 0 ? 1.0f : 0, index == 1 ? 1.0f : 0, index == 2 ? 1.0f : 0};
        return true;
    }
    axis.x = static_cast<float>(LeadingNumber(word));
    return ReadNumber(axis.y) && ReadNumber(axis.z);
}

// ---- Animations

namespace {

struct Entry {
    float start = 0, end = 1;
    std::vector<std::string> nodes;
};

// "0.5-1" is a part of the animation's length; a word that is no number stands for all of it.
bool ReadSpan(const std::string& word, Entry& entry) {
    if (!std::isdigit(static_cast<unsigned char>(word[0])))
        return true;
    // A word that starts with a digit has to hold both ends: "0.5" alone fails.
    const std::size_t hyphen = word.find('-');
    if (hyphen == std::string::npos)
        return false;
    entry.start = static_cast<float>(LeadingNumber(word));
    entry.end = static_cast<float>(LeadingNumber(word.substr(hyphen + 1)));
    return true;
}

// Leaves the text behind the name of the action.
bool ReadNodes(AnimationText& text, Entry& entry, std::string& action) {
    constexpr std::size_t most = 20;
    // The word after a node is either a comma, which asks for one more node, or the action's name:
    // "a, b rotate" gives two nodes. A 21st node fails.
    do {
        if (entry.nodes.size() == most || !text.Require(entry.nodes.emplace_back()) || !text.Require(action))
            return false;
    } while (action == ",");
    return true;
}

} // namespace

bool ModelAnimations::Animation::Read(File& file) {
    AnimationText text(file);
    // Kept apart until the closing brace, so that a failed reading leaves actions as they were.
    std::vector<std::unique_ptr<Action>> found;
    for (std::string word; text.Next(word);) {
        if (word == "}") {
            std::ranges::move(found, std::back_inserter(actions));
            return true;
        }
        Entry entry;
        std::string name;
        if (!ReadSpan(word, entry) || !ReadNodes(text, entry, name))
            return false;
        const std::int64_t values = text.Tell(); // every node reads them for itself
        for (const std::string& node : entry.nodes) {
            // After the last node the file stands behind the values, where the next entry begins.
            text.Seek(values);
            std::unique_ptr<Action> action = Action::Create(name);
            if (!action || !action->Read(text))
                return false;
            action->start = entry.start;
            action->end = entry.end;
            action->nodeName = node;
            found.push_back(std::move(action));
        }
    }
    return false;
}
