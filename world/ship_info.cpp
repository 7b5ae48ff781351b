/*
 * Looks an emblem up by its exact name: first in the type's own list, then in the personal list
 * that all ship types share.
 */
#include "world/ship_info.h"

TArray<dmShipInfo::EmblemHandle>& dmShipInfo::PersonalEmblems() {
    static TArray<EmblemHandle> emblems;
    return emblems;
}

dmShipInfo::EmblemHandle dmShipInfo::FindEmblem(std::string_view name) const {
    for (const TArray<EmblemHandle>* list : {&Emblems, &std::as_const(PersonalEmblems())})
        for (const EmblemHandle& emblem : *list)
            if (emblem->Name == name)
                return emblem;
    return {};
}
