#pragma once

#include "engine/core/text.h"
#include "engine/core/vector.h"

#include <memory>
#include <string>

class N5tNode;

// Scenery for whoever plants some by himself; the forests of planets are others. An ini file describes it:
// what it looks like, how densely it stands, and where it may. The keys begin with a prefix:
//
//   Pinetype=heightObject      or object, which may stand anywhere
//   Pinemodel=Models/Pine/Pine.n5t
//   Pinedensity=0.4
//   PineMinHeight=100          both are metres, and excluded
//   PineMaxHeight=900
class NatureObject {
public:
    virtual ~NatureObject() = default;

    virtual void Read(const N5String& file, const N5String& section, const std::string& prefix);
    virtual bool Accepts(const N5mVector& /*point*/) const { return true; } // its Z is the height
    void Draw() const;

    float density = 0;

private:
    N5tNode* model = nullptr; // of the model cache
};

// One more kind, for whoever makes one, for as long as the program runs; false when there are too many.
struct NatureObjectKind {
    const char* typeName;
    std::unique_ptr<NatureObject> (*create)();

    const char* GetTypeName() const { return typeName; }
};
bool RegisterNatureObject(const NatureObjectKind& kind);

// Null for a type that nobody knows. Letter case counts.
std::unique_ptr<NatureObject> ReadNatureObject(const N5String& file, const N5String& section,
                                               const std::string& prefix);
