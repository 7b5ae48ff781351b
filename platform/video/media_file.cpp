/*
 * Turns one video file into two queues, pictures with their times and interleaved stereo samples,
 * by means of FFmpeg. Open sets up the two decoders and decodes until a first picture or sample
 * has come out. After that each Decode reads one packet and hands it to the decoder of its stream,
 * and Take drains that decoder through AddPicture or AddSound. The caller empties the queues,
 * which grow without a limit of their own. When reading ends, the decoders and the resampler give
 * up what they still hold, once. Nothing here locks, so one thread at a time may use a file.
 */
#include "platform/video/media_file.h"
#include "platform/files.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/imgutils.h>
#include <libswresample/swresample.h>
#include <libswscale/swscale.h>
}

#include <algorithm>
#include <cmath>

namespace {

// FFmpeg's free functions take the address of the pointer, because they also set it to null. Here
// that is the address of the parameter, a copy, so the unique_ptr itself is not disturbed while it
// deletes.
template <auto Free>
struct Freer {
    template <class T>
    void operator()(T* thing) const {
        Free(&thing);
    }
};
using Frame = std::unique_ptr<AVFrame, Freer<av_frame_free>>;
using Packet = std::unique_ptr<AVPacket, Freer<av_packet_free>>;
using Format = std::unique_ptr<AVFormatContext, Freer<avformat_close_input>>;
using Codec = std::unique_ptr<AVCodecContext, Freer<avcodec_free_context>>;
using Resampler = std::unique_ptr<SwrContext, Freer<swr_free>>;

struct SoundKind {
    int format = 0, rate = 0, channels = 0;
    bool operator==(const SoundKind&) const = default;
};

constexpr int LargestSide = 8192;
constexpr int LowestSoundRate = 1000; // of a damaged file a moment's samples would last for hours

// Some kinds of files only name others, here or on the network. A video is one file.
constexpr const char* KnownFormats = "avi,mov,mp4,matroska,webm,ogg,asf,mpeg,mpegvideo,wav,mp3";

Format OpenFormat(const std::string& fileName) {
    // av_dict_set allocates the dictionary, and avformat_open_input leaves the entries it did not
    // use in it. So it is freed on both ways out, after the opening.
    AVDictionary* options = nullptr;
    av_dict_set(&options, "protocol_whitelist", "file", 0);
    av_dict_set(&options, "format_whitelist", KnownFormats, 0);
    AVFormatContext* format = nullptr;
    // The prefix names the protocol outright. Without it a colon in the path could be read as the
    // end of a protocol's name.
    const std::string url = "file:" + ResolvePath(fileName);
    const int result = avformat_open_input(&format, url.c_str(), nullptr, &options); // frees it when it fails
    av_dict_free(&options);
    return Format(result == 0 ? format : nullptr);
}

} // namespace

// Either both members are set or neither: the stream's index is stored last, after the codec has
// been opened, and a failure on the way drops the codec. So the rest of the code tests the codec
// alone before it compares streams.
struct MediaFile::Decoder {
    int stream = -1;
    Codec codec;

    void Open(AVFormatContext& format, AVMediaType type) {
        const AVCodec* found = nullptr;
        const int index = av_find_best_stream(&format, type, -1, -1, &found, 0);
        if (index < 0 || !found)
            return;
        codec.reset(avcodec_alloc_context3(found));
        const AVCodecParameters* parameters = format.streams[index]->codecpar;
        if (codec && avcodec_parameters_to_context(codec.get(), parameters) >= 0 &&
            avcodec_open2(codec.get(), found, nullptr) >= 0)
            stream = index;
        else
            codec.reset();
    }
};

// The members are destroyed from the last to the first, so the resampler and the decoders go
// before the format whose streams they were opened from.
struct MediaFile::Parts {
    Format format;
    Decoder video, audio;
    Resampler resampler;
    SoundKind resampled;
    DWORD soundRate = 0;
    // The time in seconds of the newest picture, from which the next one's is guessed or checked.
    double lastTime = 0;
    bool ended = false;

    void AddPicture(AVFrame& frame, std::deque<Picture>& pictures);
    void PrepareFor(const AVFrame& frame);
    void AddSound(const AVFrame* frame, std::vector<float>& sound);
};

