/*
 * Moves a face in time with a spoken line. A time line file names shapes and the moments at which
 * they begin and end; a library file holds each shape as one key per bone. Load reads both and
 * must succeed before Update does anything. Each Update then advances the clock, lets the weights
 * of the shapes grow or fade, and mixes the weighted shapes with the rest shape into the bones of
 * the face. The weights and the rest shape point into the library's frames, so they live no longer
 * than its present contents.
 */
#include "people/lip_sync.h"

#include "engine/core/file_trouble.h"
#include "engine/core/ini_cache.h"
#include "engine/render/bone.h"
#include "platform/files.h"

#include <algorithm>
#include <charconv>

// ---- Both files are texts of chunks: "{ MFRM", then numbers and words.

namespace {

constexpr char Settings[] = "./tarn.ini", Section[] = "LypSync";

class WordReader {
public:
    // A file that can't be read becomes an empty text, which the first Open marks as damaged.
    // Damage is never taken back, so callers may read on and ask once at the end.
    explicit WordReader(const std::string& file)
        : text(ReadWholeText(file).value_or("")) {}

    void Open(std::string_view tag = {}) {
        at = std::min(text.find('{', at), text.size());
        const std::string_view found = std::string_view(text).substr(at).substr(0, 6);
        // The length is tested first; the later tests index and cut a piece that must have all six
        // letters. Without a tag any chunk will do.
        isDamaged =
            isDamaged || found.size() < 6 || found[1] != ' ' || (!tag.empty() && found.substr(2) != tag);
        SkipLine();
    }
    float Number() {
        while (at < text.size() && !IsDigit(at))
            ++at;
        float number = 0;
        // The search stops at a digit, so a minus just before it has to be fetched back: "x -0.5"
        // gives -0.5. At the end of the text nothing is left to convert, which counts as damage.
        const char* const begin = text.data() + at - (at > 0 && at < text.size() && text[at - 1] == '-');
        const auto [end, error] = std::from_chars(begin, text.data() + text.size(), number);
        isDamaged = isDamaged || error != std::errc();
        at = std::max(at, static_cast<std::size_t>(end - text.data()));
        return number;
    }
    std::string Word() {
        constexpr std::string_view ends = " ,;\r\n";
        while (at < text.size() && !IsLetter(text[at]))
            ++at;
        const std::size_t begin = at;
        at = std::min(text.find_first_of(ends, at), text.size());
        isDamaged = isDamaged || begin == at;
        return text.substr(begin, at - begin);
    }
    // Without a further line break this ends exactly at the end of the text, also when the text is
    // empty, so the position stays valid for the next search.
    void SkipLine() { at = std::min(text.find('\n', at), text.size() - !text.empty()) + !text.empty(); }

    // A count of things that take so many letters at least.
    std::size_t Count(std::size_t letters) {
        // Keeps a damaged count from asking for huge memory: in a text of 500 letters, things of
        // 10 letters can't number more than 50. After any damage the count is 0.
        const float number = Number();
        isDamaged =
            isDamaged || number < 0 || number * static_cast<float>(letters) > static_cast<float>(text.size());
        return isDamaged ? 0 : static_cast<std::size_t>(number);
    }

    bool isDamaged = false;

private:
    bool IsDigit(std::size_t i) const { return text[i] >= '0' && text[i] <= '9'; }
    static bool IsLetter(char c) { return (c | 32) >= 'a' && (c | 32) <= 'z'; }

    const std::string text;
    std::size_t at = 0;
};

float ReadSetting(const char* key, float missing) {
    IniGetFloat(missing, Settings, Section, key);
    return missing;
}

} // namespace

// ---- Shapes

