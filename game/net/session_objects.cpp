/*
 * Gives the session's objects their ids and keeps the table by which they are found. Registered
 * and remote objects both go in through Enter and out through Leave, which change the table under
 * the lock and bring the waiting tasks into line with it. Both take the lock themselves, so they
 * must not be called while it is held.
 */
#include "game/net/session.h"

#include <utility>

// Objects come and go on the main thread. The network threads look them up, hence the lock around changes.

bool N5nSession::IsOwn(std::int32_t id) const { return id >= 0 && id / BlockSize == peerBlock; }

// Takes the lowest id that is free in this peer's block: block 2 has 2048 to 3071. An id can be
// given out again once its object has left.
std::int32_t N5nSession::FreeId() const {
    const std::int32_t block = peerBlock;
    if (block < 0)
        return -1;
    const std::int32_t first = block * BlockSize;
    for (std::int32_t id = first; id < first + BlockSize; ++id) {
        if (!objects.contains(id))
            return id;
    }
    return -1;
}

void N5nSession::Enter(std::int32_t id, N5nNetObject& object) {
    // Comes before the guard because Leave locks a mutex that is not recursive. It also removes an
    // old entry of this object, so that it isn't taken for its own predecessor below.
    if (object.session)
        object.session->Leave(object);
    const std::lock_guard guard(lock);
    N5nNetObject* const before = std::exchange(objects[id], &object);
    object.id = id;
    object.session = this;
    if (!before)
        return;
    // A ship that comes back is a new object with the old id. What was said to it since is for the new one.
    before->ForgetSession();
    if (taskManager)
        taskManager->PassOn(*before, object);
}

void N5nSession::Leave(N5nNetObject& object) {
    const std::lock_guard guard(lock);
    objects.erase(object.id);
    object.ForgetSession();
    if (taskManager)
        taskManager->Forget(object);
}

void N5nSession::ReleaseObjects() {
    while (!objects.empty())
        Leave(*objects.begin()->second);
}

std::int32_t N5nSession::RegisterNetObject(N5nNetObject& object) {
    const std::int32_t id = FreeId();
    if (id < 0)
        return -1;
    Enter(id, object);
    object.OnNotice(DPNID_ALL_PLAYERS_GROUP);
    object.local = true;
    return id;
}

N5nNetObject* N5nSession::UnregisterNetObject(N5nNetObject& object) {
    if (object.session != this || !IsOwn(object.id))
        return nullptr;
    object.OnUnregister(DPNID_ALL_PLAYERS_GROUP);
    Leave(object);
    return &object;
}

void N5nSession::RegisterRemoteObject(std::int32_t id, N5nNetObject& object) {
    if (id >= 0 && !IsOwn(id))
        Enter(id, object);
}

N5nNetObject* N5nSession::DetachRemoteObject(std::int32_t id) {
    const auto found = objects.find(id);
    // IsOwn is false for every id while there is no block, so that case needs a test of its own.
    if (found == objects.end() || GetPeerIndex() < 0 || IsOwn(id))
        return nullptr;
    N5nNetObject* object = found->second;
    Leave(*object);
    return object;
}

void N5nSession::NotifyAllObjects(DPNID player) {
    const std::lock_guard guard(lock);
    for (const auto& [id, object] : objects) {
        if (IsOwn(id) && taskManager)
            taskManager->Add({*object, player});
    }
}
