#include "objects/static_object.h"

#include <algorithm>
#include <mutex>
#include <vector>

namespace {

// All prototypes that have holders. Names are compared byte by byte.
std::mutex cacheLock;
std::vector<StaticObject::Prototype*> cache;

} // namespace

StaticObject::Prototype* StaticObject::Prototype::Share(const N5String& file) {
    const std::lock_guard guard(cacheLock);
    const auto found = std::ranges::find(cache, file, &Prototype::file);
    if (found == cache.end())
        return nullptr;
    ++(*found)->holders;
    return *found;
}

StaticObject::Prototype* StaticObject::Prototype::Enter(std::unique_ptr<Prototype> made) {
    const std::lock_guard guard(cacheLock);
    cache.push_back(made.get());
    return made.release();
}

void StaticObject::Prototype::AddRef() {
    const std::lock_guard guard(cacheLock);
    ++holders;
}

void StaticObject::Prototype::Release() {
    {
        const std::lock_guard guard(cacheLock);
        if (--holders > 0)
            return;
        std::erase(cache, this);
    }
    delete this;
}
