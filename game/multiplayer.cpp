/*
 * The constructor and destructor stand here because unique_ptr needs the complete session types to
 * delete them.
 */
#include "game/multiplayer.h"

#include "game/net/session.h"

MultiplayerState::MultiplayerState() = default;
MultiplayerState::~MultiplayerState() = default;

bool MultiplayerState::IsGuest() const { return session && !session->GetServer(); }