bool N5lsMimLibrary::Load(const std::string& file) {
    frames.clear();
    boneNames.clear();
    WordReader words(file);
    words.Open("MLIB");
    const auto libraryFlags = static_cast<int>(words.Number());
    words.Word();
    words.SkipLine();
    frames.resize(words.Count(10));
    for (Frame& frame : frames) {
        words.Open();
        frame.name = words.Word();
        frame.bones.resize(words.Count(20));
        for (std::size_t i = 0; i < frame.bones.size() && !words.isDamaged; ++i) {
            const std::string name = words.Word();
            // The first frame names the bones for the whole library, without what precedes "::",
            // so "Head::jaw" becomes "jaw". Names in later frames are read but not compared; their
            // bones must come in the same order.
            if (&frame == frames.data())
                boneNames.push_back(name.substr(name.find("::") == name.npos ? 0 : name.find("::") + 2));
            // Bit 1 of the library's flags says that each bone has flags of its own. Those
            // announce the optional values at its end: a bone with 0 has ten numbers, one with 3
            // has fifteen.
            const int flags = libraryFlags & 1 ? static_cast<int>(words.Number()) : 0;
            const auto vector = [&] {
                const float x = words.Number(), y = words.Number();
                return N5mVector{x, y, words.Number()};
            };
            const auto rotation = [&] {
                const N5mVector v = vector();
                return N5mQuaternion{v.x, v.y, v.z, words.Number()};
            };
            N5skKey& bone = frame.bones[i];
            bone.position = vector();
            bone.rotation = rotation();
            bone.scale = vector();
            bone.scaleOrientation = flags & 1 ? rotation() : N5mQuaternion();
            bone.uniformScale = flags & 2 ? words.Number() : 1;
        }
        // Pose uses one index for the names and for the bones of every frame, so all frames need
        // equally many.
        words.isDamaged = words.isDamaged || frame.bones.size() != boneNames.size();
        if (words.isDamaged)
            break;
    }
    if (words.isDamaged)
        frames.clear();
    return !frames.empty();
}

const N5lsMimLibrary::Frame* N5lsMimLibrary::Find(std::string_view name) const {
    const auto found = std::ranges::find_if(frames, [&](const Frame& frame) {
        return N5String(frame.name).CompareCString(std::string(name).c_str()) == 0;
    });
    return found == frames.end() ? nullptr : &*found;
}

// ---- A line

bool N5lsTimeLine::Load(const std::string& file, const std::string& libraryFile) {
    // Weights and rest must be dropped before Read refills the library, whose frames they point
    // to.
    keys.clear();
    weights.clear();
    rest = nullptr;
    now = 0;
    passed = 0;
    stopped = !Read(file, libraryFile) || keys.empty() || !rest;
    if (stopped)
        return false;
    // Weight gained or lost per second: at 20 a shape is fully there after 0.05 seconds.
    sharp = ReadSetting("Sharp", 20);
    if (sharp <= 0)
        sharp = 20;
    if (ReadSetting("TlmExt", 0) != 0)
        Filter(ReadSetting("MinTime", 0.1f), ReadSetting("MaxTime", 1), ReadSetting("Borders", 0.2f));
    face.PrepareBindPose();
    return true;
}

bool N5lsTimeLine::Read(const std::string& file, std::string libraryFile) {
    WordReader words(file);
    words.Open("MANI");
    const std::string base = words.Word();
    words.SkipLine();
    words.Number(); // no use is known
    words.SkipLine();
    // By default the library lies beside the time line: "a\b.tlm" with the base "head" leads to
    // "a\head.mim".
    if (libraryFile.empty())
        libraryFile = file.substr(0, file.find_last_of("\\/") + 1) + base + ".mim";
    keys.resize(words.Count(10));
    for (Key& key : keys) {
        words.Open("MFRM");
        key.time = words.Number();
        words.SkipLine();
        key.frame = words.Word();
        words.SkipLine();
    }
    if (words.isDamaged)
        return false;
    if (!library.Load(libraryFile)) {
        NoteMissingFile(libraryFile);
        return false;
    }
    rest = library.Find("sl");
    return true;
}

// Very short shapes are left out; long ones begin earlier and last longer.
void N5lsTimeLine::Filter(float least, float most, float borders) {
    // Keys come in pairs, the beginning and the end of a shape; a last one without a partner is
    // dropped.
    std::vector<Key> kept;
    for (std::size_t i = 0; i + 1 < keys.size(); i += 2)
        if (keys[i + 1].time - keys[i].time >= least)
            kept.insert(kept.end(), {keys[i], keys[i + 1]});
    // Neighbours limit the stretching, and the outermost two times stay. With borders of 0.2, a
    // shape from 3 to 5 begins at 2.6; its new length of 2.4 then moves the end to 5.48.
    for (std::size_t i = 0; i < kept.size(); i += 2) {
        const float span = kept[i + 1].time - kept[i].time;
        if (span <= most)
            continue;
        if (i > 0)
            kept[i].time = std::max(kept[i].time - span * borders, kept[i - 1].time);
        if (i + 2 < kept.size())
            kept[i + 1].time =
                std::min(kept[i + 1].time + (kept[i + 1].time - kept[i].time) * borders, kept[i + 2].time);
    }
    keys = std::move(kept);
}

