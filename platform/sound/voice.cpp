/*
 * Plays one voice into the mix: Mix works out the step and the gains, resamples the samples to the
 * mix's rate, runs the echo, adds the result and moves the cursor, setting events on the way.
 * Start, Stop and CutOff only set state that the next Mix acts on. A sound broken off in the
 * middle leaves cut and cutAt behind, and one more block fades it from there. The mixer's lock
 * must be held throughout.
 */
#include "platform/sound/voice.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace mixer {
namespace {

// Positions and steps are fixed-point numbers with 32 bits for the fraction, so half a frame is 1
// << 31.
constexpr std::uint64_t OneFrame = std::uint64_t(1) << 32;
constexpr float SpeedOfSound = 340; // units a second

float Length(const Vector& v) { return std::sqrt(v.x * v.x + v.y * v.y + v.z * v.z); }

float FromDecibels(LONG hundredths) {
    // -2000 is 20 decibels down and gives 0.1. The minimum gives exactly 0, which lets Mix skip
    // silent voices.
    return hundredths <= DSBVOLUME_MIN ? 0 : std::pow(10.0f, float(hundredths) / 2000);
}

float ReadSample(const BYTE* sample, bool wide) {
    // 8-bit samples are unsigned around 128: 0 becomes -1 and 128 becomes 0. Wider ones are
    // signed, low byte first.
    if (!wide)
        return (int(*sample) - 128) / 128.0f;
    return std::int16_t(sample[0] | sample[1] << 8) / 32768.0f;
}

// Frames from the position on as left and right in turn; a single channel goes to both, of many the first two
// are heard. Behind the end come the first frames again, or silence.
void Decode(const Samples& samples, std::size_t position, bool looping, std::span<float> frames) {
    const WAVEFORMATEX& format = samples.format;
    const bool wide = format.wBitsPerSample == 16;
    // With 0 for a single channel, both sides read the same sample.
    const std::size_t second = format.nChannels > 1 ? format.wBitsPerSample / 8 : 0;
    const std::size_t total = samples.Frames();
    // Each pass copies one unbroken run: from frame 990 of 1000, 30 looping frames come as 10 and
    // then 20. The span must hold whole pairs, or the last pass would never finish.
    for (std::size_t i = 0; i < frames.size();) {
        if (position == total) {
            if (!looping) {
                std::fill(frames.begin() + i, frames.end(), 0.0f);
                return;
            }
            position = 0;
        }
        const std::size_t end = i + std::min((frames.size() - i) / 2, total - position) * 2;
        const BYTE* sample = samples.bytes.data() + position * format.nBlockAlign;
        position += (end - i) / 2;
        for (; i < end; i += 2, sample += format.nBlockAlign) {
            frames[i] = ReadSample(sample, wide);
            frames[i + 1] = ReadSample(sample + second, wide);
        }
    }
}

void FadeOut(std::span<float> sound) {
    const float frames = float(sound.size() / 2);
    for (std::size_t i = 0; i < sound.size(); ++i)
        sound[i] *= 1 - float(i / 2) / frames;
}

// A placed sound gets its sides from the gains alone, so its recorded channels are merged first.
void FoldToOneChannel(std::span<float> sound) {
    for (std::size_t i = 0; i + 1 < sound.size(); i += 2)
        sound[i] = sound[i + 1] = (sound[i] + sound[i + 1]) / 2;
}

} // namespace

void Voice::Start(bool loop) {
    if (playing && lastsFor == 0)
        return;
    if (!playing) {
        // Stopped and started again before the next block with the cursor unmoved, the voice
        // simply goes on. Otherwise it begins anew, and what was cut off still fades.
        justStarted = !cut || position != cutAt;
        if (echo)
            echo->Silence();
    }
    cut = cut && justStarted; // what goes on where it was is not cut off
    playing = true;
    looping = loop;
    lastsFor = 0;
}

void Voice::CutOff() {
    // A voice that has not been mixed yet has nothing to fade, and one in a soft stop has been cut
    // off already.
    if (!playing || justStarted || lastsFor > 0)
        return;
    cut = true;
    cutAt = position;
    cutFrom.reset();
}

