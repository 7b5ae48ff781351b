#include "engine/render/animation.h"

#include "engine/render/load_log.h"

#include <algorithm>

namespace {

enum AnimationFlag : std::uint32_t {
    HasKeyFlags = 1, // behind every name
    HasBreaks = 2,   // frames up to a break belong to the same moment
};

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

N5mMatrix PlaceOf(const N5skKey& key) {
    N5mQuaternion back;
    key.scaleOrientation.Inverse(back);
    const float all = key.uniformScale;
    N5mMatrix place = RotationBy(back) * ScalingBy(key.scale) * RotationBy(key.scaleOrientation) *
                      RotationBy(key.rotation) * ScalingBy({all, all, all});
    place.t = key.position;
    return place;
}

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

// ---- From the beginning

bool N5skAnimation::Load(const char* newPath, std::shared_ptr<N5skHash> targets) {
    path = newPath;
    hash = std::move(targets);
    if (file.Open(newPath))
        return Restart();
    LogText("[LOAD ANIMATION] Error: Can not open file - " + std::string(path) + "\n");
    return false;
}

bool N5skAnimation::Restart() {
    file.Rewind();
    names.clear();
    prevFrameTime = nextFrameTime = 0;
    hasEnded = file.ReadTag() != NodeKind("ANIM");
    isFinished = hasEnded;
    if (hasEnded) {
        LogText("[LOAD ANIMATION] Error: No animation - " + std::string(path) + "\n");
        return false;
    }
    flags = file.ReadUInt32();
    hash->Bind();
    hash->ForgetKeys();
    if (ReadStep(true) && ReadStep(false))
        Apply(0);
    return !file.IsDamaged();
}

// ---- Reading

// The frames of the next moment: one, or in files with breaks all up to the next break. False at the end.
bool N5skAnimation::ReadStep(bool isFirst) {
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
            isComplete = hasFrame;
        } else {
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

void N5skAnimation::ReadTable() {
    const std::uint32_t count = file.ReadUInt32();
    file.SkipLine();
    for (std::uint32_t i = 0; i < count && !file.IsDamaged(); ++i) {
        const std::uint32_t index = file.ReadUInt32();
        IndexedName name;
        if (flags & HasKeyFlags)
            name.keyFlags = file.ReadByte();
        name.name = file.ReadString();
        name.entry = hash->Find(name.name);
        names[index] = std::move(name);
    }
}

// Whose key comes next in a frame.
N5skAnimation::IndexedName N5skAnimation::ReadName(bool isIndexed) {
    if (isIndexed) {
        const auto found = names.find(file.ReadUInt32());
        return found != names.end() ? found->second : IndexedName();
    }
    IndexedName name{file.ReadString()};
    if (flags & HasKeyFlags)
        name.keyFlags = file.ReadByte();
    name.entry = hash->Find(name.name);
    return name;
}

void N5skAnimation::ReadFrame(std::uint32_t tag, bool isFirst) {
    const bool isIndexed = tag == indexedFrame || tag == indexedChanges;
    const bool hasChanges = tag == namedChanges || tag == indexedChanges;
    nextFrameTime = file.ReadFloat();
    file.SkipLine();
    const std::uint32_t count = file.ReadUInt32();
    file.SkipLine();
    const float minimum = hasChanges ? file.ReadFloat() : 0, maximum = hasChanges ? file.ReadFloat() : 0;
    for (std::uint32_t i = 0; i < count && !file.IsDamaged(); ++i) {
        const IndexedName name = ReadName(isIndexed);
        const N5skKey before = name.entry ? name.entry->nextKey : N5skKey();
        const N5skKey key = hasChanges ? file.ReadNextKey(before, name.keyFlags, minimum, maximum)
                                       : file.ReadKey(name.keyFlags);
        if (!name.entry) {
            ReportMissing(name.name);
            continue;
        }
        N5skHash::Entry& entry = *name.entry;
        entry.prevKey = isFirst ? key : before;
        entry.prevTime = isFirst ? nextFrameTime : entry.nextTime;
        entry.nextKey = key;
        entry.nextTime = nextFrameTime;
        entry.hasKey = true;
    }
}

// For those who make animations: what they can leave out.
void N5skAnimation::ReportMissing(const N5String& name) {
    if (!name.IsEmpty() && missing.insert(name).second)
        AppendToFile("clearBones.txt", N5String::Format("%s: node not found(time=%f): %s\n", path.CharPtr(),
                                                        double(nextFrameTime), name.CharPtr()));
}

// ---- Playing

void N5skAnimation::Advance(float time, bool moves) {
    while (!isFinished && time > nextFrameTime)
        ReadStep(false);
    if (!isFinished && moves)
        Apply(time);
}

void N5skAnimation::Apply(float time) {
    const float span = nextFrameTime - prevFrameTime;
    const float factor = span > 0 ? std::clamp((time - prevFrameTime) / span, 0.0f, 1.0f) : 0;
    for (auto& [name, entry] : hash->entries) {
        if (!entry.hasKey || !entry.scene || entry.prevTime < 0 || time < entry.prevTime)
            continue;
        // A target that the present frames leave out goes to its last key and stays there.
        entry.hasKey = time <= entry.nextTime;
        const N5skKey key = Between(entry.prevKey, entry.nextKey, entry.hasKey ? factor : 1);
        std::visit([&](auto* target) { MoveTo(key, *target); }, entry.target);
        groupsMoved |= std::holds_alternative<N5tGrop*>(entry.target);
    }
}

void N5skAnimation::AfterApply() {
    if (!std::exchange(groupsMoved, false))
        return;
    for (const WeakReference<N5tScene>& scene : hash->Scenes())
        if (auto* root = scene ? dynamic_cast<N5tGrop*>(scene->firstRoot) : nullptr)
            root->UpdateBounds();
}
