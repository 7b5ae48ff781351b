#pragma once

#include "engine/render/animation_binding.h"
#include "engine/render/mesh.h"
#include "engine/render/texture_holder.h"
#include "interiors/face_shadows.h"
#include "interiors/light_projector.h"
#include "people/lip_sync.h"

#include <memory>
#include <optional>
#include <vector>

class Character;
class InteriorRoom;

// Who stands in a room: the characters whose location it is, with their models, in the order in which they
// came.
class RoomPeople {
public:
    explicit RoomPeople(InteriorRoom& room);
    ~RoomPeople(); // their animations move nothing any more

    struct Person {
        explicit Person(Character& character)
            : character(character) {}
        N5mMatrix GetPlace() const;
        N5mVector GetHead() const; // what one looks at

        Character& character; // tells the room before he goes: DirectPhone::RemovePerson
        N5String model;       // its file
        N5tScene scene;
        std::optional<N5lsTimeLine> mouth; // with bones only
        bool isSeen = true;                // in the last picture
        bool isFilmed = false;             // a film says where he is
    };

    void PlaceAll();                  // of the story
    void Place(Character& character); // he comes, stays or goes
    void Remove(const Character& character);

    Person* Find(const Character& character) const;
    std::size_t GetCount() const { return people.size(); }
    Person& operator[](std::size_t index) const { return *people[index]; }

    void TakeLaterPoses(); // that were to wait until nobody looks
    void PrepareForFilm(N5skHash& targets);
    void RestartAnimations();
    void BindScenesAnew(); // a thing that moves with them has come or is about to go

    void Update(); // how they move
    void Draw();
    void DrawAgain(const DrawCallback& callback) const; // whoever is seen, in another way
    void WatchThoseFarAway();                           // through a camera: they move
    void DrawThoseFarAway();
    void DrawSpots(); // a soft shadow below everybody, where there are no better ones
    std::vector<LightProjector::Caster> GetCasters() const;
    static void DrawForPicking(Person& person);

private:
    void BindScenes(Person& person);
    bool HasFineFace(Person& person);
    bool IsInTheWay(const Person& person) const;

    InteriorRoom& room;
    FaceShadows faces;
    std::vector<std::unique_ptr<Person>> people;
    VertexBufferHolder shadow; // a square of one metre
    TextureHolder shadowTexture;
};
