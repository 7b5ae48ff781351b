#pragma once

#include "engine/core/all_collection.h"
#include "engine/core/arrays.h"
#include "engine/core/quaternion.h"
#include "engine/core/task.h"
#include "engine/core/text.h"
#include "engine/render/animator.h"
#include "engine/render/scene.h"
#include "objects/object_pointer.h"

// A film with the location's own objects: they go where the nodes of an animated scene go, and may be watched
// by a camera of that scene. Physics leaves them alone meanwhile. Scripts hear "ObjectFilmStoped" at the end
// and can stop the film themselves. The task list deletes it.
class ObjectAnimation : public N5aTask, public AllCollection<ObjectAnimation> {
public:
    struct Object {
        N5String name; // of its node
        LiveObjectPointer object;
        N5mMatrix* place = nullptr; // the node's; null: the object stays where it is
    };

    // What the scene's origin is in the location. A film on an object gives its camera relative to that.
    struct Frame {
        TVector<double> position;
        N5mQuaternion orientation;
        LiveObjectPointer attachedTo;
    };

    // Without a name there is no camera.
    ObjectAnimation(const char* animationFile, const char* sceneFile, TArray<Object> objects,
                    const Frame& frame, const char* cameraName = nullptr);
    ~ObjectAnimation() override;

    void Update() override;
    void PostFilmStopped(); // ends the film

    const N5tView* GetCameraNode() const { return camera; }
    unsigned GetNumber() const { return number; } // no other film has had it
    TVector<double> GetWorldPosition() const;     // of the camera's frame
    N5mQuaternion GetWorldOrientation() const;

private:
    TArray<Object> objects;
    N5tScene scene;
    N5skAnimator animator;
    const Frame frame;
    const N5tView* camera = nullptr;
    const unsigned number;
};

// The first film that has a camera, or null.
ObjectAnimation* FindObjectAnimationWithCamera();
