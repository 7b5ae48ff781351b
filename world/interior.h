#pragma once

#include "engine/core/arrays.h"
#include "platform/graphics_types.h"
#include "world/item.h"
#include "world/location_object.h"
#include "world/record_list.h"
#include "world/words.h"

struct dmRoom;

struct dmRoomLight : D3DLIGHT9 {
    static constexpr Words TypeWords = {{"", "point", "spot", "directional"}, true};

    template <class Self, class Visitor>
    static void Visit(Self& light, Visitor& visit) {
        auto& [Type, Diffuse, Specular, Ambient, Position, Direction, Range, Falloff, Attenuation0,
               Attenuation1, Attenuation2, Theta, Phi] = light;
        visit.Choice("Type", Type, TypeWords);
        visit.Required("Ambient", Ambient);
        visit.Required("Diffuse", Diffuse);
        visit.Required("Specular", Specular);
        visit.Required("Attenuation0", Attenuation0);
        visit.Required("Attenuation1", Attenuation1);
        visit.Required("Attenuation2", Attenuation2);
        visit.Required("Position", Position);
        visit.Required("Direction", Direction);
        visit.Required("Falloff", Falloff);
        visit.Required("Phy", Phi);
        visit.Required("Theta", Theta);
        visit.Required("Range", Range);
    }
};

// A model or a light in a room.
struct dmRoomObject {
    N5String Name;
    N5String Model; // a file, or the name of another object whose model it shares
    N5mVector Position;
    N5mVector Rotation; // radians
    dmRoomLight light{};
    bool hasLight = false;

    template <class Self, class Visitor>
    static void Visit(Self& object, Visitor& visit) {
        auto& [Name, Model, Position, Rotation, light, hasLight] = object;
        visit.Required("Name", Name);
        visit.Optional("Light", hasLight, light);
        visit.Required("Model", Model);
        visit.Required("Position", Position);
        visit.Required("Rotation", Rotation);
    }
};

struct dmRoomState {
    int ShowInMenu = 1;
    int Fog = 0;
    float FogNear = 0;
    float FogFar = 1000;
    std::uint8_t FogColor[4] = {255, 255, 255, 255}; // red, green, blue
    int Enable = 1;
    TArray<dmRoomObject> objects;

    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        auto& [ShowInMenu, Fog, FogNear, FogFar, FogColor, Enable, objects] = state;
        visit.Flag("ShowInMenu", ShowInMenu);
        visit.Flag("Fog", Fog);
        visit("FogNear", FogNear);
        visit("FogFar", FogFar);
        visit.Colour("FogColor", FogColor);
        visit.Required("Enable", Enable);
        visit.Rare("Objects", objects);
    }
};

// A room of one station or port.
struct dmInteriorRoom : WeakTarget, dmRoomState {
    explicit dmInteriorRoom(dmRoom& typeRoom);

    dmRoom* typeRoom;
    RecordList<dmItem> items; // on sale here
};

// An object that can be entered.
class dmInterior : public dmLocationObject {
public:
    using dmLocationObject::dmLocationObject;

    // The rooms are made from the type record.
    void ApplyTypeRecord() override;

    RecordList<dmInteriorRoom> rooms;
    N5String EnterToRoomOnTakeOn; // where the player comes in; empty: nowhere
};

// What ships dock at.
struct dmExterior {
    int EnterEnabled = 0;
};
