#include "engine/core/type_registry.h"
#include "objects/artificial_object.h"

namespace {

TypeRegistry<ArtificialObject::Builder, NameCase::Ignored>& Types() {
    static TypeRegistry<ArtificialObject::Builder, NameCase::Ignored> types;
    return types;
}

template <class Object>
ArtificialObject* Create(GameApp& game) {
    return new Object(game);
}

} // namespace

bool RegisterArtificialObject(const ArtificialObject::Builder& builder) { return Types().Register(builder); }

ArtificialObject* CreateArtificialObject(std::string_view typeName, GameApp& game) {
    const ArtificialObject::Builder* builder = Types().Find(typeName);
    return builder ? builder->Create(game) : nullptr;
}

void RegisterObjectTypes() {
    static const ArtificialObject::Builder builders[] = {
        {"object", Create<ArtificialObject>},
    };
    for (const ArtificialObject::Builder& builder : builders)
        RegisterArtificialObject(builder);
}