void Voice::Write(std::size_t offset, std::span<const BYTE> bytes) {
    // The first write after a cut saves the old samples, so that the fade does not play the new
    // ones.
    if (cut && !cutFrom)
        cutFrom = std::make_unique<Samples>(*samples);
    // With 1000 bytes, 300 written at 900 put 100 at the end and 200 at the beginning. The offset
    // must lie inside the ring.
    const std::size_t first = std::min(bytes.size(), samples->bytes.size() - offset);
    std::copy_n(bytes.begin(), first, samples->bytes.begin() + offset);
    std::copy(bytes.begin() + first, bytes.end(), samples->bytes.begin());
}

void Voice::Stop(bool told) {
    // CutOff needs playing to be still true, so it comes before End.
    CutOff();
    End(told);
}

void Voice::End(bool told) {
    if (!playing)
        return;
    playing = false;
    lastsFor = 0;
    if (!told)
        return;
    for (const DSBPOSITIONNOTIFY& notification : notifications) {
        if (notification.dwOffset == DSBPN_OFFSETSTOP)
            notification.event->Set();
    }
}

// How far a frame of the mix moves the position.
std::uint64_t Voice::Step(DWORD rate, float dopplerFactor) const {
    // 22050 Hz in a mix of 44100 gives 0.5, half a frame of the samples for each frame of the mix.
    double speed = double(frequency ? frequency : samples->format.nSamplesPerSec) / rate;
    const float distance = Length(place.position);
    if (IsPlaced() && distance > 0) {
        const Vector &p = place.position, &v = place.velocity;
        // The part of the velocity that points away from the listener. At 340 units a second the
        // pitch halves; the clamp keeps the factor between a quarter and 4.
        const float leaving = (p.x * v.x + p.y * v.y + p.z * v.z) / distance * dopplerFactor;
        // What comes faster than its sound would have no pitch at all.
        speed *= SpeedOfSound / (SpeedOfSound + std::clamp(leaving, -0.75f * SpeedOfSound, 3 * SpeedOfSound));
    }
    // Never 0, because Reach divides by it.
    return std::max<std::uint64_t>(1, std::uint64_t(speed * double(OneFrame)));
}

Gains Voice::WantedGains() const {
    const float level = FromDecibels(volume);
    // A pan lowers the far side only: 2000 leaves the right at full level and takes the left down
    // to 0.1.
    Gains wanted{level * FromDecibels(std::min<LONG>(0, -pan)), level * FromDecibels(std::min<LONG>(0, pan))};
    if (!IsPlaced())
        return wanted;
    const float distance = Length(place.position);
    if ((capabilities & DSBCAPS_MUTE3DATMAXDISTANCE) && distance > place.maxDistance)
        return {0, 0};
    if (distance > place.minDistance) {
        // With a minimum of 1, distance 4 gives 0.25. Beyond the maximum distance the level falls
        // no further.
        const float falling = place.minDistance / std::min(distance, place.maxDistance);
        wanted.left *= falling;
        wanted.right *= falling;
    }
    // -1 is fully left, 1 fully right. At 0.5 the left gets about 0.71 while the right keeps 1.
    const float side = distance > 0 ? place.position.x / distance : 0;
    wanted.left *= std::sqrt(std::min(1.0f, 1 - side));
    wanted.right *= std::sqrt(std::min(1.0f, 1 + side));
    return wanted;
}

// How many of the mix's next frames the sound still reaches.
std::size_t Voice::Reach(std::size_t frames, std::uint64_t step) const {
    if (looping || lastsFor > 0)
        return frames;
    const std::uint64_t left = samples->Frames() * OneFrame - position;
    // Rounded up, so that the last step reaches the end and Advance can stop the voice: 100 frames
    // left at a step of 1.5 take 67.
    return std::min<std::size_t>(frames, (left + step - 1) / step);
}

// The next frames at the mix's rate.
void Voice::Resample(const Samples& source, std::span<float> sound, std::uint64_t from,
                     std::uint64_t step) const {
    const std::size_t count = sound.size() / 2;
    std::uint64_t at = from % OneFrame;
    if (step == OneFrame && at == 0)
        return Decode(source, from / OneFrame, looping, sound);
    thread_local std::vector<float> frames;
    // Room for the last frame read and its right neighbour: 4 frames from 0.5 at a step of 1.5 end
    // at 5.0, which needs frames 0 to 6.
    frames.resize(((at + step * (count - 1)) / OneFrame + 2) * 2);
    Decode(source, from / OneFrame, looping, frames);
    for (std::size_t i = 0; i < count; ++i, at += step) {
        const float* frame = &frames[at / OneFrame * 2];
        const float part = float(at % OneFrame) / float(OneFrame);
        sound[i * 2] = frame[0] + (frame[2] - frame[0]) * part;
        sound[i * 2 + 1] = frame[1] + (frame[3] - frame[1]) * part;
    }
}

