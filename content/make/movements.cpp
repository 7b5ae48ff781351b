/*
 * Writes the people's movements as text files, one for each pair of a movement and a stance it
 * allows, and the mouth's shapes as a library. A movement holds a few poses and the moments of its
 * blinks; a stance says how arms and body are held meanwhile. WriteMovement gathers the times of
 * all frames, and for each bone GetTurn finds the poses on both sides, joins each with the stance
 * and blends them. The angles then become quaternions. Tables are in degrees and seconds, files in
 * radians' quaternions and metres.
 */
#include "content/make/skeleton.h"
#include "content/make/steps.h"
#include "engine/core/quaternion.h"

#include <algorithm>
#include <cstdio>
#include <ranges>
#include <span>
#include <vector>

// How the game's people move: how far their bones are turned at some moments, in degrees about x, y and z.
// Each movement is made for everybody who stands or sits in a way of his own.

using namespace skeleton;

namespace {

using Turns = std::vector<std::pair<Bone, N5mVector>>;
// Poses must be in order of time with no two at the same one, since GetTurn divides by the time
// between them. A bone that a pose leaves out isn't held: by then it is back in its stance. The
// tables begin and end with an empty pose, so each movement starts and stops at the stance itself.
struct Pose {
    float time;  // seconds
    Turns turns; // both eyes turn as the left one
};

// How somebody is while he does nothing.
struct Stance {
    // Arms are replaced by what a pose says of them, while the body's turns are added to it. So
    // one movement fits somebody who stands, sits or leans.
    const char* name; // stands behind that of the movement
    Turns arms, body{};
};
// Both are copied into the stances when the program starts, so they have to stay above them.
const Turns WeightOnTheRight = {{Hips, {0, -3, 0}},
                                {Chest, {0, 4, 0}},
                                {ThighL, {12, 5, 6}},
                                {ShinL, {-18, 0, 0}},
                                {ThighR, {0, 3, 0}}},
            WeightOnTheLeft = {{Hips, {0, 3, 0}},
                               {Chest, {0, -4, 0}},
                               {ThighR, {12, -5, -6}},
                               {ShinR, {-18, 0, 0}},
                               {ThighL, {0, -3, 0}}};

const Stance WithFreeHands[] = {
    {"", // one in the other
     {{ArmL, {-7, 7, -27}}, {ForearmL, {64, 9, -39}}, {ArmR, {-4, -6, 25}}, {ForearmR, {68, -6, 38}}}},
    {"_back", // behind it
     {{ArmL, {-16, 12, 32}},
      {ForearmL, {-58, -18, 39}},
      {ArmR, {-14, -11, -33}},
      {ForearmR, {-50, 19, -40}}}},
    {"_counter", // on one that is 1.11 metres high and begins 0.33 metres ahead
     {{ArmL, {16, 26, -2}}, {ForearmL, {66, 57, -20}}, {ArmR, {21, -23, 13}}, {ForearmR, {61, -58, 27}}},
     {{Hips, {-12, 0, 0}},
      {Head, {9, 0, 0}},
      {ThighL, {12, 0, 0}},
      {ThighR, {20, 0, 0}},
      {ShinR, {-14, 0, 0}}}},
    {"_loose",
     {{ArmL, {4, -6, -3}}, {ForearmL, {16, 0, -4}}, {ArmR, {4, 6, 3}}, {ForearmR, {16, 0, 4}}},
     WeightOnTheLeft}};

// In the right hand, while the left arm hangs.
const Turns Holding = {
    {ArmL, {4, -6, -3}}, {ForearmL, {16, 0, -4}}, {ArmR, {-8, 0, 6}}, {ForearmR, {98, 0, 22}}};
// The right arm is the same in all of these, so the turns that bring the glass to the mouth in
// "sip" start from the same place in each.
const Stance WithGlass[] = {
    {"", Holding, WeightOnTheRight},
    {"_left", Holding, WeightOnTheLeft},
    {"_hip", // with the other hand on it
     {{ArmL, {-35, 15, -8}}, {ForearmL, {75, 29, -31}}, {ArmR, {-8, 0, 6}}, {ForearmR, {98, 0, 22}}},
     WeightOnTheRight},
    {"_seated", // on a stool, with the other hand on his knee
     {{ArmL, {-14, -5, -50}}, {ForearmL, {7, 72, -41}}, {ArmR, {-8, 0, 6}}, {ForearmR, {98, 0, 22}}},
     {{ThighL, {80, 0, 10}}, {ShinL, {-94, 0, 0}}, {ThighR, {80, 0, -10}}, {ShinR, {-93, 0, 0}}}},
    {"_leaning", // with his back against something, and one foot over the other
     Holding,
     {{Hips, {8, 0, 0}}, {Head, {-7, 0, 0}}, {ThighR, {10, 11, 0}}, {ShinR, {-14, 0, 0}}}}};

// Blinks are the moments when the lids are shut. Each needs 0.06 seconds before it and 0.14 after
// it within the movement, for GetTurn finds no pose beyond the last. A pose between those moments
// would open the lids too early, as its frame has them open.
const struct Movement {
    const char* name;
    std::vector<Pose> poses;
    std::vector<float> blinks; // seconds
    std::span<const Stance> stances = WithFreeHands;
} Movements[] = {
    {"idle",
     {{0, {}},
      {1.5f, {{Chest, {-1.2f, 0, 1}}, {Head, {1, 0, 5}}}},
      {1.7f, {{Chest, {-1, 0, 1}}, {Head, {1, 0, 5}}, {EyeL, {0, 0, 9}}}},
      {2.6f, {{Chest, {0, 0.5f, 0}}, {Head, {0, 0, 4}}, {EyeL, {0, 0, 8}}}},
      {2.75f, {{Chest, {0.2f, 0.6f, 0}}, {Head, {0, 0, 3}}}},
      {4.5f, {{Chest, {-1.2f, 0, -1}}, {Head, {1.5f, 0, -6}}, {EyeL, {-3, 0, -4}}}},
      {6, {}}},
     {0.9f, 4.1f}},
    {"look",
     {{0, {}},
      {0.25f, {{Head, {0, 0, 8}}, {EyeL, {0, 0, 18}}}},
      {0.7f, {{Head, {0, 0, 32}}, {Chest, {0, 0, 6}}, {EyeL, {0, 0, 6}}}},
      {1.9f, {{Head, {3, 0, 30}}, {Chest, {0, 0, 6}}, {EyeL, {-4, 0, 0}}}},
      {2.15f, {{Head, {2, 0, 18}}, {Chest, {0, 0, 4}}, {EyeL, {0, 0, -18}}}},
      {2.8f, {{Head, {-2, 0, -22}}, {Chest, {0, 0, -4}}}},
      {3.6f, {}}},
     {0.35f, 2.3f}},
    {"wait",
     {{0, {}},
      {2, {{Chest, {0, 0, 3}}, {Head, {2, 0, 14}}, {EyeL, {0, 0, 6}}}},
      {4.2f, {{Chest, {-1, 1, 3}}, {Head, {4, 2, 12}}}},
      {4.8f, {{Head, {6, 0, -10}}, {EyeL, {-6, 0, -8}}}},
      {6.5f, {{Chest, {-1, -1, -2}}, {Head, {8, 0, -12}}}},
      {8, {}}},
     {1.4f, 4.5f, 7},
     WithGlass},
    {"sip",
     {{0, {}},
      {0.9f, {{ArmR, {62, -6, 5}}, {ForearmR, {97, 22, 42}}, {Head, {-2, 0, 0}}}},
      {1.2f, {{ArmR, {73, -7, 5}}, {ForearmR, {96, 24, 46}}, {Head, {4, 0, 0}}}},
      {1.9f, {{ArmR, {76, -7, 5}}, {ForearmR, {96, 24, 46}}, {Head, {8, 0, 0}}}},
      {2.2f, {{ArmR, {62, -6, 5}}, {ForearmR, {97, 22, 42}}}},
      {3.2f, {{Head, {3, 0, 8}}}},
      {4.6f, {}}},
     {1.5f, 3.4f},
     WithGlass},
    {"gaze",
     {{0, {}},
      {0.3f, {{Head, {1, 0, -7}}, {EyeL, {0, 0, -16}}}},
      {0.9f, {{Head, {2, 0, -26}}, {Chest, {0, 0, -5}}, {EyeL, {0, 0, -5}}}},
      {3.1f, {{Head, {5, 1, -24}}, {Chest, {-1, 0, -5}}}},
      {3.9f, {{Head, {-8, 0, 4}}, {EyeL, {-8, 0, 6}}}}, // at his glass
      {5.2f, {}}},
     {0.4f, 3.4f},
     WithGlass},
    {"tell",
     {{0, {}},
      {0.5f, {{Head, {5, 0, 3}}, {ArmL, {4, 4, -5}}, {ForearmL, {44, -4, -11}}}},
      {1.1f, {{Head, {-3, 2, -2}}, {Chest, {1, 0, 2}}, {ArmL, {10, 4, -5}}, {ForearmL, {58, -4, -14}}}},
      {1.8f, {{Head, {4, 0, -4}}, {ArmL, {2, 4, -5}}, {ForearmL, {40, -4, -11}}}},
      {2.6f, {{Head, {-2, -2, 3}}, {ArmL, {12, 0, 0}}, {ForearmL, {62, 0, -8}}}},
      {3.4f, {{Head, {3, 0, 0}}, {ArmL, {0, 4, -8}}, {ForearmL, {48, 4, -16}}}},
      {4, {}}},
     {1.3f, 3},
     WithGlass},
    {"talk",
     {{0, {}},
      {0.5f,
       {{Head, {5, 0, 3}},
        {ArmL, {-6, 4, -5}},
        {ForearmL, {30, -4, -11}},
        {ArmR, {14, 0, 0}},
        {ForearmR, {52, 0, 12}}}},
      {1.1f,
       {{Head, {-3, 2, -2}},
        {Chest, {1, 0, 2}},
        {ArmL, {-6, 4, -5}},
        {ForearmL, {26, -4, -11}},
        {ArmR, {18, 0, 0}},
        {ForearmR, {68, 0, 10}}}},
      {1.8f,
       {{Head, {4, 0, -4}},
        {ArmL, {-2, 4, -5}},
        {ForearmL, {34, -4, -11}},
        {ArmR, {12, 0, 4}},
        {ForearmR, {50, 0, 16}}}},
      {2.6f,
       {{Head, {-2, -2, 3}},
        {ArmL, {10, 0, 0}},
        {ForearmL, {55, 0, -8}},
        {ArmR, {4, 0, 5}},
        {ForearmR, {40, 0, 14}}}},
      {3.4f, {{Head, {3, 0, 0}}, {ArmL, {0, 4, -14}}, {ForearmL, {52, 4, -24}}}},
      {4, {}}},
     {1.3f, 3}},
};

// The right eye is looked up as the left one, so an entry for EyeR would never be found. Of two
// entries for a bone the first counts. Null means that the bone isn't mentioned, which differs
// from a turn of zero: that would take an arm out of its rest.
const N5mVector* FindTurn(const Turns& turns, Bone bone) {
    const auto turn = std::ranges::find(turns, bone == EyeR ? EyeL : bone, &Turns::value_type::first);
    return turn == turns.end() ? nullptr : &turn->second;
}

// Arms leave their rest for what they do; the body moves about it.
N5mVector GetTurn(const Pose& pose, const Stance& stance, Bone bone) {
    // In "wait" at 2 seconds, a leaning man's head is at {2, 0, 14} + {-7, 0, 0} = {-5, 0, 14}. In
    // "sip" at 0.9 seconds his right arm is at {62, -6, 5}, whatever its rest was.
    const N5mVector *const moved = FindTurn(pose.turns, bone), *const arm = FindTurn(stance.arms, bone),
                           *const body = FindTurn(stance.body, bone);
    return (moved ? *moved : arm ? *arm : N5mVector()) + (body ? *body : N5mVector());
}

N5mVector GetTurn(const Movement& movement, const Stance& stance, Bone bone, float time) {
    const std::vector<Pose>& poses = movement.poses;
    // The first pose that isn't earlier. At the time of a pose this is the pose itself, and the
    // part below becomes 1, so it is met exactly.
    const auto next = std::ranges::find_if(poses, [time](const Pose& pose) { return pose.time >= time; });
    if (next == poses.begin())
        return GetTurn(*next, stance, bone);
    const Pose& before = *std::prev(next);
    // The blink of "idle" at 0.9 lies between poses at 0 and 1.5, so the part is 0.6: a head that
    // turns to 5 degrees is at 3.
    const float part = (time - before.time) / (next->time - before.time);
    return GetTurn(before, stance, bone) * (1 - part) + GetTurn(*next, stance, bone) * part;
}

std::string Number(float number) {
    // The space in front parts the numbers in a line. The buffer is ample for metres, quaternions
    // and seconds; longer text would be cut off.
    char text[32];
    std::snprintf(text, sizeof text, " %.5f", static_cast<double>(number));
    return text;
}

// Mouth and LowerLip get their places from WriteMouth instead. The count in a frame's head uses
// this same test, so it agrees with the lines that follow.
constexpr bool IsMovedByAnimations(int bone) { return bone != Mouth && bone != LowerLip && bone != Jaw; }

std::string WriteMovement(const Movement& movement, const Stance& stance) {
    constexpr float closing = 0.06f, opening = 0.14f; // seconds
    constexpr N5mVector closed{-46, 0, 0};
    std::vector<float> times;
    for (const Pose& pose : movement.poses)
        times.push_back(pose.time);
    // The blink of "idle" at 0.9 adds frames at 0.84, 0.9 and 1.04: open, shut, open. They come
    // after the poses' times, so the list has to be sorted before frames are written. Equal times
    // aren't merged, so keep blinks off the times of poses.
    for (const float blink : movement.blinks)
        times.insert(times.end(), {blink - closing, blink, blink + opening});
    std::ranges::sort(times);

    std::string text = "{ ANIM flags\n 0\n}\n";
    for (const float time : times) {
        const auto count = std::ranges::count_if(std::views::iota(0, +BoneCount), IsMovedByAnimations);
        text += "{ FRAM at\n" + Number(time) + "\n " + std::to_string(count) + "\n";
        for (int bone = 0; bone < BoneCount; ++bone) {
            if (!IsMovedByAnimations(bone))
                continue;
            // Comparing floats for equality works here, because the blink's time was put into the
            // list unchanged.
            const bool isClosed =
                bone == Lids && std::ranges::find(movement.blinks, time) != movement.blinks.end();
            const N5mVector angles =
                (isClosed ? closed : GetTurn(movement, stance, Bone(bone), time)) * (3.14159265f / 180);
            const N5mQuaternion q = N5mQuaternion::FromAngles(angles.x, angles.y, angles.z);
            // Bones only turn: each frame repeats the same place and a scale of 1. A line has ten
            // numbers, three for the place, four for the quaternion with w last, and three for the
            // scale.
            const N5mVector place = PlaceInParent(bone);
            text += std::string(Bones[bone].name) + ",";
            for (const float part : {place.x, place.y, place.z, q.x, q.y, q.z, q.w, 1.0f, 1.0f, 1.0f})
                text += Number(part);
            text += "\n";
        }
        text += "}\n";
    }
    return text;
}

// ---- The shapes of a mouth: how wide and high it is, times the usual

constexpr struct {
    const char* name;
    float width, height;
} Shapes[] = {{"sl", 1, 1},       {"a", 1, 2.9f},     {"e", 1.1f, 2},   {"i", 1.15f, 1.6f},
              {"o", 0.75f, 2.7f}, {"u", 0.62f, 1.9f}, {"y", 0.8f, 1.7f}};

std::string WriteMouth() {
    std::string text = "{ MLIB library\n 0 face\n " + std::to_string(std::size(Shapes)) + "\n";
    for (const auto& [name, width, height] : Shapes) {
        text += std::string("{ MFRM shape\n ") + name + "\n 2\n";
        // For "a" this is 1.9 * 0.0048, about 9 millimetres; for "sl" it is 0, and the mouth stays
        // as usual.
        const float down = (height - 1) * 0.0048f; // metres
        const auto write = [&](Bone bone, const N5mVector& moved, const N5mVector& scale) {
            const N5mVector place = PlaceInParent(bone) + moved;
            text += std::string(" ") + Bones[bone].name;
            for (const float part :
                 {place.x, place.y, place.z, 0.0f, 0.0f, 0.0f, 1.0f, scale.x, scale.y, scale.z})
                text += Number(part);
            text += "\n";
        };
        write(Mouth, {}, {width, 1, height});
        // The lip follows seven tenths of the change in width: "u" narrows the mouth to 0.62 and
        // the lip to 0.734. The 2 in the shape's head counts these two lines.
        write(LowerLip, {0, -0.3f * down, -down}, {std::lerp(1.0f, width, 0.7f), 1, 1});
        text += "}\n";
    }
    return text + "}\n";
}

} // namespace

void MakeMovements(const Path& game) {
    for (const Movement& movement : Movements)
        for (const Stance& stance : movement.stances)
            WriteBytes(game / "Anim" / (std::string(movement.name) + stance.name + ".N5A"),
                       WriteMovement(movement, stance));
    // Both are taken by index, so "idle" and the stance with one hand in the other must stay first
    // in their tables.
    WriteBytes(game / "Animations" / "TalkingHeads" / "Unknown_TH" / "Unknown_TH.N5A",
               WriteMovement(Movements[0], WithFreeHands[0]));
    WriteBytes(game / "LipSync" / "face.mim", WriteMouth());
}
