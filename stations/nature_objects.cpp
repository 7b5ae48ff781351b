/*
 * Makes scenery from an ini file: the type key names an entry in a registry, whose function
 * creates an empty object, and the object then reads its own keys. Read is virtual, so a kind adds
 * keys by overriding it and calling the base first. ReadNatureObject and RegisterNatureObject
 * share the one registry.
 */
#include "stations/nature_objects.h"

#include "engine/core/ini_cache.h"
#include "engine/core/type_registry.h"
#include "engine/render/model_cache.h"
#include "engine/render/node.h"

namespace {

class HeightObject final : public NatureObject {
public:
    void Read(const N5String& file, const N5String& section, const std::string& prefix) override {
        NatureObject::Read(file, section, prefix);
        IniGetFloat(minHeight, file, section, prefix + "MinHeight");
        IniGetFloat(maxHeight, file, section, prefix + "MaxHeight");
    }
    // Both bounds start at 0, and equal bounds accept no point, as the comparisons are strict.
    // With 100 and 900, a height of 100 is refused and 100.5 accepted.
    bool Accepts(const N5mVector& point) const override { return minHeight < point.z && point.z < maxHeight; }

private:
    float minHeight = 0, maxHeight = 0;
};

template <class Object>
std::unique_ptr<NatureObject> Create() {
    return std::make_unique<Object>();
}
constexpr NatureObjectKind Kinds[] = {{"object", Create<NatureObject>},
                                      {"heightObject", Create<HeightObject>}};

using KindList = TypeRegistry<NatureObjectKind, NameCase::Counts>;
KindList& AllKinds() {
    // Built at the first call, so a kind may be registered while the globals of other files are
    // still being set up, in whatever order that happens.
    static KindList kinds = [] {
        KindList all;
        for (const NatureObjectKind& kind : Kinds)
            all.Register(kind);
        return all;
    }();
    return kinds;
}

} // namespace

void NatureObject::Read(const N5String& file, const N5String& section, const std::string& prefix) {
    N5String name;
    if (IniGetN5String(name, file, section, prefix + "model"))
        model = ModelCache::Instance().GetModel(name.CharPtr());
    IniGetFloat(density, file, section, prefix + "density");
}

void NatureObject::Draw() const {
    if (model)
        model->Draw();
}

bool RegisterNatureObject(const NatureObjectKind& kind) { return AllKinds().Register(kind); }

std::unique_ptr<NatureObject> ReadNatureObject(const N5String& file, const N5String& section,
                                               const std::string& prefix) {
    N5String type;
    IniGetN5String(type, file, section, prefix + "type");
    const NatureObjectKind* const kind = AllKinds().Find(type.View());
    std::unique_ptr<NatureObject> object = kind ? kind->create() : nullptr;
    if (object)
        object->Read(file, section, prefix);
    return object;
}
