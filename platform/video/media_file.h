#pragma once

#include "platform/types.h"

#include <deque>
#include <memory>
#include <span>
#include <string>
#include <vector>

struct AVFrame;

// Reads pictures and sound of a video file in the order in which they are played.
class MediaFile {
public:
    struct Picture {
        std::shared_ptr<AVFrame> frame;
        double time; // seconds

        int Width() const;
        int Height() const;
        int RowWidth() const; // the room that Draw needs in each row: it writes whole blocks
        // Writes it as rows of BGRX pixels.
        void Draw(BYTE* pixels, int pitch) const;
    };

    // E_FAIL when the file can't be read or nothing in it can be played.
    HRESULT Open(const std::string& fileName, DWORD soundRate);

    // Decodes the next piece, which adds to the pictures or the sound; false at the end of the file.
    bool Decode();

    bool HasSound() const;
    std::deque<Picture> pictures;
    std::vector<float> sound; // left and right in turn

    MediaFile();
    ~MediaFile();

private:
    struct Decoder;
    struct Parts;
    void Take(Decoder& decoder);
    std::unique_ptr<Parts> parts;
};
