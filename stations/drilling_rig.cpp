/*
 * Drives a drilling rig with named model animations: one unfolds it, one folds it, and a group of
 * four loops while it works. Each film is a chain of steps, timed as fractions of its length, that
 * turn, move or scale named nodes. SetState stops whatever plays and starts the film for the new
 * state, and the end of a film leads on to Packed or Working. The nodes are posed only while
 * Render draws them.
 */
#include "stations/drilling_rig.h"

#include "engine/render/node.h"
#include "objects/game_scene.h"

#include <string>
#include <vector>

namespace {

using Nodes = std::vector<const char*>;
const Nodes drill{"Bur"}, wheel{"Mahovik"}, frame{"Group01"},
    flaps{"Mesh_v01", "Mesh_v02", "Mesh_v03", "Mesh_v04"},
    supports{"Opora01", "Opora02", "Opora03", "Opora04"}, arms{"01", "02", "03", "04"};

constexpr N5mVector acrossX{1, 0, 0}, upZ{0, 0, 1}, inPlace{}, asItIs{1, 1, 1};

// Moves some nodes during a part of an animation. Its steps add up.
class Film {
public:
    Film(const char* name, float seconds, ModelAnimations::EndMode end)
        : animation(std::make_unique<ModelAnimations::Animation>(name, seconds, end)) {}

    // Angles are in degrees, and start and end run from 0 to 1 over the film's length: from 0.4 to
    // 0.6 of 20 seconds is the time from 8 to 12 seconds.
    Film& Turn(const Nodes& nodes, float start, float end, const N5mVector& axis, float to, float from = 0) {
        return Add<ModelAnimations::RotateAction>(nodes, start, end, axis, to, from);
    }
    Film& Move(const Nodes& nodes, float start, float end, const N5mVector& to,
               const N5mVector& from = inPlace) {
        return Add<ModelAnimations::MoveAction>(nodes, start, end, to, from);
    }
    Film& Scale(const Nodes& nodes, float start, float end, const N5mVector& to,
                const N5mVector& from = asItIs) {
        return Add<ModelAnimations::ScaleAction>(nodes, start, end, to, from);
    }

    std::unique_ptr<ModelAnimations::Animation> animation;

private:
    template <class Action, class... Args>
    Film& Add(const Nodes& nodes, float start, float end, const Args&... args) {
        // Each node gets an action of its own with the same times and values.
        for (const char* node : nodes)
            animation->AddAction(std::make_unique<Action>(start, end, node, args...));
        return *this;
    }
};

// The model stands unfolded: the first steps hold it as it is when folded.
Film Unpack() {
    constexpr N5mVector closed{0.6f, -0.6f, 0.1f}, half{1, 1, 0.5f};
    Film film("unpack", 20, ModelAnimations::StopAtEnd);
    // Equal start and end values set the folded pose from the beginning. Later steps must cancel
    // it, since the model itself stands unfolded: the wheel goes from -0.6 by 0.6 to 0, the flaps
    // from -180 by 180 to 0.
    film.Scale(drill, 0, 0.1f, half, half)
        .Turn(flaps, 0, 0.1f, acrossX, -180, -180)
        .Move(supports, 0, 0.1f, closed, closed)
        .Move(wheel, 0, 0.1f, {0, 0, -0.6f}, {0, 0, -0.6f})
        .Move(frame, 0, 0.1f, {0, 0, -0.1f}, {0, 0, -0.1f});
    film.Move(supports, 0.1f, 0.3f, -closed)
        .Move(frame, 0.1f, 0.3f, {0, 0, 0.1f})
        .Move(supports, 0.3f, 0.302f, {0, 0, 0.04f})
        .Move(frame, 0.3f, 0.302f, {0, 0, -0.04f})
        .Move(supports, 0.32f, 0.33f, {0, 0, -0.04f})
        .Move(frame, 0.32f, 0.33f, {0, 0, 0.04f});
    // The small steps back and forth are jolts when the arms stop. All turns of the arms together,
    // 110 - 2 + 2 - 108 + 1 - 1 - 2, give 0, so they end as the model has them.
    film.Turn(arms, 0.25f, 0.34f, acrossX, 110)
        .Turn(arms, 0.34f, 0.345f, acrossX, -2)
        .Turn(arms, 0.345f, 0.35f, acrossX, 2)
        .Turn(arms, 0.4f, 0.6f, acrossX, -108)
        .Turn(arms, 0.6f, 0.61f, acrossX, 1)
        .Turn(arms, 0.61f, 0.64f, acrossX, -1)
        .Turn(flaps, 0.4f, 0.6f, acrossX, 180)
        .Turn(arms, 0.85f, 0.87f, acrossX, -2);
    film.Move(wheel, 0.55f, 0.63f, {0, 0, 0.6f})
        .Scale(drill, 0.6f, 0.8f, {1, 1, 2.04f})
        .Scale(drill, 0.88f, 0.89f, {1, 1, 0.96f});
    return film;
}

Film Pack() {
    Film film("pack", 20, ModelAnimations::StopAtEnd);
    // This film must end in the pose with which Unpack begins, or the rig jumps between them. The
    // flaps come to -180, the wheel to 0.1 - 0.7 = -0.6, and the supports and the frame to the
    // same offsets as there. The drill comes to 1.04 * 0.5 = 0.52, close to the 0.5 there.
    film.Scale(drill, 0.03f, 0.04f, {1, 1, 1.04f})
        .Scale(drill, 0.15f, 0.3f, {1, 1, 0.5f})
        .Move(wheel, 0.25f, 0.27f, {0, 0, 0.1f})
        .Move(wheel, 0.27f, 0.35f, {0, 0, -0.7f});
    film.Turn(arms, 0.09f, 0.1f, acrossX, 1)
        .Turn(arms, 0.2f, 0.285f, acrossX, 109)
        .Turn(flaps, 0.2f, 0.285f, acrossX, -180)
        .Turn(arms, 0.285f, 0.29f, acrossX, -2)
        .Turn(flaps, 0.285f, 0.29f, acrossX, 2)
        .Turn(arms, 0.29f, 0.3f, acrossX, 2)
        .Turn(flaps, 0.29f, 0.3f, acrossX, -2)
        .Turn(arms, 0.35f, 0.65f, acrossX, -110)
        .Turn(arms, 0.65f, 0.655f, acrossX, 2)
        .Turn(arms, 0.655f, 0.66f, acrossX, -2);
    film.Move(supports, 0.6f, 0.8f, {0.6f, -0.6f, 0.1f}).Move(frame, 0.6f, 0.8f, {0, 0, -0.1f});
    return film;
}

std::vector<Film> WorkingFilms() {
    std::vector<Film> films;
    films.emplace_back("work1", 0.9f, ModelAnimations::Loop).Turn(wheel, 0, 1, upZ, 360);
    // In a round of 6 seconds the drill sinks for 3, waits until 4.2 and is back up at 5.4, so its
    // height matches when the loop starts again.
    films.emplace_back("work2", 6, ModelAnimations::Loop)
        .Move(drill, 0, 0.5f, {0, 0, -0.1f})
        .Move(drill, 0.7f, 0.9f, {0, 0, 0.1f})
        .Turn(drill, 0, 1, upZ, -25000);
    // The arms tremble by one degree in two pairs. Their periods differ slightly, so the pairs
    // drift in and out of step.
    films.emplace_back("work3", 0.03f, ModelAnimations::PingPong).Turn({"02", "04"}, 0, 1, acrossX, -1);
    films.emplace_back("work4", 0.032f, ModelAnimations::PingPong).Turn({"01", "03"}, 0, 1, acrossX, -1);
    return films;
}

} // namespace

