/*
 * Makes one sound file for each message in a text file. ReadMessages splits the lines, Speak gets
 * the filtered words, GetSignal chooses the bells, and MakeComputerVoice mixes both and writes the
 * result under the message's name.
 */
#include "content/make/speech.h"
#include "content/make/steps.h"

#include <sstream>
#include <string>
#include <vector>

// The voice of the player's ship: a signal, then the words of text/computer.txt, spoken by the speech program
// of the system and filtered until they sound like a machine's. Without that program there is only the
// signal.

namespace {

struct Message {
    std::string name, words;
    bool warns;
};

std::vector<Message> ReadMessages(const Path& file) {
    std::vector<Message> messages;
    std::istringstream text(ReadText(file));
    for (std::string line; std::getline(text, line);) {
        std::istringstream words(line);
        Message message;
        char kind = 0;
        // A line is a name, one character for the kind, and the words. Empty lines and those whose
        // first word is a lone # are skipped.
        if (!(words >> message.name >> kind) || message.name == "#")
            continue;
        std::getline(words >> std::ws, message.words);
        message.warns = kind == '!';
        messages.push_back(message);
    }
    return messages;
}

std::vector<Tone> GetSignal(const Message& message) {
    const auto bell = [](float start, float pitch) {
        return Tone{start, 0.35f, pitch, pitch, 0.5f, Wave::Bell};
    };
    // Tested before the name, so a warning that ends in Off still gets the three bells. Otherwise
    // Off falls in pitch and everything else rises.
    if (message.warns)
        return {bell(0, 740), bell(0.14f, 740), bell(0.28f, 587)};
    if (message.name.ends_with("Off"))
        return {bell(0, 659), bell(0.13f, 494)};
    return {bell(0, 494), bell(0.13f, 659)};
}

std::vector<float> Speak(const Message& message, const Path& file) {
    const std::string tone = message.warns ? " -p 58 -s 178" : " -p 48 -s 158";
    std::vector<float> samples = Pronounce(message.words, "-v en+f4" + tone, file);
    TakeBass(samples, 0.045f);
    constexpr std::size_t ring = 190; // as a machine's throat does
    // Adds to samples already changed, so the echo repeats every 190 samples at 0.38, 0.144 and so
    // on. Shorter input stays as it is.
    for (std::size_t i = ring; i < samples.size(); ++i)
        samples[i] += 0.38f * samples[i - ring];
    return samples;
}

} // namespace

void MakeComputerVoice(const Path& content, const Path& game) {
    const Path folder = game / "Sound" / "OnBoardComputer";
    for (const Message& message : ReadMessages(content / "text" / "computer.txt")) {
        const std::vector<float> words = Speak(message, folder / message.name);
        const float start = message.warns ? 0.45f : 0.3f;
        // The extra 0.35 seconds hold the bells when there are no words: the last warning bell
        // ends at 0.63 of 0.8 seconds.
        Sound sound(start + 0.35f + static_cast<float>(words.size()) / SampleRate);
        for (const Tone& tone : GetSignal(message))
            sound.Add(tone);
        sound.Add(start, 0, words);
        // Loudness is set after the hall, so that it counts the echoes too.
        sound.Hall(0.1f);
        sound.SetLoudness(SpokenLoudness);
        WriteBytes(folder / (message.name + ".ogg"), sound.OggFile(0.25f));
    }
}
