/*
 * Shares prototypes by file and counts their holders, list and counts being guarded by one mutex.
 * A caller tries Share first and hands a newly made prototype to Enter when that finds none; the
 * last Release deletes it.
 */
#include "objects/live_object.h"

#include <algorithm>
#include <mutex>
#include <vector>

namespace {

// All prototypes that have holders. Names are compared byte by byte.
std::mutex cacheLock;
std::vector<LiveObject::Prototype*> cache;

} // namespace

LiveObject::Prototype* LiveObject::Prototype::Share(const N5String& file) {
    const std::lock_guard guard(cacheLock);
    const auto found = std::ranges::find(cache, file, &Prototype::file);
    if (found == cache.end())
        return nullptr;
    ++(*found)->holders;
    return *found;
}

LiveObject::Prototype* LiveObject::Prototype::Enter(std::unique_ptr<Prototype> made) {
    const std::lock_guard guard(cacheLock);
    // Listed while `made` still owns it, so a push_back that throws leaks nothing.
    cache.push_back(made.get());
    return made.release();
}

void LiveObject::Prototype::AddRef() {
    const std::lock_guard guard(cacheLock);
    ++holders;
}

void LiveObject::Prototype::Release() {
    {
        const std::lock_guard guard(cacheLock);
        // Counted and unlisted under one lock, or Share could hand out a prototype that is about
        // to be deleted.
        if (--holders > 0)
            return;
        std::erase(cache, this);
    }
    delete this;
}
