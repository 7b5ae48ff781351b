#pragma once

#include "engine/core/quaternion.h"
#include "platform/files.h"

#include <cstdint>
#include <string>

// Where an animation wants a bone, a group or a camera at one moment.
struct N5skKey {
    N5mVector position;
    N5mQuaternion rotation;
    N5mVector scale;
    N5mQuaternion scaleOrientation; // of the axes that the scale goes along
    float uniformScale = 1;
};
N5mMatrix PlaceOf(const N5skKey& key);

// What a key in a file has besides position, rotation and scale.
enum KeyFlag : std::uint8_t { HasScaleOrientation = 1, HasUniformScale = 2 };

// Reads an animation file from its beginning to its end, in its binary or its text encoding. What the file
// does not hold is read as 0 and makes it damaged.
class N5skAnimFile {
public:
    bool Open(const char* path);
    void Rewind();
    bool IsDamaged() const { return isDamaged; }

    std::uint32_t ReadTag(); // of the next chunk, as NodeKind gives it; 0 at the end
    std::uint32_t ReadUInt32();
    std::uint8_t ReadByte();
    float ReadFloat();
    std::string ReadString();
    void SkipLine(); // of a text; binary files have none

    N5skKey ReadKey(unsigned keyFlags);
    // A key that is written as what was added to the one before, in steps between two limits.
    N5skKey ReadNextKey(const N5skKey& before, unsigned keyFlags, float minimum, float maximum);

private:
    template <class Number>
    Number ReadBinary();
    template <class Number>
    Number ReadDecimal();
    bool SkipTo(const char* letters);
    template <class Change>
    N5skKey ReadNumbers(const N5skKey& key, unsigned keyFlags, Change change);

    File file;
    bool isText = false;
    bool isDamaged = false;
    std::string line; // of a text
    std::size_t at = 0;
};
