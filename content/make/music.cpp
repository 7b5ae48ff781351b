/*
 * Plays each piece of a table into a Sound of its own and writes it as an ogg file. Phrases are
 * kept as text; a Section picks one and the layers that play it, and a Piece strings sections
 * together with a tempo, a key and rhythm patterns. MakeMusic gives each piece a thread, where
 * Perform sizes the Sound by the number of chords, lets a Player walk through the sections and
 * then adds the noises of the room. Echo, hall and master follow once the last tone is in. Player
 * counts in beats and half tones, and turns to seconds and hertz just as it adds a tone.
 */
#include "content/make/steps.h"
#include "content/make/synth.h"

#include <array>
#include <cmath>
#include <future>
#include <random>
#include <sstream>
#include <string>
#include <string_view>
#include <vector>

// The game's music. One theme stands in all of it, each time in another tempo, key and dress.

namespace {

// Four beats a bar. Notes are a letter with its octave and a length in beats, '-' is a rest and '|' only
// helps to read.
struct Phrase {
    // The number of chords alone decides how long a phrase lasts, in Player::Play as well as in
    // CountBeats.
    const char* chords; // one a bar
    // The lengths have to add up to four beats for each chord, or the melody stops early or runs
    // into the next section: Theme has 8 chords and 32 beats. Every sign, '|' too, needs a blank
    // on both sides, because the text is read word by word.
    const char* melody;
};

constexpr Phrase Theme = {"Dm Bb F C Dm Gm C Dm",
                          "a4 1.5 d5 .5 e5 1 f5 1 | f5 1.5 e5 .5 d5 2 | c5 1.5 a4 .5 c5 1 d5 1 | e5 3 - 1 | "
                          "a4 1.5 d5 .5 e5 1 f5 1 | g5 1.5 f5 .5 d5 2 | e5 1 d5 1 c5 1 e5 1 | d5 3 - 1"};
constexpr Phrase Bridge = {"F C Gm Dm Bb F C A",
                           "c5 1 f5 2 g5 1 | e5 3 c5 1 | d5 1 g5 2 a5 1 | f5 3 d5 1 | "
                           "f5 1.5 d5 .5 bb4 1 d5 1 | c5 2 a4 2 | g4 1 c5 1 e5 1 g5 1 | e5 2 c#5 2"};
constexpr Phrase Rest = {"Dm Bb Gm A", "- 2 d5 2 | f5 3 e5 1 | - 2 d5 1 bb4 1 | a4 4"};
constexpr Phrase Closing = {"Dm Bb F C D", "a4 1.5 d5 .5 e5 1 f5 1 | f5 1.5 e5 .5 d5 2 | "
                                           "c5 1.5 a4 .5 c5 1 d5 1 | e5 2 g5 2 | f#5 4"};

// Bits that a Section joins with '|', so one more layer would need the next power of two, 64.
enum Layer : unsigned {
    Strings = 1, // hold each chord
    Bass = 2,
    Ripple = 4, // the chord's notes one after the other
    Lead = 8,
    Answer = 16, // the melody two beats later, from afar
    Drums = 32,
};

struct Section {
    const Phrase* phrase;
    unsigned layers;
    // One octave is 12 half tones, so 1 doubles the pitch of Lead and Answer. The other layers
    // stay where they are.
    int octave = 0; // of the melody
};

struct Piece {
    const char* name;
    float tempo; // beats a minute
    // Reaches all that goes through Player::Add. Drums and the noises of a room keep their pitch.
    int key;     // half tones above D minor
    Wave voice;  // of the melody
    float attack;
    int ripples;          // a beat
    float swing;          // how late every second half of a beat comes, in beats
    // Needs all eight signs, since PlayBar reads eight without asking for the length. A '.' is
    // silence.
    const char* bass;     // for each half beat of a bar: '1', '3' and '5' of the chord
    // The order has to match the tones in Player::Beat. A pattern may be short or empty, and what
    // it lacks is silent.
    const char* drums[3]; // for each half beat of a bar: low, snare, cymbal
    float level;
    bool endless;
    std::vector<Section> sections;
    void (*surroundings)(Sound& sound, float length) = nullptr; // what else is heard in that room
};

// ---- Rooms

// Things that happen now and then, each at another place and a little higher or lower.
void Scatter(Sound& sound, float length, float pause, const std::vector<Tone>& things) {
    // The seed comes from the first tone's pitch, so every run gives the same noises, and calls
    // with different first pitches get different times. The list must not be empty.
    std::mt19937 random(static_cast<unsigned>(things.front().from));
    const auto part = [&random] { return static_cast<float>(random() % 1000) / 1000; };
    // The next one comes after 0.4 to 1.6 pauses: with a pause of 0.5, after 0.2 to 0.8 seconds.
    for (float time = pause * part(); time < length; time += pause * (0.4f + 1.2f * part())) {
        // Drawn once for the whole group, so that its tones stay together in place and pitch and
        // are heard as one thing.
        const float side = 1.6f * part() - 0.8f, pitch = 0.85f + 0.3f * part();
        for (Tone tone : things) {
            tone.start += time;
            tone.from *= pitch;
            tone.to *= pitch;
            tone.side = side;
            sound.Add(tone);
        }
    }
}

// Guests, whom nobody understands, and their glasses.
void FillBar(Sound& sound, float length) {
    // Five voices, each with its own seed through its pitch. A word is two syllables, the second
    // starting at 0.16 just before the first ends at 0.17, with a hiss on top.
    for (const float pitch : {112.0f, 127.0f, 148.0f, 205.0f, 231.0f})
        Scatter(sound, length, 0.5f,
                {{0, 0.17f, pitch, pitch * 0.94f, 0.035f, Wave::Pad, 0.04f},
                 {0.16f, 0.2f, pitch * 1.1f, pitch, 0.04f, Wave::Pad, 0.05f},
                 {0.02f, 0.3f, pitch * 4.1f, pitch * 3.3f, 0.025f, Wave::Noise, 0.08f}});
    Scatter(sound, length, 7, {{0, 0.25f, 2900, 2890, 0.03f, Wave::Bell}});
}

void FillHangar(Sound& sound, float length) {
    sound.Blow(95, 110, 0.16f);
    Scatter(sound, length, 9,
            {{0, 0.7f, 233, 231, 0.09f, Wave::Bell}, {0, 0.1f, 700, 250, 0.12f, Wave::Noise}});
    Scatter(sound, length, 14, {{0, 1.1f, 1500, 900, 0.05f, Wave::Noise, 0.05f}}); // a valve
    // The second tone starts at 1.6, the moment the first one ends: the lift stops with a thud.
    Scatter(sound, length, 21,
            {{0, 1.6f, 74, 92, 0.14f, Wave::Pad, 0.5f}, {1.6f, 0.25f, 120, 60, 0.16f}}); // a lift
}

// A clock that is for sale, and shelves that bear too much.
void FillShop(Sound& sound, float length) {
    // Even seconds tick at 1700, odd ones at 1400. Shop has 96 beats at 80 a minute, which is 72
    // seconds, so an even number of ticks keeps the alternation when the piece starts again. The
    // 0.1 leaves out a tick on the very end, which would fall together with the first.
    for (float time = 0; time < length - 0.1f; time += 1)
        sound.Add({time, 0.03f, std::fmod(time, 2.0f) < 1 ? 1700.0f : 1400.0f, 900, 0.07f, Wave::Noise,
                   0.001f, 0.6f});
    Scatter(sound, length, 11, {{0, 0.35f, 210, 260, 0.035f, Wave::Pad, 0.1f}});
    sound.Blow(160, 170, 0.05f);
}

const std::vector<Piece> pieces = {
    {"Menu",
     62,
     0,
     Wave::Bell,
     0.01f,
     1,
     0,
     "1.......",
     {"", "", ""},
     0.15f,
     true,
     {{&Rest, Strings | Ripple},
      {&Theme, Strings | Lead | Answer},
      {&Rest, Strings | Ripple | Bass | Lead},
      {&Bridge, Strings | Bass | Lead},
      {&Theme, Strings | Ripple | Bass | Lead | Answer, 1}}},
    {"Flight",
     86,
     2,
     Wave::Pad,
     0.12f,
     2,
     0,
     "1...5.1.",
     {"x.......", "", "....x..."},
     0.12f,
     true,
     {{&Rest, Strings | Ripple},
      {&Theme, Strings | Ripple | Bass | Lead},
      {&Bridge, Strings | Bass | Lead | Drums},
      {&Theme, Strings | Ripple | Bass | Lead | Answer | Drums},
      {&Rest, Strings | Ripple},
      {&Rest, Strings | Bass | Lead | Answer},
      {&Bridge, Strings | Ripple | Bass | Lead | Drums, 1}}},
    {"Fight",
     146,
     -3,
     Wave::Pad,
     0.04f,
     2,
     0,
     "11111151",
     {"x..x..x.", "..x...x.", "x.x.x.xx"},
     0.15f,
     true,
     {{&Rest, Bass | Drums},
      {&Rest, Bass | Drums | Ripple},
      {&Theme, Strings | Bass | Lead | Drums},
      {&Theme, Strings | Bass | Lead | Drums | Ripple, 1},
      {&Bridge, Strings | Bass | Lead | Drums},
      {&Rest, Strings | Drums},
      {&Rest, Strings | Bass | Ripple | Lead},
      {&Theme, Strings | Bass | Lead | Answer | Drums | Ripple},
      {&Bridge, Strings | Bass | Lead | Drums | Ripple, 1},
      {&Rest, Strings | Bass | Drums}}},
    {"Bar",
     104,
     5,
     Wave::Bell,
     0.005f,
     1,
     0.16f,
     "1.3.5.3.",
     {"", "..x...x.", "x.xxx.xx"},
     0.11f,
     true,
     {{&Rest, Bass | Drums},
      {&Theme, Bass | Drums | Lead},
      {&Bridge, Bass | Drums | Lead | Strings},
      {&Theme, Bass | Drums | Ripple},
      {&Rest, Bass | Lead},
      {&Rest, Bass | Ripple | Drums},
      {&Theme, Bass | Drums | Lead | Answer},
      {&Bridge, Bass | Drums | Ripple | Lead, -1}},
     FillBar},
    {"Hangar",
     60,
     -2,
     Wave::Sine,
     0.1f,
     1,
     0,
     "1.......",
     {"", "", ""},
     0.1f,
     true,
     {{&Rest, Strings}, {&Theme, Strings | Bass}, {&Rest, Strings | Lead | Answer}},
     FillHangar},
    {"Shop", // somebody winds up a musical box
     80,
     7,
     Wave::Bell,
     0.003f,
     1,
     0,
     "1...3...",
     {"", "", ""},
     0.07f,
     true,
     {{&Rest, Ripple}, {&Theme, Lead | Ripple, 1}, {&Rest, Lead}, {&Bridge, Lead | Bass, 1}},
     FillShop},
    {"Ground",
     68,
     -5,
     Wave::Sine,
     0.08f,
     2,
     0,
     "1...5...",
     {"", "", ""},
     0.11f,
     true,
     {{&Rest, Strings},
      {&Theme, Strings | Ripple | Lead, 1},
      {&Rest, Strings | Bass | Ripple},
      {&Bridge, Strings | Bass | Lead},
      {&Rest, Strings | Lead | Answer},
      {&Theme, Strings | Ripple | Bass | Lead | Answer}}},
    {"Closing",
     104,
     2,
     Wave::Pad,
     0.05f,
     2,
     0,
     "1.1.5.1.",
     {"x...x...", "..x...x.", ""},
     0.15f,
     false,
     {{&Closing, Strings | Bass | Lead | Ripple | Drums}}},
};

// Half tones above the A of 220 hertz, for the letter of a note or chord with its sharp or flat, in the
// octave of that A.
int ReadLetter(const std::string& name) {
    constexpr int steps[] = {0, 2, 3, 5, 7, 8, 10}; // a to g
    const int sharp = name.size() > 1 && name[1] == '#', flat = name.size() > 1 && name[1] == 'b';
    // Setting bit 32 makes a capital small, so chords and notes share the table. "Bb" gives 2 - 1
    // = 1.
    return steps[(name[0] | 32) - 'a'] + sharp - flat;
}

// Half tones above 220 hertz: "a4" is 0 + 12 * (4 - 3) = 12, or 440 hertz, and "d5" is 5 + 12 * (5
// - 4) = 17. The octave is the last sign, so it has one digit.
int ReadNote(const std::string& name) { // octaves are counted from c
    const int letter = ReadLetter(name), octave = name.back() - '0';
    // The table starts at a, but the octave number goes up at c. From c on, at 3 half tones, a
    // letter therefore belongs to the number that is one higher.
    return letter + 12 * (octave - (letter >= 3 ? 4 : 3));
}

std::array<int, 3> ReadChord(const std::string& name) {
    const int root = ReadLetter(name);
    // Root, third and fifth. A last 'm' makes the third minor: "Dm" is {5, 8, 12}, while "Bb" is
    // {1, 5, 8}.
    return {root, root + (name.back() == 'm' ? 3 : 4), root + 7};
}

// Turns sections into tones, one after the other. The only thing it carries from one section to
// the next is now, so they have to be played in their order. It keeps references, and both the
// piece and the sound must outlive it.
class Player {
public:
    Player(const Piece& piece, Sound& sound)
        : piece(piece)
        , sound(sound)
        , beat(60 / piece.tempo) {}

