#pragma once

#include "scriptapi/record_members.h"

#include <span>

// What all objects of the world have.
std::span<const ObjectMember> GetObjectMembers();

// The gates of the world's script are saved only once a mission has changed them.
void KeepChange(dmLocationObject& record);

// Takes it to a place in space, off whatever it stood on.
void MoveObject(dmLocationObject& record, const TVector<double>& place);

// Their functions.
N5cHandle DeleteObject(dmLocationObject& record, const CallArguments& arguments);
N5cHandle KillObject(dmLocationObject& record, const CallArguments& arguments);
N5cHandle SetOrbitPosition(dmLocationObject& record, const CallArguments& arguments);
N5cHandle JumpObject(dmLocationObject& record, const CallArguments& arguments);
N5cHandle AbortJumpEffect(dmLocationObject& record, const CallArguments& arguments);
N5cHandle RepairObject(dmLocationObject& record, const CallArguments& arguments);
void EnableRooms(dmLocationObject& record, const N5String& name, int on); // "all" for all of them
N5cHandle EnableRoom(dmLocationObject& record, const CallArguments& arguments);
N5cHandle MoveAlong(dmLocationObject& record, const CallArguments& arguments);
N5cHandle MoveTo(dmLocationObject& record, const CallArguments& arguments);
N5cHandle StopMoves(dmLocationObject& record, const CallArguments& arguments);
std::optional<N5cHandle> SendVehicle(dmLocationObject& record, const CallArguments& arguments);
std::optional<N5cHandle> AttackWithVehicle(dmLocationObject& record, const CallArguments& arguments);
std::optional<N5cHandle> LaunchPhotoRocket(dmLocationObject& record, const CallArguments& arguments);
std::optional<N5cHandle> SelectSystems(dmLocationObject& record, const CallArguments& arguments);
N5cHandle OpenDome(dmLocationObject& record, const CallArguments& arguments);
N5cHandle CloseDome(dmLocationObject& record, const CallArguments& arguments);
std::optional<N5cHandle> SetTrackPoint(dmLocationObject& record, const CallArguments& arguments);
