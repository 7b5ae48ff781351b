/*
 * Connects clients by phone name and carries their messages. Each client holds its line state and
 * its peer, but only the exchange changes them, and the virtual On... methods tell the clients.
 * Calls take effect at once, whereas text, voice and video wait in one queue until Update. Since a
 * callback may call or hang up again, the code checks the lines anew after one before it tells the
 * other side.
 */
#include "people/phone_exchange.h"

#include <algorithm>
#include <utility>

// ---- One of many

Client::~Client() {
    if (exchange)
        exchange->RemoveClient(*this);
}

void Client::Call(std::string_view name) {
    if (line != Line::Idle)
        HangUp();
    if (exchange)
        exchange->Connect(*this, name);
}

void Client::Keep(std::string_view text, bool mine) {
    constexpr std::size_t most = 50;
    // Kept even if nobody is connected. The 51st message pushes out the oldest.
    conversation.push_back({N5String(text), mine});
    if (conversation.size() > most)
        conversation.pop_front();
}

void Client::Say(std::string_view text) {
    Keep(text, true);
    if (exchange)
        exchange->Send(*this, ATS::Kind::Text, text);
}

void Client::SendVoice(std::string_view file) {
    if (exchange)
        exchange->Send(*this, ATS::Kind::Voice, file);
}

void Client::SendVideo(std::string_view file) {
    if (exchange)
        exchange->Send(*this, ATS::Kind::Video, file);
}

void Client::PickUp() {
    if (exchange && line == Line::Called)
        exchange->Accept(*this);
    OnRingEnd();
}

void Client::HangUp() {
    if (exchange)
        exchange->HangUp(*this);
}

// ---- All of them. Lines are changed first, then everybody hears of it: who hears may call again at once.

ATS::~ATS() {
    // RemoveClient takes one off the list each time, which ends the loop, and clears its pointer
    // to this exchange, so clients may outlive it.
    while (!clients.empty())
        RemoveClient(*clients.back());
}

void ATS::AddClient(Client& client) {
    // One left out keeps a null exchange, and its calls and messages then go nowhere.
    if (client.exchange || clients.size() >= Capacity)
        return;
    clients.push_back(&client);
    client.exchange = this;
}

void ATS::RemoveClient(Client& client) {
    // Taken off the list first: this may run from the client's destructor, and a peer who calls
    // somebody from OnHangUp must not come upon it in the search. The leaving client itself gets
    // no callback.
    if (std::erase(clients, &client) == 0)
        return;
    DropPosts(client);
    client.exchange = nullptr;
    client.line = Client::Line::Idle;
    client.peer = nullptr;
    std::vector<Client*> others; // a caller whom nobody answered may still be waiting beside the real peer
    std::ranges::copy_if(clients, std::back_inserter(others),
                         [&](const Client* other) { return other->peer == &client; });
    for (Client* other : others) {
        other->peer = nullptr;
        if (std::exchange(other->line, Client::Line::Idle) == Client::Line::Called)
            other->OnRingEnd();
        other->OnHangUp();
    }
}

void ATS::Connect(Client& caller, std::string_view name) {
    // The first client with the name is taken; an empty name finds nobody.
    const auto found = std::ranges::find_if(
        clients, [&](const Client* client) { return !name.empty() && client->GetPhoneName() == name; });
    if (found == clients.end())
        return caller.OnCallResult(Client::NobodyThere);
    Client& callee = **found;
    if (&callee == &caller || callee.line != Client::Line::Idle)
        return caller.OnCallResult(Client::Busy);
    caller.line = Client::Line::Calling;
    caller.peer = &callee;
    callee.line = Client::Line::Called;
    callee.peer = &caller;
    caller.OnCallResult(Client::Dialled);
    // The caller may have hung up while hearing the result, and then nothing rings.
    if (callee.peer == &caller)
        callee.OnRing(caller);
}

void ATS::Accept(Client& client) {
    // The peer is set here, because PickUp comes only from a line that is Called.
    Client& caller = *client.peer;
    if (caller.line != Client::Line::Calling || caller.peer != &client)
        return;
    DropPosts(caller); // what others said before
    DropPosts(client);
    caller.line = client.line = Client::Line::Connected;
    caller.OnConnected();
    // The caller may have hung up again in OnConnected; then this side has already heard OnHangUp.
    if (client.line == Client::Line::Connected)
        client.OnConnected();
}

// Somebody who is called and doesn't want to talk says nothing: the caller goes on waiting.
void ATS::HangUp(Client& client) {
    Client* const peer = std::exchange(client.peer, nullptr);
    const Client::Line before = std::exchange(client.line, Client::Line::Idle);
    // Hanging up ends the peer's side if the two were connected or this one was calling. If this
    // one was being called, the caller keeps his line and his pointer. A peer who has meanwhile
    // turned to somebody else is left alone.
    const bool endsPeer = peer && peer->peer == &client && before != Client::Line::Called;
    DropPosts(client);
    if (endsPeer) {
        peer->peer = nullptr;
        peer->line = Client::Line::Idle;
    }
    client.OnHangUp();
    // A callee who never picked up hears only that the ringing stops, not that a call ended.
    if (endsPeer && before == Client::Line::Calling)
        peer->OnRingEnd();
    else if (endsPeer)
        peer->OnHangUp();
}

void ATS::Send(const Client& sender, Kind kind, std::string_view text) {
    // The receiver is settled now, not at delivery, so last words reach him even if the sender
    // hangs up before the next update.
    if (sender.line == Client::Line::Connected)
        posts.push_back({sender.peer, kind, N5String(text)});
}

// Who hangs up hears no more, but his last words still reach the other.
void ATS::DropPosts(const Client& receiver) {
    std::erase_if(posts, [&](const Post& post) { return post.receiver == &receiver; });
}

void ATS::Update() {
    while (!posts.empty()) {
        // Taken out of the queue before delivery, because the receiver may send or hang up
        // meanwhile and so change the queue. Replies join the end and go out in the same update.
        const Post post = std::move(posts.front());
        posts.pop_front();
        if (post.kind == Kind::Text)
            post.receiver->OnMessage(post.text);
        else if (post.kind == Kind::Voice)
            post.receiver->OnVoiceMessage(post.text);
        else
            post.receiver->OnVideoMessage(post.text);
    }
}