GeoBur::GeoBur(GameScene& game)
    : DepositObject(game)
    , SolidBody(static_cast<ArtificialObject&>(*this)) {
    animations.manager = &game;
    animations.callbacks = this;
    // The member of a temporary can be moved from, so the animation changes owner here without
    // std::move.
    animations.Add(Unpack().animation);
    animations.Add(Pack().animation);
    auto work = std::make_unique<ModelAnimations::AnimationGroup>("work");
    std::vector<Film> films = WorkingFilms();
    for (Film& film : films) {
        // The group refers to the animation, which is then handed over. The order matters: after
        // the move the film's pointer is null, while the animation itself stays where it was.
        work->AddAnimation(*film.animation);
        animations.Add(std::move(film.animation));
    }
    animations.Add(std::move(work));
}

void GeoBur::Update() {
    ArtificialObject::Update();
    if (!IsLoaded())
        return;
    // A new rig starts to work at once, without the unfolding film.
    if (GetState() == New)
        SetState(Working);
    animations.Update();
}

// How far it had come.
float GeoBur::StopAt(const char* name) {
    ModelAnimations::BaseAnimation& animation = *animations.Find(name);
    // The position has to be read before Stop. A film that is not playing counts as 0, so from
    // rest the opposite film starts at its beginning.
    const float position = animation.GetState() == ModelAnimations::Playing ? animation.GetPosition() : 0;
    animation.Stop();
    return position;
}

// Asked to turn back half way, it goes on from there.
void GeoBur::SetState(State newState) {
    if (!IsLoaded() || newState == GetState())
        return;
    // The working loops end at every change of state, and only Working starts them again.
    animations.Find("work")->Stop();
    const float unpacked = StopAt("unpack"), packed = StopAt("pack");
    const auto play = [this](const char* name, float from) {
        animations.Find(name)->Restart();
        animations.Find(name)->SetPosition(from);
    };
    if (newState == Working)
        animations.Find("work")->Restart();
    else if (newState == Packing)
        play("pack", unpacked);
    else if (newState == Unpacking)
        play("unpack", packed);
    DepositObject::SetState(newState);
}

void GeoBur::OnAnimationFinished(ModelAnimations::Animation& animation) {
    // Packed has no film of its own, so the state is set directly in the base. After unpacking,
    // the rig's own SetState is needed, because it starts the working loops.
    if (animation.name == "pack")
        DepositObject::SetState(Packed);
    else if (animation.name == "unpack")
        SetState(Working);
}

void GeoBur::Render(DWORD flags, DrawExtra extra) {
    N5tNode* const model = GetModelNode();
    if (!model || IsInstantiating())
        return;
    animations.BindNodes(*model);
    // RestoreAll must follow the draw, because the steps are offsets from the model as it was
    // loaded.
    animations.ApplyAll();
    DepositObject::Render(flags, extra);
    animations.RestoreAll();
}
