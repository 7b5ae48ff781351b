/*
 * Finds the builder for a type name, whatever its case, and creates the object with it; an unknown
 * name gives null. Registration and creation share one list.
 */
#include "engine/core/type_registry.h"
#include "objects/artificial_object.h"

namespace {

using TypeList = TypeRegistry<ArtificialObject::Builder, NameCase::Ignored>;

template <class Object>
ArtificialObject* Create(GameScene& game) {
    return new Object(game);
}

// Everything that a location can hold besides ships. Of two with the same name the first counts.
const ArtificialObject::Builder builders[] = {
    {"object", Create<ArtificialObject>},
};

TypeList& Types() {
    // Built on the first call, with the table's builders already in it, so it is ready whichever
    // caller comes first.
    static TypeList types = [] {
        TypeList all;
        for (const ArtificialObject::Builder& builder : builders)
            all.Register(builder);
        return all;
    }();
    return types;
}

} // namespace

bool RegisterArtificialObject(const ArtificialObject::Builder& builder) { return Types().Register(builder); }

ArtificialObject* CreateArtificialObject(std::string_view typeName, GameScene& game) {
    const ArtificialObject::Builder* builder = Types().Find(typeName);
    return builder ? builder->Create(game) : nullptr;
}
