#pragma once

#include "engine/render/animation_binding.h"
#include "engine/render/animation_file.h"

#include <memory>
#include <unordered_map>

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
    // What moves one target: the two keys between which it is.
    struct Track {
        const N5skHash::Entry* target = nullptr; // null when no model has the name
        bool isReported = false;
        bool hasKey = false; // that has not been played out
        float prevTime = -1; // below 0: there is no such key yet
        float nextTime = -1;
        N5skKey prevKey{}, nextKey{};
    };
    using NamedTrack = std::pair<const N5String, Track>;
    struct TrackInFile {
        NamedTrack* track = nullptr;
        std::uint8_t keyFlags = 0;
    };

    bool ReadStep(bool isFirst);
    void ReadTable();
    void ReadFrame(std::uint32_t tag, bool isFirst);
    TrackInFile ReadTrack(bool isIndexed);
    NamedTrack* FindTrack(const N5String& name);
    void ReportMissing(NamedTrack& missing);
    void Apply(float time);

    N5String path;
    N5skAnimFile file;
    std::shared_ptr<N5skHash> hash;
    std::unordered_map<N5String, Track> tracks;
    std::unordered_map<std::uint32_t, TrackInFile> table; // for frames that know them by number
    std::uint32_t flags = 0;

    float prevFrameTime = 0;
    float nextFrameTime = 0;
    bool isFinished = true;
    bool hasEnded = false; // the file, while its last frames are played
    bool groupsMoved = false;
};