int MediaFile::Picture::Width() const { return frame->width; }
int MediaFile::Picture::Height() const { return frame->height; }

// Rounds up to a multiple of 16: 1270 gives 1285 / 16 = 80 blocks, so 1280, while 640 stays 640.
int MediaFile::Picture::RowWidth() const {
    constexpr int block = 16;
    return (frame->width + block - 1) / block * block;
}

// The buffer must have Height() rows, and the pitch must be at least RowWidth() * 4 bytes. The
// size stays the same and just the pixel format changes, so the simplest filter is enough.
void MediaFile::Picture::Draw(BYTE* pixels, int pitch) const {
    const auto format = AVPixelFormat(frame->format);
    SwsContext* scaler = sws_getContext(frame->width, frame->height, format, frame->width, frame->height,
                                        AV_PIX_FMT_BGR0, SWS_POINT, nullptr, nullptr, nullptr);
    if (!scaler)
        return;
    sws_scale(scaler, frame->data, frame->linesize, 0, frame->height, &pixels, &pitch);
    sws_freeContext(scaler);
    // Whoever stretches the picture mixes its last column with the one behind it.
    if (RowWidth() > frame->width)
        for (int y = 0; y < frame->height; ++y, pixels += pitch)
            std::copy_n(pixels + (frame->width - 1) * 4, 4, pixels + frame->width * 4);
}

void MediaFile::Parts::AddPicture(AVFrame& frame, std::deque<Picture>& pictures) {
    // Pictures with a senseless size are dropped here, before their size can reach a buffer or a
    // texture. The clock in lastTime doesn't move for them.
    if (frame.width <= 0 || frame.height <= 0 || frame.width > LargestSide || frame.height > LargestSide)
        return;
    const AVStream& stream = *format->streams[video.stream];
    // An unknown rate may be 0/0, which av_q2d turns into a NaN. That fails the comparison too,
    // and 25 is taken.
    const double rate = av_q2d(stream.avg_frame_rate) > 0 ? av_q2d(stream.avg_frame_rate) : 25;
    double time = lastTime + 1 / rate;
    if (frame.best_effort_timestamp != AV_NOPTS_VALUE) {
        const std::int64_t start = stream.start_time == AV_NOPTS_VALUE ? 0 : stream.start_time;
        // Stamps count in units of the time base from the stream's start. With a base of 1/1000, a
        // start of 200 and a stamp of 1200 it is 1.0 s. After a picture at 0.96 s that is
        // accepted; a stamp at 60 s is not, and at 25 pictures a second this one gets 0.96 + 0.04
        // = 1.0 s.
        const double stamped = double(frame.best_effort_timestamp - start) * av_q2d(stream.time_base);
        // A damaged stamp must not hold up the film.
        if (std::abs(stamped - lastTime) < 10)
            time = stamped;
    }
    lastTime = time;
    // The clone is a new reference to the same pixel buffers. Take receives the next picture into
    // its own frame again, which lets go of the old content, so the queue needs a reference that
    // lasts.
    AVFrame* kept = av_frame_clone(&frame);
    if (kept)
        pictures.push_back({std::shared_ptr<AVFrame>(kept, Freer<av_frame_free>()), time});
}

// A damaged file may change its kind of sound in the middle; the resampler would read past the samples.
void MediaFile::Parts::PrepareFor(const AVFrame& frame) {
    const SoundKind kind{frame.format, frame.sample_rate, frame.ch_layout.nb_channels};
    // The resampler is kept while format, rate and channel count stay the same. After a failed
    // set-up it is null, so the next frame tries again even if its kind is unchanged.
    if (resampler && kind == resampled)
        return;
    resampled = kind;
    AVChannelLayout stereo = AV_CHANNEL_LAYOUT_STEREO, from = frame.ch_layout;
    SwrContext* made = nullptr;
    // Below the lowest rate nothing is made, and AddSound then skips the frame.
    if (frame.sample_rate >= LowestSoundRate)
        swr_alloc_set_opts2(&made, &stereo, AV_SAMPLE_FMT_FLT, int(soundRate), &from,
                            AVSampleFormat(frame.format), frame.sample_rate, 0, nullptr);
    resampler.reset(made);
    if (made && swr_init(made) < 0)
        resampler.reset();
}

