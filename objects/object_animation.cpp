/*
 * Plays an animated scene and carries its node movements over to objects of the location. The
 * constructor ties each object to the matrix of its node, switches physics off and places
 * everything once. After that each Update advances the animator first and then copies the
 * matrices, moved and turned by the frame. The end, whether reached or asked for by a script, goes
 * through PostFilmStopped, and the destructor gives physics back.
 */
#include "objects/object_animation.h"

#include "engine/script/bound_members.h"
#include "engine/script/values.h"
#include "engine/script/vm.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/physical_object.h"

namespace {

// ---- What scripts hold of a film

using Film = WeakReference<ObjectAnimation>;

// Stopping a film that is already gone succeeds and does nothing.
ScriptResult Stop(Film& film, N5cList&, N5cHandle&) {
    if (film)
        film->PostFilmStopped();
    return ScriptResult::Success;
}

constexpr ScriptMember<Film> filmMembers[] = {{.name = "stop", .call = Stop}};

class FilmValue : public N5cBoundObject<Film> {
public:
    FilmValue(const Film& film, unsigned number)
        : N5cBoundObject(film, filmMembers)
        , number(number) {}

    ScriptResult BinaryOp(ScriptWord word, N5cResource* right, N5cHandle& result) override {
        if (word != ScriptWord::Equal)
            return N5cBoundObject::BinaryOp(word, right, result);
        // The number is compared, not the reference: the references of two films that are over are
        // both empty and would look equal. Null or a value of another kind is simply unequal.
        const auto* other = right ? dynamic_cast<FilmValue*>(right->Value()) : nullptr;
        result = N5cHandle::New<N5cNumber>(other && other->number == number);
        return ScriptResult::Success;
    }
    N5cHandle Clone() override { return N5cHandle::New<FilmValue>(owner, number); }

private:
    const unsigned number; // tells films apart that are over
};

unsigned filmsSoFar = 0;

void SetPhysics(const TArray<ObjectAnimation::Object>& objects, bool on) {
    for (const ObjectAnimation::Object& entry : objects)
        if (auto* physical = dynamic_cast<PhysicalObject*>(entry.object.Get()))
            physical->SetPhysicsEnabled(on);
}

} // namespace

ObjectAnimation::ObjectAnimation(const char* animationFile, const char* sceneFile, TArray<Object> filmObjects,
                                 const Frame& frame, const char* cameraName)
    : N5aTask("ObjectAnimation", 1, 1)
    , objects(std::move(filmObjects))
    , scene(sceneFile, 0)
    , animator("ObjectAnimationAnimator", 1)
    , frame(frame)
    , number(++filmsSoFar) {
    // The pointer leads into the scene's own node, so the animator's changes show through it
    // without another search. An object without a description or a node keeps null and isn't
    // moved, though its physics is switched off as well.
    for (Object& entry : objects) {
        const bool isDescribed = entry.object && entry.object->GetDescription();
        if (N5tNode* node = isDescribed ? scene.FindNode(entry.name.CharPtr()) : nullptr)
            entry.place = node->GetLocalMatrix();
    }
    SetPhysics(objects, false);
    if (cameraName)
        camera = scene.FindView(cameraName);

    const auto targets = std::make_shared<N5skHash>();
    targets->AddScene(&scene);
    animator.Load(animationFile, targets);
    Update();
}

ObjectAnimation::~ObjectAnimation() { SetPhysics(objects, true); }

void ObjectAnimation::Update() {
    animator.Advance();
    for (const Object& entry : objects) {
        if (!entry.object || !entry.place)
            continue;
        // The node's offset is turned into the location's axes as floats and then added to the
        // frame's position in doubles, which keeps the precision of large coordinates.
        TVector<double> offset;
        offset.SetFromFloat(ToWorld(frame.orientation, entry.place->t));
        entry.object->SetPosition(frame.position + offset);
        N5mQuaternion turned;
        entry.object->SetOrientation(
            N5mQuaternion().FromMatrix(*entry.place).MultiplyNormalized(turned, frame.orientation));
    }
    if (animator.IsFinished())
        PostFilmStopped();
}

void ObjectAnimation::PostFilmStopped() {
    flags = Deleting;
    const N5cHandle event = MakeEvent("ObjectFilmStoped");
    event.Member("film").Set(N5cHandle::New<FilmValue>(this, number));
    N5cVM::Instance()->PostEvent(event);
}

// On a carrier, the frame's position counts in the carrier's axes: with an unturned carrier at
// (100, 0, 0) and a frame at (0, 2, 0), the result is (100, 2, 0).
TVector<double> ObjectAnimation::GetWorldPosition() const {
    const LiveObject* const carrier = frame.attachedTo;
    if (!carrier)
        return frame.position;
    TVector<double> offset;
    offset.SetFromFloat(ToWorld(carrier->GetOrientation(), frame.position.ToFloat()));
    return carrier->GetPosition() + offset;
}

N5mQuaternion ObjectAnimation::GetWorldOrientation() const {
    N5mQuaternion orientation = frame.orientation;
    if (const LiveObject* carrier = frame.attachedTo)
        orientation.MultiplyInPlace(carrier->GetOrientation());
    return orientation;
}

ObjectAnimation* FindObjectAnimationWithCamera() {
    for (ObjectAnimation* film : AllCollection<ObjectAnimation>::Array)
        if (film->GetCameraNode())
            return film;
    return nullptr;
}
