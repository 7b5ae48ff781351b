/*
 * Plays an animation by reading its file step by step, not all at once. Each track holds the keys
 * of two moments; ReadStep moves the later one back and reads a new one, and Apply blends the two
 * and writes the result to a view, bone or group. Load calls Restart, which reads the first two
 * steps; after that Advance reads on as time passes. Time runs only forwards, so going back takes
 * a Restart. AfterApply then brings the bounds of moved groups up to date.
 */
#include "engine/render/animation.h"

#include "engine/core/file_trouble.h"
#include "engine/render/load_log.h"

#include <algorithm>

namespace {

enum AnimationFlag : std::uint32_t {
    HasKeyFlags = 1, // behind every name
    HasBreaks = 2,   // frames up to a break belong to the same moment
};

// Named frames spell out the target before each key, indexed ones give a number that a TABL node
// has tied to a name. The two kinds of changes are read on top of the track's previous key.
constexpr std::uint32_t namedFrame = NodeKind("FRAM"), indexedFrame = NodeKind("FRAI"),
                        namedChanges = NodeKind("FRRM"), indexedChanges = NodeKind("FRRI");

bool IsFrame(std::uint32_t tag) {
    return tag == namedFrame || tag == indexedFrame || tag == namedChanges || tag == indexedChanges;
}

N5mMatrix ScalingBy(const N5mVector& scale) {
    N5mMatrix matrix;
    return matrix.Scaling(scale.x, scale.y, scale.z);
}

N5mMatrix RotationBy(const N5mQuaternion& rotation) {
    N5mMatrix matrix;
    return rotation.ToMatrix(matrix);
}

// Factor 0 gives a and 1 gives b: between 2 and 6, a factor of 0.25 gives 3.
N5mVector Between(const N5mVector& a, const N5mVector& b, float factor) {
    return a * (1 - factor) + b * factor;
}

N5mQuaternion Between(const N5mQuaternion& a, const N5mQuaternion& b, float factor) {
    N5mQuaternion between;
    return N5mQuaternion::Slerp(between, b, a, factor);
}

N5skKey Between(const N5skKey& a, const N5skKey& b, float factor) {
    return {Between(a.position, b.position, factor), Between(a.rotation, b.rotation, factor),
            Between(a.scale, b.scale, factor), Between(a.scaleOrientation, b.scaleOrientation, factor),
            a.uniformScale * (1 - factor) + b.uniformScale * factor};
}

// A view has no scale, so the key's three scale values carry parameters 0, 2 and 3 instead;
// parameter 1 stays as it is. The position is set after the rotation because that assignment
// replaces the whole matrix.
void MoveTo(const N5skKey& key, N5tView& view) {
    view.camera = RotationBy(key.rotation);
    view.camera.t = key.position;
    view.parameters[0] = key.scale.x;
    view.parameters[2] = key.scale.y;
    view.parameters[3] = key.scale.z;
}
void MoveTo(const N5skKey& key, N5skBone& bone) { bone.pose = PlaceOf(key); }
void MoveTo(const N5skKey& key, N5tGrop& group) { group.local = PlaceOf(key); }

} // namespace

// The scale acts along axes turned by scaleOrientation: one rotation leads into them and its
// inverse undoes it. With three equal factors the two cancel out. The position is set last, so no
// scale changes it.
N5mMatrix PlaceOf(const N5skKey& key) {
    N5mQuaternion back;
    key.scaleOrientation.Inverse(back);
    const float all = key.uniformScale;
    N5mMatrix place = RotationBy(back) * ScalingBy(key.scale) * RotationBy(key.scaleOrientation) *
                      RotationBy(key.rotation) * ScalingBy({all, all, all});
    place.t = key.position;
    return place;
}

// ---- From the beginning

bool N5skAnimation::Load(const char* newPath, std::shared_ptr<N5skHash> targets) {
    path = newPath;
    // Needed before Restart, which looks up the targets in it. Tracks from an earlier file stay
    // and are looked up again in the new hash.
    hash = std::move(targets);
    if (file.Open(newPath))
        return Restart();
    NoteMissingFile(path);
    LogText("[LOAD ANIMATION] Error: Can not open file - " + std::string(path) + "\n");
    return false;
}

bool N5skAnimation::Restart() {
    file.Rewind();
    table.clear();
    prevFrameTime = nextFrameTime = 0;
    hasEnded = file.ReadTag() != NodeKind("ANIM");
    isFinished = hasEnded;
    if (hasEnded) {
        LogText("[LOAD ANIMATION] Error: No animation - " + std::string(path) + "\n");
        return false;
    }
    flags = file.ReadUInt32();
    hash->Bind();
    // Keys and times are reset while the names stay. Keeping isReported prevents a missing node
    // from being reported again in each round.
    for (auto& [name, track] : tracks)
        track = {hash->Find(name), track.isReported};
    // Apply needs a key on both sides. With frames at 0 and 10, the first step sets both keys to
    // the one at 0 and the second moves the later key to 10.
    if (ReadStep(true) && ReadStep(false))
        Apply(0);
    return !file.IsDamaged();
}

// ---- Reading