// Stops at the first later key, so the times have to ascend.
std::size_t N5lsTimeLine::CountKeys(float until) const {
    return static_cast<std::size_t>(
        std::ranges::find_if(keys, [&](const Key& key) { return key.time > until; }) - keys.begin());
}

void N5lsTimeLine::Update(float time) {
    if (stopped)
        return;
    now += time;
    const std::size_t count = CountKeys(now);
    if (count == keys.size())
        return Stop();
    // In a long frame short shapes get their share, too.
    const std::size_t first = std::min(passed + 1, count);
    // If 2 keys were passed before and 5 are now, the states behind keys 3, 4 and 5 get a third of
    // the time each. Without a new key the current state gets all of it.
    const float step = time / static_cast<float>(count - first + 1);
    for (std::size_t key = first; key <= count; ++key)
        Blend(key, step);
    passed = count;
    Pose();
}

// Behind an odd number of keys a shape is held; otherwise the face goes back to rest.
void N5lsTimeLine::Blend(std::size_t count, float step) {
    // A count of 0 is even, so no key is looked up before the first. A shape that the library
    // lacks gives null, and everything fades.
    const N5lsMimLibrary::Frame* const held = count % 2 == 1 ? library.Find(keys[count - 1].frame) : nullptr;
    if (held && std::ranges::find(weights, held, &Weight::frame) == weights.end())
        weights.push_back({held, 0});
    for (Weight& one : weights)
        one.weight = std::min(one.weight + (one.frame == held ? step : -step) * sharp, 1.0f);
    std::erase_if(weights, [](const Weight& one) { return one.weight <= 0; });
}

void N5lsTimeLine::Stop() {
    stopped = true;
    weights.clear();
    if (rest)
        Pose();
}

namespace {

N5skKey Scaled(const N5skKey& key, float by) {
    const auto scaled = [by](const N5mQuaternion& q) {
        return N5mQuaternion{q.x * by, q.y * by, q.z * by, q.w * by};
    };
    return {key.position * by, scaled(key.rotation), key.scale * by, scaled(key.scaleOrientation),
            key.uniformScale * by};
}

void AddTo(N5skKey& sum, const N5skKey& key) {
    sum.position += key.position;
    sum.rotation.Add(key.rotation, sum.rotation);
    sum.scale += key.scale;
    sum.scaleOrientation.Add(key.scaleOrientation, sum.scaleOrientation);
    sum.uniformScale += key.uniformScale;
}

} // namespace

void N5lsTimeLine::Pose() {
    float sum = 0;
    for (const Weight& one : weights)
        sum += one.weight;
    // The shares add up to 1. Weights of 0.5 and 0.3 leave 0.2 to the rest shape; 1 and 0.6 leave
    // it nothing and are scaled to 0.625 and 0.375.
    const float most = std::max(sum, 1.0f);
    const std::vector<std::string>& names = library.GetBoneNames();
    for (std::size_t i = 0; i < names.size(); ++i) {
        auto* const bone = dynamic_cast<N5skBone*>(face.FindByName(names[i].c_str()));
        if (!bone)
            continue;
        N5skKey place = Scaled(rest->bones[i], std::max(1 - sum, 0.0f));
        for (const Weight& one : weights)
            AddTo(place, Scaled(one.frame->bones[i], one.weight / most));
        // A weighted sum of unit quaternions is generally shorter than 1 and must be normalized to
        // be a rotation again.
        place.rotation.NormalizeInPlace();
        place.scaleOrientation.NormalizeInPlace();
        bone->GetPoseMatrix() = PlaceOf(place);
    }
    face.UpdatePose();
}

std::string GetTimeLineOf(std::string_view sound) {
    // Only the first folder is replaced, and the ending must have three letters:
    // "Sound\people\hi.ogg" becomes "LipSync\people\hi.tlm".
    const std::size_t folder = sound.find_first_of("\\/");
    std::string file(sound.substr(folder == sound.npos ? 0 : folder + 1));
    file.resize(file.size() - std::min<std::size_t>(file.size(), 3));
    return "LipSync\\" + file + "tlm";
}