// Without a frame: what the resampler still holds.
void MediaFile::Parts::AddSound(const AVFrame* frame, std::vector<float>& sound) {
    if (frame)
        PrepareFor(*frame);
    if (!resampler)
        return;
    // An upper bound in samples per channel. The vector first grows by that much and is then cut
    // to what really came: with a bound of 1100 and 1024 received, by 2200 floats and back to
    // 2048. An error counts as 0 and leaves the older sound as it was.
    const int most = swr_get_out_samples(resampler.get(), frame ? frame->nb_samples : 0);
    if (most <= 0)
        return;
    const std::size_t old = sound.size();
    sound.resize(old + std::size_t(most) * 2);
    BYTE* out = reinterpret_cast<BYTE*>(&sound[old]);
    const BYTE** in = frame ? const_cast<const BYTE**>(frame->extended_data) : nullptr;
    const int got = swr_convert(resampler.get(), &out, most, in, frame ? frame->nb_samples : 0);
    sound.resize(old + std::size_t(std::max(got, 0)) * 2);
}

MediaFile::MediaFile()
    : parts(std::make_unique<Parts>()) {}

MediaFile::~MediaFile() = default;

HRESULT MediaFile::Open(const std::string& fileName, DWORD soundRate) {
    av_log_set_level(AV_LOG_FATAL);
    // Has to be set before the first Decode, because PrepareFor builds the resampler for this
    // rate.
    parts->soundRate = soundRate;
    parts->format = OpenFormat(fileName);
    if (!parts->format || avformat_find_stream_info(parts->format.get(), nullptr) < 0)
        return E_FAIL;
    parts->video.Open(*parts->format, AVMEDIA_TYPE_VIDEO);
    parts->audio.Open(*parts->format, AVMEDIA_TYPE_AUDIO);
    // An opened codec doesn't prove that anything can be decoded, so this goes on until there is
    // something. What it finds stays in the queues and is the beginning of the film.
    while (pictures.empty() && sound.empty()) {
        if (!Decode())
            return E_FAIL;
    }
    return S_OK;
}

bool MediaFile::HasSound() const { return parts->audio.codec != nullptr; }

void MediaFile::Take(Decoder& decoder) {
    const Frame frame(av_frame_alloc());
    // Runs until the decoder asks for more input or is at its end. One packet may yield no frame
    // or several, and a decoder that isn't drained may refuse the next packet.
    while (frame && avcodec_receive_frame(decoder.codec.get(), frame.get()) >= 0) {
        if (&decoder == &parts->video)
            parts->AddPicture(*frame, pictures);
        else
            parts->AddSound(frame.get(), sound);
    }
}

bool MediaFile::Decode() {
    if (parts->ended)
        return false;
    const Packet packet(av_packet_alloc());
    if (!packet || av_read_frame(parts->format.get(), packet.get()) < 0) {
        // A read error ends the file in the same way as its real end. The flag keeps the decoders
        // from being flushed twice.
        parts->ended = true;
        for (Decoder* decoder : {&parts->video, &parts->audio}) {
            // A null packet tells the decoder that no more will come, so that it releases the
            // frames it held back for reordering.
            if (decoder->codec && avcodec_send_packet(decoder->codec.get(), nullptr) >= 0)
                Take(*decoder);
        }
        // After the decoders, since their last sound frames still pass through the resampler.
        parts->AddSound(nullptr, sound);
        // True as long as the queues hold something, so that the caller comes to fetch it; the
        // next call returns false.
        return !pictures.empty() || !sound.empty();
    }
    for (Decoder* decoder : {&parts->video, &parts->audio}) {
        // A damaged packet is left out, the next may be good.
        if (decoder->codec && packet->stream_index == decoder->stream &&
            avcodec_send_packet(decoder->codec.get(), packet.get()) >= 0)
            Take(*decoder);
    }
    // True also when the packet added nothing, for instance because it belongs to another stream.
    // Callers have to loop and look at the queues.
    return true;
}
