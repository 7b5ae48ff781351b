#pragma once

#include "engine/render/animation_binding.h"

#include <memory>
#include <unordered_map>
#include <unordered_set>

// Plays an animation file (".N5A"). The file is read as time passes: only the keys before and after the
// present moment are in memory, however long it is.
class N5skAnimation {
public:
    // False when the file is missing or damaged: the load log says why, and nothing moves.
    bool Load(const char* path, std::shared_ptr<N5skHash> targets);
    bool Restart();

    // Moves the targets to where they are at this time, in seconds; without `moves` it only reads. There is
    // no way back but a restart.
    void Advance(float time, bool moves = true);
    // To be called when the bones have been updated: groups that were moved change the size of what holds
    // them.
    void AfterApply();

    // The time is past the last frame. Everything stays where it was moved last.
    bool IsFinished() const { return isFinished; }

    N5skHash& Targets() const { return *hash; }

private:
    struct IndexedName {
        N5String name;
        std::uint8_t keyFlags = 0;
        N5skHash::Entry* entry = nullptr;
    };

    bool ReadStep(bool isFirst);
    void ReadTable();
    void ReadFrame(std::uint32_t tag, bool isFirst);
    IndexedName ReadName(bool isIndexed);
    void ReportMissing(const N5String& name);
    void Apply(float time);

    N5String path;
    N5skAnimFile file;
    std::shared_ptr<N5skHash> hash;
    std::unordered_map<std::uint32_t, IndexedName> names; // that frames know by number
    std::unordered_set<N5String> missing;                 // reported already
    std::uint32_t flags = 0;

    float prevFrameTime = 0;
    float nextFrameTime = 0;
    bool isFinished = true;
    bool hasEnded = false; // the file, while its last frames are played
    bool groupsMoved = false;
};
