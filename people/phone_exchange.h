#pragma once

#include "engine/core/text.h"

#include <cstddef>
#include <deque>
#include <string_view>
#include <vector>

class ATS;

// Somebody with a phone. Calls go through the exchange:
//
//     mara.Call("PLAYER");       // the player's phone rings: OnRing
//     phone.PickUp();            // both hear OnConnected
//     mara.Say("Are you free?"); // the player's phone gets it with the next update: OnMessage
//     phone.HangUp();            // both hear OnHangUp
class Client {
public:
    Client() = default;
    virtual ~Client();
    Client(const Client&) = delete;
    Client& operator=(const Client&) = delete;

    virtual std::string_view GetPhoneName() const = 0; // under which others call; letter case counts

    enum class Line { Idle, Calling, Called, Connected };
    Line GetLine() const { return line; }
    Client* GetPeer() const { return peer; } // at the other end; null when the line is idle

    // ---- Talking. Without a connection a line gets nowhere.

    void Call(std::string_view name); // who is on the phone hangs up first
    void Say(std::string_view text);
    void SendVoice(std::string_view file); // an empty name: the peer's voice has been heard to its end
    void SendVideo(std::string_view file);

    virtual void PickUp();
    virtual void HangUp();

    struct Message {
        N5String text;
        bool mine;
    };
    const std::deque<Message>& GetConversation() const { return conversation; } // the newest last

    // ---- What is heard

    enum CallResult { Dialled = 0, Busy = 1, NobodyThere = 2, NotRegistered = 3 };
    virtual void OnCallResult(CallResult /*result*/) {}
    virtual void OnConnected() {}
    virtual void OnHangUp() {}
    virtual void OnRing(Client& /*caller*/) {}
    virtual void OnRingEnd() {}
    virtual void OnMessage(std::string_view text) { Keep(text, false); }
    virtual void OnVoiceMessage(std::string_view /*file*/) {}
    virtual void OnVideoMessage(std::string_view /*file*/) {}

protected:
    void ForgetConversation() { conversation.clear(); }

private:
    friend class ATS;
    void Keep(std::string_view text, bool mine);

    ATS* exchange = nullptr;
    Line line = Line::Idle;
    Client* peer = nullptr;
    std::deque<Message> conversation;
};

// The phone exchange of a running game.
class ATS {
public:
    static constexpr std::size_t Capacity = 100; // those who come later have no phone

    ATS() = default;
    virtual ~ATS();
    ATS(const ATS&) = delete;
    ATS& operator=(const ATS&) = delete;

    void AddClient(Client& client);
    void RemoveClient(Client& client); // its peer hears that the line is dead

    virtual void Update(); // delivers what was said, and what is answered at once

private:
    friend class Client;
    enum class Kind { Text, Voice, Video };
    struct Post {
        Client* receiver;
        Kind kind;
        N5String text;
    };

    void Connect(Client& caller, std::string_view name);
    void Accept(Client& client);
    void HangUp(Client& client);
    void Send(const Client& sender, Kind kind, std::string_view text);
    void DropPosts(const Client& receiver);

    std::vector<Client*> clients;
    std::deque<Post> posts;
};
