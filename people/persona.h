#pragma once

#include "engine/core/text.h"
#include "engine/core/vector.h"
#include "engine/script/handle.h"

#include <optional>

class Storage;

// What the story says of somebody: scripts read and change it by these names, and a saved game keeps it.
struct Persona {
    N5String name; // by which scripts find him
    N5String firstName, lastName;
    N5String phone; // under which others call him; empty without one
    unsigned cash = 2000;
    N5String model;
    int holoModelIndex = 0; // 0 or 1: of the two lists for the cockpit's hologram
    N5String location;      // the room in which he stands
    N5mVector position;
    std::optional<N5mVector> targetPoint; // on which the camera looks when he speaks, and from where
    std::optional<N5mVector> focusPoint;
    float rotation = 0;               // radians
    N5String lipSync;                 // the shapes of his mouth (".mim")
    N5String contactType = "default"; // or "friend", "business", "enemy"
    N5String defaultTalkingVideo, defaultStillVideo;
    bool advancedFace = true;
    N5String dialogNode; // at which the next talk begins; empty: at its beginning

    template <class Self, class Visitor>
    static void Visit(Self& persona, Visitor& visit) {
        auto& [name, firstName, lastName, phone, cash, model, holoModelIndex, location, position, targetPoint,
               focusPoint, rotation, lipSync, contactType, defaultTalkingVideo, defaultStillVideo,
               advancedFace, dialogNode] = persona;
        visit("name", name);
        visit("firstName", firstName);
        visit("lastName", lastName);
        visit("phone", phone);
        visit("cash", cash);
        visit("model", model);
        visit("holoModelIndex", holoModelIndex);
        visit("location", location);
        visit("position", position);
        visit("targetPoint", targetPoint);
        visit("focusPoint", focusPoint);
        visit("rotation", rotation);
        visit("lipSync", lipSync);
        visit("contactType", contactType);
        visit("defaultTalkingVideo", defaultTalkingVideo);
        visit("defaultStillVideo", defaultStillVideo);
        visit("advancedFace", advancedFace);
        visit("dialogNode", dialogNode);
    }

    N5cHandle Get(const N5String& property) const; // empty when there is none of this name
    bool Set(const N5String& property, const N5cHandle& value);

    // A statement for each property: what scripts have emptied stays so.
    void Store(Storage& storage) const;
};
