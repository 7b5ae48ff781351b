#include "content/make/steps.h"
#include "content/make/synth.h"
#include "platform/files.h"

#include <cstdint>
#include <cstdlib>
#include <filesystem>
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
    if (message.warns)
        return {bell(0, 740), bell(0.14f, 740), bell(0.28f, 587)};
    if (message.name.ends_with("Off"))
        return {bell(0, 659), bell(0.13f, 494)};
    return {bell(0, 494), bell(0.13f, 659)};
}

// Samples at half our rate, behind a header of a known length. Empty when nobody can speak here.
std::vector<float> Speak(const Message& message, const Path& file) {
    const Path words = file.string() + ".txt", speech = file.string() + ".wav";
    WriteBytes(words, message.words);
    const std::string tone = message.warns ? " -p 58 -s 178" : " -p 48 -s 158";
    const std::string command =
        "espeak-ng -v en+f4" + tone + " -f " + Quoted(words) + " -w " + Quoted(speech) + " 2>/dev/null";
    const bool spoken = std::system(command.c_str()) == 0;
    const std::string bytes = spoken ? ReadWholeFile(speech.string()).value_or("") : "";
    std::filesystem::remove(words);
    std::filesystem::remove(speech);
    constexpr std::size_t header = 44;
    std::vector<float> samples;
    for (std::size_t i = header; i + 3 < bytes.size(); i += 2) {
        const auto read = [&](std::size_t at) {
            return static_cast<float>(
                       static_cast<std::int16_t>(static_cast<unsigned char>(bytes[at]) |
                                                 static_cast<unsigned char>(bytes[at + 1]) << 8)) /
                   32768;
        };
        samples.push_back(read(i));
        samples.push_back((read(i) + read(i + 2)) / 2);
    }
    return samples;
}

// A small loudspeaker has no bass, and a machine's throat rings.
void Filter(std::vector<float>& samples) {
    constexpr std::size_t ring = 190;
    float slow = 0;
    for (std::size_t i = 0; i < samples.size(); ++i) {
        slow += 0.045f * (samples[i] - slow);
        samples[i] -= slow;
        if (i >= ring)
            samples[i] += 0.38f * samples[i - ring];
    }
}

} // namespace

void MakeComputerVoice(const Path& content, const Path& game) {
    const Path folder = game / "Sound" / "OnBoardComputer";
    for (const Message& message : ReadMessages(content / "text" / "computer.txt")) {
        std::vector<float> words = Speak(message, folder / message.name);
        Filter(words);
        const float start = message.warns ? 0.45f : 0.3f;
        Sound sound(start + 0.35f + static_cast<float>(words.size()) / SampleRate);
        for (const Tone& tone : GetSignal(message))
            sound.Add(tone);
        sound.Add(start, 0, words);
        sound.Hall(0.1f);
        sound.SetPeak(words.empty() ? 0.25f : 0.5f);
        WriteBytes(folder / (message.name + ".ogg"), sound.OggFile(0.25f));
    }
}
