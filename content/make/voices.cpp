#include "content/make/steps.h"
#include "content/make/synth.h"
#include "engine/script/vm.h"

#include <algorithm>

// What people say, in soft tones: a syllable each, higher or lower as the sentence goes. The lines are those
// of the dialogs.

namespace {

N5cHandle FindMember(const N5cHandle& table, const char* name) {
    return table.Count() > 0 && table.HasMember(name) ? table.Member(name) : N5cHandle();
}

struct Syllable {
    float start, length; // seconds
    char vowel;
    float height; // of the voice, times its own
};

struct Speech {
    std::vector<Syllable> syllables;
    float length = 0.05f; // seconds
};

Speech Divide(std::string_view text) {
    constexpr float syllable = 0.14f;
    Speech speech;
    bool inVowel = false;
    std::size_t sentence = 0; // its first syllable
    for (const char letter : text) {
        const char small = static_cast<char>(letter | 32);
        const bool isVowel = std::string_view("aeiouy").find(small) != std::string_view::npos;
        if (isVowel && !inVowel) {
            const auto turn = static_cast<float>((letter * 7 + speech.syllables.size() * 5) % 9) / 9;
            speech.syllables.push_back({speech.length, syllable, small, 0.9f + 0.25f * turn});
            speech.length += syllable;
        }
        inVowel = isVowel;
        if (letter == ' ')
            speech.length += 0.03f;
        else if (letter == ',')
            speech.length += 0.12f;
        else if ((letter == '.' || letter == '?' || letter == '!') && speech.syllables.size() > sentence) {
            speech.syllables.back().height = letter == '?' ? 1.35f : 0.78f;
            speech.length += 0.25f;
            sentence = speech.syllables.size();
        }
    }
    return speech;
}

Sound Sing(const Speech& speech, float pitch) {
    Sound sound(speech.length + 0.1f);
    for (const Syllable& one : speech.syllables) {
        const float height = pitch * one.height;
        const auto open = static_cast<float>(std::string_view("uoiyea").find(one.vowel)) / 5;
        const float length = one.length * 1.25f;
        sound.Add({one.start, length, height, height * 0.94f, 1, Wave::Sine, 0.03f});
        sound.Add({one.start, length, 2 * height, 1.9f * height, 0.25f + 0.3f * open, Wave::Sine, 0.03f});
        sound.Add({one.start, length, 3 * height, 2.8f * height, 0.2f * open, Wave::Bell, 0.04f});
        sound.Add({one.start, 0.03f, 2400, 1800, 0.12f, Wave::Noise});
    }
    sound.Hall(0.08f);
    sound.SetPeak(0.35f);
    return sound;
}

// A mouth opens with each vowel. The shapes are those of people.cpp.
std::string MoveLips(const Speech& speech) {
    std::string text = "{ MANI line\n face\n 0.0\n " + std::to_string(2 * speech.syllables.size()) + "\n";
    const auto key = [&](float time, const std::string& shape) {
        text += "{ MFRM key\n " + std::to_string(time) + "\n " + shape + "\n}\n";
    };
    for (const Syllable& one : speech.syllables) {
        key(one.start, std::string(1, one.vowel));
        key(one.start + 0.8f * one.length, "sl");
    }
    return text + "}\n";
}

void MakeDialog(const N5cHandle& dialog, const Path& game) {
    const N5String id = FindMember(dialog, "__id").GetString();
    const auto pitch = static_cast<float>(FindMember(dialog, "__voice").GetNumber());
    for (std::uint32_t i = 0; i < dialog.Count(); ++i) {
        const N5cHandle node = dialog.ValueAt(i), number = FindMember(node, "id");
        if (!number)
            continue;
        const std::string name = "Dialog" + std::string(number.GetString());
        const Speech speech = Divide(FindMember(node, "text").GetString());
        WriteBytes(game / "Sound" / std::string(id) / (name + ".wav"), Sing(speech, pitch).WaveFile());
        WriteBytes(game / "LipSync" / std::string(id) / (name + ".tlm"), MoveLips(speech));
    }
}

constexpr struct {
    const char* name;
    float length; // seconds
    Tone tones[2];
} PhoneSounds[] = {
    {"ringin", 1.4f, {{0, 0.5f, 660, 660, 1, Wave::Bell}, {0.25f, 0.9f, 880, 880, 1, Wave::Bell}}},
    {"busy_01", 0.7f, {{0, 0.3f, 425, 425, 1, Wave::Sine, 0.02f}, {0, 0.3f, 850, 850, 0.1f}}},
    {"Horn_00", 3, {{0, 0.9f, 425, 425, 1, Wave::Sine, 0.02f}, {0, 0.9f, 430, 430, 0.4f}}},
};

} // namespace

void MakeVoices(const Path& content, const Path& game) {
    N5cVM machine(N5cVM::Visibility::ThisThread);
    machine.RunFile((content / "files" / "Missions" / "Dialogs.n5c").string());
    const N5cHandle globals = machine.GetGlobalTable();
    for (std::uint32_t i = 0; i < globals.Count(); ++i)
        if (FindMember(globals.ValueAt(i), "__id"))
            MakeDialog(globals.ValueAt(i), game);
    // For whoever has no voice of his own.
    WriteBytes(game / "Sound" / "Mission01" / "default.wav", Sing(Divide("Hm, hm. Ja?"), 160).WaveFile());
    for (const auto& [name, length, tones] : PhoneSounds) {
        Sound sound(length);
        for (const Tone& tone : tones)
            sound.Add(tone);
        sound.SetPeak(0.25f);
        WriteBytes(game / "Sound" / "Phone" / (std::string(name) + ".wav"), sound.WaveFile());
    }
}