    void Play(const Section& section) {
        std::istringstream chords(section.phrase->chords);
        // The bars move now to the end of the section, but the melody has to start where they
        // started.
        const float first = now;
        for (std::string name; chords >> name; now += 4)
            PlayBar(section.layers, ReadChord(name));
        if (section.layers & Lead)
            PlayMelody(section, first, 0.26f, 0);
        // The same notes again, softer and to one side. They run two beats into whatever follows
        // the section.
        if (section.layers & Answer)
            PlayMelody(section, first + 2, 0.07f, 0.7f);
    }

private:
    void PlayBar(unsigned layers, const std::array<int, 3>& chord) {
        // Five beats in a bar of four let each chord fade into the next. Its three notes are
        // spread over -0.6, 0 and 0.6, and take one beat to swell.
        if (layers & Strings)
            for (std::size_t i = 0; i < chord.size(); ++i)
                Add(now, 5, chord[i], 0.11f, Wave::Pad, beat, static_cast<float>(i) * 0.6f - 0.6f);
        // Goes up through the chord one octave higher, then two, and starts over. With 2 ripples a
        // beat, notes 0 to 2 are one octave up, 3 to 5 two, and 6 and 7 one again.
        if (layers & Ripple)
            for (int i = 0; i < 4 * piece.ripples; ++i)
                Add(now + Swing(static_cast<float>(i) / static_cast<float>(piece.ripples)), 2,
                    chord[static_cast<std::size_t>(i % 3)] + 12 * (1 + i / 3 % 2), 0.06f, Wave::Bell, 0.005f,
                    i % 2 == 0 ? -0.5f : 0.5f);
        for (std::size_t half = 0; half < 8; ++half) {
            const float start = now + Swing(static_cast<float>(half) / 2);
            // '1', '3' and '5' become 0, 1 and 2 in the chord, two octaves down. Any other sign
            // but '.' would reach a wrong place.
            if (layers & Bass)
                if (const char note = piece.bass[half]; note != '.')
                    Add(start, 1.2f, chord[static_cast<std::size_t>(note - '1') / 2] - 24, 0.28f, Wave::Bell,
                        0.01f, 0);
            if (layers & Drums)
                Beat(start, half);
        }
    }

