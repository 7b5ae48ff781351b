/*
 * Makes three short films with their sound. Each card function draws its letters once, lays out
 * its tones and gives MakeFilm a function in two stages: the outer one prepares what holds for a
 * whole picture, the inner one gives the light of a single pixel. That light is a sum of sky,
 * letters, glow and flares, and Film::Add cuts what goes beyond full brightness. The sound must be
 * complete before MakeFilm is called, because Film writes it out when it is constructed.
 */
#include "content/opening/film.h"
#include "content/opening/light.h"
#include "content/opening/opening.h"

// Three short films.

namespace {

constexpr float Middle = Film::Width / 2.0f;

// The films are told in seconds of their own and shown this much faster: nobody waits long for the menu.
constexpr float Pace = 4;

// Takes the film's own seconds, as the pictures do, so both stay together when Pace changes.
// Frequencies are not divided: a tone at 0.8 for 1.7 seconds begins at 0.2 and lasts 0.425, at the
// same pitch.
class Score {
public:
    explicit Score(float seconds)
        : track(seconds / Pace) {}
    void AddTone(float start, float length, float frequency, float loudness) {
        track.AddTone(start / Pace, length / Pace, frequency, loudness);
    }
    void AddSweep(float start, float length, float loudness) {
        track.AddSweep(start / Pace, length / Pace, loudness);
    }

    SoundTrack track;
};

// `paint` gives the light of a place at a moment.
void MakeFilm(const Path& file, float seconds, const Score& sound,
              const std::function<Paint(float time)>& paint) {
    Film film(file, sound.track);
    // 2.6 seconds become 0.65 on the screen, which is 16.25 pictures, cut to 16. From one to the
    // next, 0.16 of the film's seconds go by.
    const int pictures = static_cast<int>(seconds / Pace * Film::Rate);
    for (int i = 0; i < pictures; ++i) {
        const float time = static_cast<float>(i) * Pace / Film::Rate;
        const float light = Ramp(0, 0.25f, time) * (1 - Ramp(seconds - 0.45f, seconds - 0.05f, time));
        // Called once for a picture. The function it returns runs in several threads at once, so
        // it may only read what it shares.
        const Paint place = paint(time);
        film.Add([&](float x, float y) { return place(x, y) * light; });
    }
    film.End();
}

// The sky, with its point (x0, y0) in the middle and so many of its pixels to one of the film's.
Colour Sky(const Canvas& sky, float x0, float y0, float scale, float x, float y) {
    // A scale under 1 enlarges the sky: at 0.9 the film's 640 columns show 576 of the sky's.
    return Look(sky, x0 + (x - Middle) * scale, y0 + (y - Film::Height / 2.0f) * scale);
}

} // namespace

// A spark runs along a line and lights the letters on it.
void MakeFirstCard(const std::string& fontFile, const Canvas& sky, const Path& file) {
    constexpr float seconds = 2.6f, track = 268;
    Canvas name(Film::Width, Film::Height), line(Film::Width, Film::Height);
    WriteCentred(name, fontFile, 92, Middle, 250, "KESTA", 26);
    WriteCentred(line, fontFile, 20, Middle, 304, "PRESENTS", 12);
    const Shine letters(name), small(line);

    Score sound(seconds);
    sound.AddSweep(0.1f, 1.5f, 0.8f);
    sound.AddTone(0.7f, 1.8f, 110, 0.3f);
    sound.AddTone(0.8f, 1.7f, 165, 0.2f);
    sound.AddTone(1.0f, 1.5f, 440, 0.06f);

    MakeFilm(file, seconds, sound, [&](float time) {
        // The spark starts 60 pixels left of the picture and ends 100 right of it, so it is not
        // seen to appear or stop.
        const float spark = -60 + 800 * Ramp(0.1f, 1.5f, time), word = Ramp(1.2f, 1.7f, time);
        // time, spark and word are copied, since they are gone once the outer function returns.
        // The letters outlive the film and are taken by reference.
        return [&, time, spark, word](float x, float y) {
            const float dx = std::abs(x - spark), dy = std::abs(y - track);
            // The edges run backwards: letters are fully lit from 50 pixels behind the spark and
            // dark from 6 ahead of it.
            const float lit = Ramp(spark + 6, spark - 50, x), hot = std::exp(-dx / 45);
            const float ray = std::exp(-dy / 1.2f), flare = std::exp(-std::hypot(dx, dy) / 14);
            const Shine::Light light = letters.At(x, y);
            return Sky(sky, 300 + time * 8, 225, 0.9f, x, y) * 0.55f +
                   Mix(Pale, Amber, hot) * (light.letter * lit) + Cyan * (light.glow * lit * 0.45f) +
                   Amber * (light.glow * hot * 1.4f + flare + ray * std::exp(-dx / 90)) +
                   Cyan * (ray * lit * 0.35f * Ramp(310, 180, std::abs(x - Middle))) +
                   Pale * (small.At(x, y).letter * word * 0.8f);
        };
    });
}

