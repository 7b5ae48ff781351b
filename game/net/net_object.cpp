/*
 * Links an object to its session: Send queues under the object's id, and without a session nothing
 * is sent.
 */
#include "game/net/session.h"

N5nNetObject::~N5nNetObject() {
    if (session)
        session->Leave(*this);
}

void N5nNetObject::OnMessage(std::span<const BYTE>) {}
void N5nNetObject::OnNotice(DPNID) {}
void N5nNetObject::OnUnregister(DPNID) {}

void N5nNetObject::Send(std::span<const BYTE> message) {
    if (session)
        session->AppendObjectRecord(id, message);
}