    // Goes past Add, as drums have no key, and so has to turn beats into seconds by itself.
    void Beat(float start, std::size_t half) {
        const Tone tones[] = {{0, 0.22f, 130, 42, 0.6f, Wave::Sine, 0.002f},
                              {0, 0.16f, 1700, 1200, 0.22f, Wave::Noise, 0.002f, 0.2f},
                              {0, 0.05f, 7000, 7500, 0.10f, Wave::Noise, 0.001f, -0.3f}};
        for (std::size_t i = 0; i < std::size(tones); ++i) {
            const std::string_view hits = piece.drums[i];
            if (half >= hits.size() || hits[half] != 'x')
                continue;
            Tone tone = tones[i];
            tone.start = start * beat;
            sound.Add(tone);
        }
    }

    void PlayMelody(const Section& section, float start, float volume, float side) {
        std::istringstream notes(section.phrase->melody);
        for (std::string name; notes >> name;) {
            if (name == "|")
                continue;
            float length = 0;
            notes >> length;
            if (name != "-")
                Add(Swing(start), length * 1.3f, ReadNote(name) + 12 * section.octave, volume, piece.voice,
                    piece.attack, side);
            // Rests move the time on as well. The sounding length of 1.3 only makes notes overlap
            // and has no part in the count.
            start += length;
        }
    }

