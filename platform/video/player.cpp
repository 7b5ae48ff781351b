/*
 * Plays a film with a thread of its own and the callback of the audio output, which meet in
 * SoundTrack. The thread in Run decodes ahead, moves the sound into the track and shows the
 * pictures that are due. The callback takes samples out, and the frames it counts are the clock
 * for the pictures. The constructor opens the file and queues the first sound, an owner window has
 * to be set before Play, and Play starts both sides. From then on the file and the screen belong
 * to the thread.
 */
#include "platform/sound/output.h"
#include "platform/video.h"
#include "platform/video/media_file.h"
#include "platform/video/screen.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <mutex>
#include <optional>
#include <thread>

namespace {

constexpr DWORD SoundRate = 44100;
// Bounds the memory for decoded pictures; at 25 a second it is 1.28 seconds of film.
constexpr std::size_t MostPicturesAhead = 32;

// Sound on its way to the loudspeaker. What is heard is also the film's clock.
class SoundTrack {
public:
    void Add(std::vector<float>& sound) {
        const std::lock_guard guard(lock);
        samples.insert(samples.end(), sound.begin(), sound.end());
        sound.clear();
    }

    std::size_t Ahead() const {
        const std::lock_guard guard(lock);
        // In frames, a left and a right sample each, like played.
        return samples.size() / 2;
    }

    // No more sound will come: time goes on without it.
    void GoOnInSilence() { silent = true; }

    // Gives what there is and fills the rest with zeros. With 600 samples queued for an output of
    // 1024, played grows by 300 frames, or by 512 once the track is silent. Before that a gap in
    // the sound stops the clock, and the pictures wait for the sound.
    void Fill(std::span<float> output) {
        const std::lock_guard guard(lock);
        const std::size_t count = std::min(output.size(), samples.size());
        for (std::size_t i = 0; i < count; ++i)
            output[i] = samples[i] * volume;
        samples.erase(samples.begin(), samples.begin() + std::ptrdiff_t(count));
        std::fill(output.begin() + std::ptrdiff_t(count), output.end(), 0.0f);
        played += (silent ? output.size() : count) / 2;
    }

    std::atomic<float> volume = 1;
    std::atomic<std::uint64_t> played = 0; // frames

private:
    mutable std::mutex lock;
    std::deque<float> samples;
    // Never goes back to false: from then on gaps count as time too.
    std::atomic<bool> silent = false;
};

} // namespace

struct N5VideoPlayer::Playback {
    Window& window;
    const std::uint32_t message;
    const std::intptr_t instanceData;
    std::atomic<LONG> event = 0;

    MediaFile file;
    SoundTrack track;
    std::optional<VideoScreen> screen;
    // Stands after the track and so is destroyed before it, because the callback that Play hands
    // over points to the track.
    AudioOutput output{SoundRate};
    std::atomic<bool> ending = false;
    std::thread thread;

    Playback(Window& window, std::uint32_t message, std::intptr_t instanceData)
        : window(window)
        , message(message)
        , instanceData(instanceData) {}
    // The flag ends the loops in Run and DecodeAhead. The join must come before the members go,
    // since the thread uses them, and a std::thread that is still joinable would terminate the
    // program.
    ~Playback() {
        ending = true;
        if (thread.joinable())
            thread.join();
    }

    double Time() const { return double(track.played) / output.Rate(); }
    bool DecodeAhead();
    void ShowDuePicture();
    void Run();
};

// Half a second ahead; false when the file is through.
bool N5VideoPlayer::Playback::DecodeAhead() {
    // At 44100 frames a second this is 22050. A file without sound has no such measure and keeps
    // two pictures ready instead.
    const std::size_t enough = output.Rate() / 2;
    bool more = true;
    while (more && !ending && file.pictures.size() < MostPicturesAhead &&
           (file.HasSound() ? track.Ahead() < enough : file.pictures.size() < 2)) {
        more = file.Decode();
        // In each round, because the loop's condition looks at the track and not at file.sound.
        track.Add(file.sound);
    }
    // A file whose sound is missing for a while must not stop its own clock.
    if (!more || !file.HasSound() || file.pictures.size() >= MostPicturesAhead)
        track.GoOnInSilence();
    return more;
}

// Pictures that come too late are left out.
void N5VideoPlayer::Playback::ShowDuePicture() {
    std::optional<MediaFile::Picture> due;
    while (!file.pictures.empty() && file.pictures.front().time <= Time()) {
        // A later due picture replaces the earlier one. At 1.0 s, with pictures for 0.92, 0.96,
        // 1.0 and 1.04, the third is shown, the first two are dropped and the last stays queued.
        due = std::move(file.pictures.front());
        file.pictures.pop_front();
    }
    if (due && screen)
        screen->Show(*due);
}

void N5VideoPlayer::Playback::Run() {
    while (!ending) {
        const bool more = DecodeAhead();
        ShowDuePicture();
        if (!more && file.pictures.empty() && track.Ahead() == 0) {
            // Stored before the message is posted, so that whoever answers the message finds the
            // event with GetEvent.
            event = EC_COMPLETE;
            PostMessage(window, message, 0, instanceData);
            return;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(4));
    }
}

N5VideoPlayer::N5VideoPlayer(const std::string& fileName, Window& notifyWindow, std::uint32_t notifyMessage,
                             std::intptr_t instanceData)
    : playback(std::make_unique<Playback>(notifyWindow, notifyMessage, instanceData)) {
    // The output's own rate is used and not SoundRate, so that the samples fit both the
    // loudspeaker and the clock in Time.
    const HRESULT result = playback->file.Open(fileName, playback->output.Rate());
    if (FAILED(result))
        throw N5hError{result};
    playback->track.Add(playback->file.sound);
}

N5VideoPlayer::~N5VideoPlayer() = default;

void N5VideoPlayer::SetOwnerWindow(IDirect3DDevice9& device) {
    // Ignored once the thread exists, because it reads the screen without a lock.
    if (playback && !playback->thread.joinable())
        playback->screen.emplace(device);
}

void N5VideoPlayer::SetVolume(LONG volume) {
    if (playback)
        playback->track.volume =
            volume <= -10000 ? 0 : std::pow(10.0f, float(std::min<LONG>(volume, 0)) / 2000);
}

void N5VideoPlayer::Play() {
    // The thread stays joinable after the film's end, so a player plays once.
    if (!playback || playback->thread.joinable())
        return;
    playback->output.Start([track = &playback->track](std::span<float> samples) { track->Fill(samples); });
    playback->thread = std::thread([running = playback.get()] { running->Run(); });
}

LONG N5VideoPlayer::GetEvent() { return playback ? playback->event.exchange(0) : 0; }

// Waits in ~Playback for the thread to end. The methods above test for the null that remains.
void N5VideoPlayer::Release() { playback.reset(); }
