/*
 * Makes a sound and a lip movement for each line of the dialogs and radio calls, and a few tones
 * for the phone. MakeVoices runs the scripts in a machine of its own, then walks the global table:
 * whatever has an __id goes to MakeDialog, and radioCalls goes to MakeRadioCall. Both divide a
 * text into a Speech once and take sound and lips from it, so that the two agree. Dialogs are
 * sung; radio calls are pronounced if possible and sung otherwise.
 */
#include "content/make/speech.h"
#include "content/make/steps.h"
#include "engine/script/vm.h"

#include <algorithm>
#include <cmath>

// What people say, in soft tones: a syllable each, higher or lower as the sentence goes. The lines are those
// of the dialogs.

namespace {

// Gives an empty handle for whatever has no entries or lacks the member, so callers can ask any
// global or node without checking its type first.
N5cHandle FindMember(const N5cHandle& table, const char* name) {
    return table.Count() > 0 && table.HasMember(name) ? table.Member(name) : N5cHandle();
}

void MakeDialog(const N5cHandle& dialog, const Path& game) {
    const N5String id = FindMember(dialog, "__id").GetString();
    const auto pitch = static_cast<float>(FindMember(dialog, "__voice").GetNumber());
    for (std::uint32_t i = 0; i < dialog.Count(); ++i) {
        const N5cHandle node = dialog.ValueAt(i), number = FindMember(node, "id");
        // The dialog's own __id and __voice are among its values too; they have no id and are
        // passed over here.
        if (!number)
            continue;
        const std::string name = "Dialog" + std::string(number.GetString());
        const Speech speech = Divide(FindMember(node, "text").GetString());
        WriteBytes(game / "Sound" / std::string(id) / (name + ".wav"), Sing(speech, pitch).WaveFile());
        WriteBytes(game / "LipSync" / std::string(id) / (name + ".tlm"), MoveLips(speech));
    }
}

// ---- Calls over the radio, whose words are spoken

constexpr struct {
    const char *speaker, *options;
    float pitch; // hertz, where nobody can speak
} RadioVoices[] = {{"Mara", "-v en+f2 -p 46 -s 168", 205},
                   {"Tovi", "-v en-gb-scotland+m3 -p 18 -s 152", 118},
                   {"Ilan", "-v en-gb-x-rp+m7 -p 52 -s 172", 155},
                   {"Vera", "-v en-us+f5 -p 22 -s 150", 180},
                   {"", "-v en-us+m1 -p 34 -s 170", 140}}; // everybody else

// Narrow, too loud for its wire, and with a click at both ends.
Sound SendByRadio(std::vector<float> words) {
    constexpr float click = 0.06f; // seconds
    float slow = 0;
    for (float& sample : words) {
        slow += 0.3f * (sample - slow);
        sample = std::tanh(3.5f * slow);
    }
    TakeBass(words, 0.07f);
    // One second of words makes a sound of 1.22 seconds: a click, the words from 0.06 on, a click
    // at 1.06, and a tenth of a second to fade. The hiss lies under all but that last tenth.
    const float length = static_cast<float>(words.size()) / SampleRate;
    Sound sound(length + 2 * click + 0.1f);
    sound.Add(click, 0, words);
    sound.Add({0, length + 2 * click, 1900, 1900, 0.012f, Wave::Noise, 0.01f});
    for (const float start : {0.0f, length + click})
        sound.Add({start, click, 2600, 1500, 0.35f, Wave::Noise});
    return sound;
}

void MakeRadioCall(const std::string& name, const N5cHandle& lines, const Path& game) {
    for (std::uint32_t i = 0; i < lines.Count(); ++i) {
        const N5String speaker = lines.ValueAt(i).ValueAt(0).GetString(),
                       text = lines.ValueAt(i).ValueAt(1).GetString();
        // The entry with the empty speaker matches everybody, so the search always finds something
        // to dereference. It has to stay last, for entries behind it would never be reached.
        const auto& voice = *std::ranges::find_if(
            RadioVoices, [&](const auto& one) { return speaker == one.speaker || !*one.speaker; });
        const std::string file = name + std::to_string(i + 1);
        const Path folder = game / "Sound" / "Radio";
        Speech speech = Divide(text);
        const std::vector<float> words = Pronounce(text, voice.options, folder / file);
        Sound sound = words.empty() ? Sing(speech, voice.pitch) : SendByRadio(words);
        // Sung and spoken lines come out of different paths, so the loudness is set after both.
        sound.SetLoudness(SpokenLoudness);
        WriteBytes(folder / (file + ".ogg"), sound.OggFile(0.25f));
        if (!words.empty()) // the lips keep up with the words
            speech.Stretch(static_cast<float>(words.size()) / SampleRate);
        WriteBytes(game / "LipSync" / "Radio" / (file + ".tlm"), MoveLips(speech));
    }
}

// A sound longer than its tones ends in silence: busy_01 has 0.3 seconds of tone and 0.4 of pause.
// The two tones of Horn_00, 425 and 430 hertz, beat five times a second.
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
    for (const char* const file : {"Dialogs.n5c", "SmallTalk.n5c"})
        machine.RunFile((content / "files" / "Missions" / file).string());
    // Taken before Radio.n5c runs, and used again afterwards to find the radioCalls which that
    // script adds.
    const N5cHandle globals = machine.GetGlobalTable();
    for (std::uint32_t i = 0; i < globals.Count(); ++i)
        if (FindMember(globals.ValueAt(i), "__id"))
            MakeDialog(globals.ValueAt(i), game);
    machine.RunFile((content / "files" / "Missions" / "Radio.n5c").string());
    const N5cHandle calls = globals.Member("radioCalls");
    for (std::uint32_t i = 0; i < calls.Count(); ++i)
        MakeRadioCall(std::string(calls.KeyAt(i).GetString()), calls.ValueAt(i), game);
    // For whoever has no voice of his own.
    WriteBytes(game / "Sound" / "Mission01" / "default.wav", Sing(Divide("Hm, hm. Ja?"), 160).WaveFile());
    for (const auto& [name, length, tones] : PhoneSounds) {
        Sound sound(length);
        for (const Tone& tone : tones)
            sound.Add(tone);
        sound.SetLoudness(SpokenLoudness);
        WriteBytes(game / "Sound" / "Phone" / (std::string(name) + ".wav"), sound.WaveFile());
    }
}