// The frames of the next moment: one, or in files with breaks all up to the next break. False at the end.
bool N5skAnimation::ReadStep(bool isFirst) {
    // ReadFrame overwrites nextFrameTime, so the old value is saved here and becomes prevFrameTime
    // only if a frame was read.
    const float before = nextFrameTime;
    bool hasFrame = false, isComplete = false;
    while (!isComplete && !hasEnded) {
        const std::uint32_t tag = file.ReadTag();
        if (IsFrame(tag)) {
            ReadFrame(tag, isFirst);
            hasFrame = true;
            isComplete = !(flags & HasBreaks);
        } else if (tag == NodeKind("TABL")) {
            ReadTable();
        } else if (tag == NodeKind("BREK") && flags & HasBreaks) {
            // A break before the first frame of a step is passed over, so a step is not empty.
            isComplete = hasFrame;
        } else {
            // An unknown tag ends the file. Frames already read in this step still count; the next
            // call then finds none and sets isFinished.
            hasEnded = true;
        }
        if (file.IsDamaged()) {
            LogText("[LOAD ANIMATION] Error: Damaged - " + std::string(path) + "\n");
            hasEnded = true;
            hasFrame = false;
        }
    }
    isFinished = !hasFrame;
    if (hasFrame)
        prevFrameTime = before;
    return hasFrame;
}

N5skAnimation::NamedTrack* N5skAnimation::FindTrack(const N5String& name) {
    const auto [track, isNew] = tracks.try_emplace(name);
    if (isNew)
        track->second.target = hash->Find(name);
    return &*track;
}

void N5skAnimation::ReadTable() {
    const std::uint32_t count = file.ReadUInt32();
    file.SkipLine();
    for (std::uint32_t i = 0; i < count && !file.IsDamaged(); ++i) {
        // A number that comes again replaces its entry, and a later table adds to the earlier
        // ones. The entry keeps a pointer into tracks, so tracks must not be erased while the
        // table is in use.
        TrackInFile& entry = table[file.ReadUInt32()];
        entry.keyFlags = flags & HasKeyFlags ? file.ReadByte() : 0;
        entry.track = FindTrack(file.ReadString());
    }
}

// Whose key comes next in a frame: nobody's when the table does not have the number.
N5skAnimation::TrackInFile N5skAnimation::ReadTrack(bool isIndexed) {
    if (isIndexed) {
        const auto found = table.find(file.ReadUInt32());
        return found != table.end() ? found->second : TrackInFile();
    }
    NamedTrack* track = FindTrack(file.ReadString());
    // Here the flags stand behind the name, while in a table they stand before it.
    return {track, flags & HasKeyFlags ? file.ReadByte() : std::uint8_t(0)};
}

void N5skAnimation::ReadFrame(std::uint32_t tag, bool isFirst) {
    const bool isIndexed = tag == indexedFrame || tag == indexedChanges;
    const bool hasChanges = tag == namedChanges || tag == indexedChanges;
    nextFrameTime = file.ReadFloat();
    file.SkipLine();
    const std::uint32_t count = file.ReadUInt32();
    file.SkipLine();
    // Two separate declarators are evaluated from left to right, so the minimum is read first, as
    // it stands in the file.
    const float minimum = hasChanges ? file.ReadFloat() : 0, maximum = hasChanges ? file.ReadFloat() : 0;
    for (std::uint32_t i = 0; i < count && !file.IsDamaged(); ++i) {
        const auto [named, keyFlags] = ReadTrack(isIndexed);
        // The key of an unknown number must still be read to reach the next one; it goes into this
        // track and is dropped.
        Track nobody;
        Track& track = named ? named->second : nobody;
        track.prevKey = track.nextKey;
        track.prevTime = track.nextTime;
        track.nextKey =
            hasChanges ? file.ReadNextKey(track.prevKey, keyFlags, minimum, maximum) : file.ReadKey(keyFlags);
        track.nextTime = nextFrameTime;
        track.hasKey = true;
        if (isFirst) {
            track.prevKey = track.nextKey;
            track.prevTime = track.nextTime;
        }
        if (named && !track.target)
            ReportMissing(*named);
    }
}

// For those who make animations: what they can leave out. Once is enough, animations go round and round.
void N5skAnimation::ReportMissing(NamedTrack& missing) {
    if (!std::exchange(missing.second.isReported, true))
        AppendToFile("clearBones.txt", N5String::Format("%s: node not found(time=%f): %s\n", path.CharPtr(),
                                                        double(nextFrameTime), missing.first.CharPtr()));
}

// ---- Playing

void N5skAnimation::Advance(float time, bool moves) {
    // A long pause may pass several steps, and each is read in turn because keys can build on the
    // ones before. Once the file ends nothing more is applied, so the targets stay where they were
    // last put.
    while (!isFinished && time > nextFrameTime)
        ReadStep(false);
    if (!isFinished && moves)
        Apply(time);
}

void N5skAnimation::Apply(float time) {
    const float span = nextFrameTime - prevFrameTime;
    // From 10 to 20, time 15 gives 0.5. Two steps at the same time would divide by zero, so they
    // give 0.
    const float factor = span > 0 ? std::clamp((time - prevFrameTime) / span, 0.0f, 1.0f) : 0;
    for (auto& [name, track] : tracks) {
        if (!track.hasKey || !track.target || !track.target->scene || track.prevTime < 0 ||
            time < track.prevTime)
            continue;
        // A target that the present frames leave out goes to its last key and stays there.
        track.hasKey = time <= track.nextTime;
        const N5skKey key = Between(track.prevKey, track.nextKey, track.hasKey ? factor : 1);
        // The type held by the variant picks the MoveTo for a view, bone or group.
        std::visit([&](auto* target) { MoveTo(key, *target); }, track.target->target);
        groupsMoved |= std::holds_alternative<N5tGrop*>(track.target->target);
    }
}

void N5skAnimation::AfterApply() {
    // Clearing the flag here lets several calls of Apply share one update, and none is made when
    // no group moved.
    if (!std::exchange(groupsMoved, false))
        return;
    // A scene may be gone by now, or its first root may be no group; both are skipped.
    for (const WeakReference<N5tScene>& scene : hash->Scenes())
        if (auto* root = scene ? dynamic_cast<N5tGrop*>(scene->firstRoot) : nullptr)
            root->UpdateBounds();
}
