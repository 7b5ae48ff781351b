#pragma once

// What a window needs of a sound that it plays but doesn't own.
class N5wSound {
public:
    virtual ~N5wSound() = default;
    virtual void Play(bool loop = false) = 0;
    virtual void Stop() = 0;
    virtual void Rewind() = 0;
};
