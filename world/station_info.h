#pragma once

#include "engine/core/arrays.h"
#include "world/equipment.h"
#include "world/record_list.h"

// A room that stations or ports of one type have.
struct dmRoom : WeakTarget {
    N5String Name;
    N5String Brand; // shown to the player
    N5String Model;
    N5String RoomType; // empty: a plain room
    N5String Animation;
    N5String InfoPicture;
    int ShowRoomInMenu = 1;
    int CompressTextures = 0;
    int IsExternRoom = 0;
    int TowerIndex = -1; // the tower that is manned from here
    int WithoutExitFilm = 0;
    int ClearInnerObject = 1;
};

// The part of a type that can be entered.
struct dmInteriorInfo {
    virtual ~dmInteriorInfo() = default;

    RecordList<dmRoom> rooms;
};

// The part that ships dock at.
struct dmExteriorInfo {
    virtual ~dmExteriorInfo() = default;

    N5String SubType; // names the class of the live object
    N5String ExteriorFilm;
    N5String CheckPointsFileName;
};

struct dmStationInfo : dmEquipmentInfo, dmInteriorInfo, dmExteriorInfo {
    // The variants of one emblem; all lists are equally long.
    struct Emblem {
        TArray<N5String> files;
        TArray<N5String> bumps;
        TArray<float> widths;
        int Place = 0;
    };

    dmStationInfo()
        : dmEquipmentInfo(EquipmentKind::Station) {}

    int IsBase = 0;
    bool DefenceShield = false;
    TArray<Emblem> Emblems;
};

struct dmPortInfo : dmEquipmentInfo, dmInteriorInfo, dmExteriorInfo {
    dmPortInfo()
        : dmEquipmentInfo(EquipmentKind::Port) {}

    bool DefenceShield = false;
};
