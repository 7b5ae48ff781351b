#pragma once

#include "platform/files.h"

#include <string>

struct N5mVector;

// Reads the words of an animation's text. A comma is a word of its own.
class AnimationText {
public:
    explicit AnimationText(File& file)
        : file(file) {}

    bool Next(std::string& word);    // false at the end of the file, and for a word that is too long
    bool Require(std::string& word); // false for the closing brace, too

    bool ReadNumber(float& number);
    bool ReadRange(float& from, float& to);         // "to" or "from>to"
    bool ReadRange(N5mVector& from, N5mVector& to); // three of them
    bool ReadAxis(N5mVector& axis);                 // "x", "y", "z" or three numbers

    std::int64_t Tell() const { return file.Tell(); }
    void Seek(std::int64_t position) { file.Seek(position); }

private:
    File& file;
};