    // The second half of a beat comes later in a piece that swings.
    float Swing(float time) const { return time + (time - std::floor(time) >= 0.5f ? piece.swing : 0); }

    // The one place where the key is added. 12 half tones double the pitch, and 0 is 220 hertz.
    void Add(float start, float beats, int note, float volume, Wave wave, float attack, float side) {
        const float pitch = 220 * std::exp2(static_cast<float>(note + piece.key) / 12);
        sound.Add({start * beat, beats * beat, pitch, pitch, volume, wave, attack, side});
    }

    const Piece& piece;
    Sound& sound;
    const float beat; // seconds
    float now = 0;    // beats
};

// Has to count as Play does, four beats a chord, since the length of the Sound rests on it.
float CountBeats(const Piece& piece) {
    float beats = 0;
    for (const Section& section : piece.sections) {
        std::istringstream chords(section.phrase->chords);
        for (std::string name; chords >> name;)
            beats += 4;
    }
    return beats;
}

void Perform(const Piece& piece, const Path& folder) {
    // A piece that ends gets 2.5 seconds more for its last notes: Closing has 20 beats at 104 a
    // minute, about 11.5 seconds, and so gets about 14.
    Sound sound(CountBeats(piece) * 60 / piece.tempo + (piece.endless ? 0 : 2.5f), piece.endless);
    Player player(piece, sound);
    for (const Section& section : piece.sections)
        player.Play(section);
    if (piece.surroundings)
        piece.surroundings(sound, CountBeats(piece) * 60 / piece.tempo);
    // 90 / tempo is one and a half beats in seconds, so the echo keeps time with the piece.
    sound.Echo(90 / piece.tempo, 0.22f);
    sound.Hall(0.3f);
    sound.Master(piece.level);
    WriteBytes(folder / (std::string(piece.name) + ".ogg"), sound.OggFile(0.3f));
}

} // namespace

void MakeMusic(const Path& game) {
    std::vector<std::future<void>> work;
    // The threads share only the table and the folder, which they just read, and each one writes a
    // file of its own name.
    for (const Piece& piece : pieces)
        work.push_back(std::async(std::launch::async, [&] { Perform(piece, game / "Sound" / "Music"); }));
    // Waits for all of them, as they hold a reference to game, and passes on an exception from
    // any. If one is thrown here, the remaining futures still wait for their threads as they are
    // destroyed.
    for (std::future<void>& piece : work)
        piece.get();
}
