#pragma once

#include "engine/render/animation_file.h"

#include <string>
#include <vector>

class N5skBone;

// The shapes that a face can take (".mim"): where each bone of it is. "sl" is the face at rest.
class N5lsMimLibrary {
public:
    bool Load(const std::string& file); // false for a missing or damaged one

    struct Frame {
        std::string name;
        std::vector<N5skKey> bones; // in the order of the names
    };
    const Frame* Find(std::string_view name) const; // whatever its case; null without it
    const std::vector<std::string>& GetBoneNames() const { return boneNames; }

private:
    std::vector<std::string> boneNames;
    std::vector<Frame> frames;
};

// Moves somebody's mouth while he speaks. The timeline of a line (".tlm") says when the face takes which
// shape.
class N5lsTimeLine {
public:
    explicit N5lsTimeLine(N5skBone& face)
        : face(face) {}

    // Begins with the line. The library is the one that the timeline names, in its folder, unless another is
    // given. False when something is missing: then the face rests.
    bool Load(const std::string& file, const std::string& libraryFile = {});
    void Update(float time);                   // seconds since the last frame
    void Stop();                               // to the face at rest
    bool IsStopped() const { return stopped; } // for tests

private:
    struct Key {
        float time; // seconds
        std::string frame;
    };
    struct Weight {
        const N5lsMimLibrary::Frame* frame;
        float weight;
    };

    bool Read(const std::string& file, std::string libraryFile);
    void Filter(float least, float most, float borders);
    std::size_t CountKeys(float until) const;
    void Blend(std::size_t key, float step);
    void Pose();

    N5skBone& face;
    N5lsMimLibrary library;
    const N5lsMimLibrary::Frame* rest = nullptr;
    std::vector<Key> keys; // by twos: a shape begins and ends
    std::vector<Weight> weights;
    float now = 0;          // seconds since the line began
    float sharp = 20;       // how fast shapes come and go, per second
    std::size_t passed = 0; // keys
    bool stopped = true;
};

// The timeline of a sound: its path below "LipSync" instead of its first folder.
std::string GetTimeLineOf(std::string_view sound);