void Voice::Notify(std::size_t from, std::size_t distance) const {
    const std::size_t size = samples->bytes.size();
    for (const DSBPOSITIONNOTIFY& notification : notifications) {
        // Measures forward from the cursor around the ring: with 1000 bytes, from 900 over 200,
        // offset 50 is 150 away and is set. DSBPN_OFFSETSTOP is never below the size.
        if (notification.dwOffset < size && (notification.dwOffset + size - from) % size < distance)
            notification.event->Set();
    }
}

void Voice::Advance(std::uint64_t distance) {
    const std::uint64_t end = samples->Frames() * OneFrame;
    const std::size_t align = samples->format.nBlockAlign;
    const std::uint64_t before = position;
    position += distance;
    const bool ended = !looping && position >= end;
    // Capped at the end, so a sound that stops there sets no events for offsets at the beginning.
    const std::uint64_t reached = ended ? end : position;
    // Counts between whole frames, so the ranges of successive blocks meet without gap or overlap.
    // Comes before End, which sets the stop events.
    if (!notifications.empty())
        Notify(before / OneFrame * align, (reached / OneFrame - before / OneFrame) * align);
    position = ended ? 0 : position % end;
    if (ended)
        End(true);
}

// Gains glide over the length of a block: a jump would click.
void Voice::AddTo(std::span<float> mix, std::span<const float> sound, Gains wanted) {
    const float frames = float(mix.size() / 2);
    const float left = (wanted.left - gains.left) / frames, right = (wanted.right - gains.right) / frames;
    for (std::size_t i = 0; i < sound.size(); i += 2) {
        const float frame = float(i / 2);
        mix[i] += sound[i] * (gains.left + left * frame);
        mix[i + 1] += sound[i + 1] * (gains.right + right * frame);
    }
}

// Begun anew, it fades beside itself.
void Voice::MixCutOff(std::span<float> mix, std::uint64_t step) {
    std::vector<float> sound(mix.size());
    // Uses the gains of the last block, so Mix calls this before it changes them. The echo is left
    // out, as Start has silenced it for the new sound.
    Resample(cutFrom ? *cutFrom : *samples, sound, cutAt, step);
    FadeOut(sound);
    if (IsPlaced())
        FoldToOneChannel(sound);
    AddTo(mix, sound, gains);
    cut = false;
    cutFrom.reset();
}

void Voice::Mix(std::span<float> mix, DWORD rate, float dopplerFactor) {
    if (waitsForPlace)
        return;
    const std::uint64_t step = Step(rate, dopplerFactor);
    if (cut && playing && lastsFor == 0)
        MixCutOff(mix, step);
    const bool fades = std::exchange(cut, false);
    // A fade always fills the block; behind the end of the samples Decode supplies silence or the
    // loop.
    const std::size_t count = fades ? mix.size() / 2 : Reach(mix.size() / 2, step);
    const Gains wanted = WantedGains();
    // From the very beginning the sound comes at full level, to keep its attack; from the middle
    // it glides up from 0.
    if (justStarted)
        gains = position == 0 ? wanted : Gains{0, 0};
    justStarted = false;

    const bool heard = wanted.left > 0 || wanted.right > 0 || gains.left > 0 || gains.right > 0;
    // An echo must run even when unheard, or its line would stand still.
    if (heard || echo) {
        thread_local std::vector<float> sound;
        sound.assign(count * 2, 0.0f);
        // In a soft stop, once the fade is over, the echo is fed silence and only its tail is
        // heard.
        if (fades || lastsFor == 0)
            Resample(fades && cutFrom ? *cutFrom : *samples, sound, fades ? cutAt : position, step);
        if (fades)
            FadeOut(sound);
        if (IsPlaced())
            FoldToOneChannel(sound);
        if (echo)
            echo->Process(sound);
        AddTo(mix, sound, wanted);
    }
    gains = wanted;
    cutFrom.reset();

    // A stopped voice was here only to fade; its cursor stays.
    if (!playing)
        return;
    if (lastsFor == 0)
        return Advance(step * count);
    // Limited to what is left, since the unsigned count would otherwise wrap round and never end.
    lastsFor -= std::min<std::uint64_t>(lastsFor, count);
    if (lastsFor == 0)
        End(stopIsTold);
}

} // namespace mixer