// The sun comes round a dark moon and leaves a horn of light.
void MakeSecondCard(const std::string& fontFile, const Canvas& sky, const Path& file) {
    constexpr float seconds = 2.8f, moonX = Middle, moonY = 178, radius = 74;
    Canvas name(Film::Width, Film::Height);
    WriteCentred(name, fontFile, 58, Middle, 344, "VELDHORN", 20);
    const Shine letters(name);

    Score sound(seconds);
    sound.AddTone(0, 2.6f, 73.4f, 0.4f);
    sound.AddTone(0.4f, 2.2f, 146.8f, 0.25f);
    sound.AddTone(0.9f, 1.8f, 220, 0.15f);
    sound.AddTone(1.2f, 1.5f, 587, 0.05f);

    MakeFilm(file, seconds, sound, [&](float time) {
        const float angle = 2.5f - 1.9f * Ramp(0, 2.2f, time);
        // Rows count downwards, so the sine is turned round: the sun goes from the upper left over
        // the top to the upper right.
        const float sunX = std::cos(angle), sunY = -std::sin(angle);
        const float word = Ramp(0.9f, 1.7f, time), stretch = 1 + 0.10f * (1 - Ramp(0.8f, 2.6f, time));
        return [&, time, sunX, sunY, word, stretch](float x, float y) {
            const float dx = (x - moonX) / radius, dy = (y - moonY) / radius, distance = std::hypot(dx, dy);
            const float towards = (dx * sunX + dy * sunY) / std::max(distance, 0.01f);
            // Goes from 0 to 1 across one pixel at the moon's edge, which hides the sky behind the
            // moon without a jagged outline.
            const float outside = std::clamp((distance - 1) * radius + 0.5f, 0.0f, 1.0f);
            const float lit = Ramp(0.1f, 1, towards);
            // Inside the edge the rim is wider where it is lit: a tenth of a radius in, exp(-1.28)
            // or 0.28 is left at full light, but almost nothing at none.
            const float rim =
                distance < 1 ? std::exp((distance - 1) * 16 / (0.25f + lit)) : std::exp((1 - distance) * 34);
            const float corona = outside * std::exp((1 - distance) * 3.2f) * std::pow(lit, 3.0f);
            const Shine::Light light = letters.At(Middle + (x - Middle) / stretch, y);
            return Sky(sky, 330, 245 + time * 6, 1, x, y) * (0.6f * outside) +
                   Mix(Cyan, Pale, lit) * (rim * std::pow(lit, 1.5f) * 1.1f) + Amber * (corona * 0.35f) +
                   Pale * (light.letter * word) + Cyan * (light.glow * word * 0.5f);
        };
    });
}

// Away from the sun until the whole planet is seen, and the game's name over it.
void MakeTitleCard(const std::string& fontFile, const Canvas& sky, const Path& file) {
    constexpr float seconds = 4.4f, sunX = 657, sunY = 514; // in the sky
    Canvas name(Film::Width, Film::Height), line(Film::Width, Film::Height);
    WriteGameName(name, fontFile, 78, Middle, 190, 10);
    WriteCentred(line, fontFile, 19, Middle, 232, "THE LONG WAY HOME", 9);
    const Shine letters(name, 18), small(line);

    Score sound(seconds);
    sound.AddSweep(0, 2, 0.7f);
    for (const float frequency : {55.0f, 82.4f, 110.0f, 164.8f, 246.9f})
        sound.AddTone(0.3f, 4, frequency, 0.2f);
    sound.AddTone(1.9f, 2.4f, 329.6f, 0.10f);
    sound.AddTone(2.2f, 2.1f, 493.9f, 0.07f);

    MakeFilm(file, seconds, sound, [&](float time) {
        // Ends at 1.6 round the sky's (512, 384), where 640 by 480 pixels take in 1024 by 768. The
        // ramp starts before time 0, so the view is already moving in the first picture.
        const float away = Ramp(-0.6f, 3.6f, time), scale = 0.75f + 0.85f * away;
        const float x0 = sunX + (512 - sunX) * away, y0 = sunY + (384 - sunY) * away;
        const float glare = 0.9f * std::exp(-time * 1.8f);
        const float word = Ramp(1.5f, 2.4f, time), below = Ramp(2.2f, 2.9f, time);
        return [&, x0, y0, scale, glare, word, below](float x, float y) {
            const float skyX = x0 + (x - Middle) * scale, skyY = y0 + (y - 240) * scale;
            // Measured in the sky's pixels, so the glare stays on the sun while the view draws
            // back.
            const float fromSun = std::hypot(skyX - sunX, skyY - sunY);
            const Shine::Light light = letters.At(x, y);
            return Look(sky, skyX, skyY) + Amber * (glare * std::exp(-fromSun / 120)) +
                   Pale * (light.letter * word) + Cyan * (light.glow * word * 0.6f) +
                   Amber * (small.At(x, y).letter * below * 0.9f);
        };
    });
}
