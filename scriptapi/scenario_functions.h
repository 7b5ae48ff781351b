/*
 * Declares the native functions that the member table of `scenario` binds to script names. Those
 * taking a mission and arguments are wrapped by CallLive and called by scripts; makers taking the
 * mission alone are wrapped by ReadLive and read as members. The few others are helpers or steps
 * for C++ callers. Script names often differ from the ones here, so look them up in that table
 * before renaming or removing anything.
 */
#pragma once

#include "engine/script/live_members.h"

class RunningGame;
class Mission;
class dmLocation;

// The functions of `scenario` by subject, and what they share. docs/missions.md says what each does.

using MissionReference = WeakReference<Mission>;
using ScenarioMember = ScriptMember<MissionReference>;

dmLocation* FindPlayerLocation(Mission& mission); // null before there is one
// Returns a reference, so the caller has no null to test. `index` picks the argument and
// `function` is the script's name for the caller, as with NeedText and NeedFloat.
dmLocation& NeedLocation(Mission& mission, const CallArguments& arguments, std::uint32_t index,
                         const char* function);
// For functions that can't go on without a location. Where its absence is ordinary, use
// FindPlayerLocation and test for null, as `currentWorld` does.
dmLocation& NeedPlayerLocation(Mission& mission);

// ---- New objects
N5cHandle CreateShip(Mission& mission, const CallArguments& arguments);
N5cHandle CreateObject(Mission& mission, const CallArguments& arguments);
N5cHandle CreateObjectLatLong(Mission& mission, const CallArguments& arguments);
N5cHandle CreateGateLatLong(Mission& mission, const CallArguments& arguments);
N5cHandle PutShip(Mission& mission, const CallArguments& arguments);
N5cHandle FlyBy(Mission& mission, const CallArguments& arguments);

// ---- Finding
N5cHandle FindObject(Mission& mission, const CallArguments& arguments);
N5cHandle ClosestObjectDistance(Mission& mission, const CallArguments& arguments);
N5cHandle ClosestObject(Mission& mission, const CallArguments& arguments);
N5cHandle ClosestStation(Mission& mission, const CallArguments& arguments);
N5cHandle ConvertPoint(Mission& mission, const CallArguments& arguments);
N5cHandle LatLongAlt(Mission& mission, const CallArguments& arguments);
N5cHandle ConvertToWorld(Mission& mission, const CallArguments& arguments);
N5cHandle LandHeight(Mission& mission, const CallArguments& arguments);

// ---- Explosions and the sky
N5cHandle ShowExplosion(Mission& mission, const CallArguments& arguments);
// Bound as `landExplosion`. During a jump the script gets an N5cOnArrival in its place, as it does
// for `explosion` and `starExplosion`.
N5cHandle ShowLandExplosion(Mission& mission, const CallArguments& arguments);
N5cHandle ExplodeStar(Mission& mission, const CallArguments& arguments);
N5cHandle RenderSpecialStar(Mission& mission, const CallArguments& arguments);
N5cHandle SetSunVector(Mission& mission, const CallArguments& arguments);
N5cHandle GetSunVector(Mission& mission, const CallArguments& arguments);

// ---- The way of the game
N5cHandle BeginMission(Mission& mission, const CallArguments& arguments);
N5cHandle AwakenWorld(Mission& mission, const CallArguments& arguments);
N5cHandle SaveTheGame(Mission& mission, const CallArguments& arguments);
N5cHandle JumpPlayer(Mission& mission, const CallArguments& arguments);
// Bound as `setLocation`; put off during a jump with the reach Errand::Room.
N5cHandle SetInnerObject(Mission& mission, const CallArguments& arguments);
N5cHandle ReanimatePlayer(Mission& mission, const CallArguments& arguments);
N5cHandle ShowEndOfGame(Mission& mission, const CallArguments& arguments);
// Serves both `exitGame` and `unloadGame`, so a change here alters both.
N5cHandle LeaveGame(Mission& mission, const CallArguments& arguments);
N5cHandle SkipFrames(Mission& mission, const CallArguments& arguments);

// ---- Films and the player's seat
N5cHandle StartFilm(Mission& mission, const CallArguments& arguments);
N5cHandle StopFilm(Mission& mission, const CallArguments& arguments);
// Bound as `objectFilm`, and put off during a jump with the reach Errand::Location.
N5cHandle PlayObjectFilm(Mission& mission, const CallArguments& arguments);
N5cHandle EnterTower(Mission& mission, const CallArguments& arguments);
N5cHandle ExitTower(Mission& mission, const CallArguments& arguments);
N5cHandle AddCabinScene(Mission& mission, const CallArguments& arguments);
N5cHandle ClearCabinScenes(Mission& mission, const CallArguments& arguments);
// The optional tells "no such value now" apart from an empty handle, which would be a valid
// answer.
std::optional<N5cHandle> MakeFilmValue(Mission& mission); // refused while none is shown
// What `scenario.interior` gives while the player is inside; outside it reads as 0. Scripts can
// test it but find nothing in it.
N5cHandle MakeInteriorToken(Mission& mission);            // without any members

// ---- The screen, sounds and the mouse
N5cHandle ShowMessageBox(Mission& mission, const CallArguments& arguments);
// Put off during a jump, unlike the other selecting functions around it.
N5cHandle SelectPoint(Mission& mission, const CallArguments& arguments);
N5cHandle SelectObject(Mission& mission, const CallArguments& arguments);
N5cHandle SelectNothing(Mission& mission, const CallArguments& arguments);
// Bound as `mousePosition`, which is a call and not a member to be read.
N5cHandle PlaceMouse(Mission& mission, const CallArguments& arguments);
N5cHandle ClickMouse(Mission& mission, const CallArguments& arguments);
N5cHandle MakeMusicValue(Mission& mission);
N5cHandle MakeComputerValue(Mission& mission);

// ---- Rooms
N5cHandle EnterInteriorRoom(Mission& mission, const CallArguments& arguments);
// Bound as `enableRoom`; EnableObjectRoom below has a script name of its own, `enableObjectRoom`.
N5cHandle EnableRoomHere(Mission& mission, const CallArguments& arguments);
N5cHandle EnableObjectRoom(Mission& mission, const CallArguments& arguments);
N5cHandle EnableAllEnters(Mission& mission, const CallArguments& arguments);
N5cHandle RemoveRoomObjects(Mission& mission, const CallArguments& arguments);
// Takes the game and not a mission, so it doesn't fit CallLive and isn't in the table of
// `scenario`.
void ClearAllRooms(RunningGame& game); // of what was put into them

// ---- Races and the ball game
N5cHandle MakeRace(Mission& mission, const CallArguments& arguments);
N5cHandle GetRaceByName(Mission& mission, const CallArguments& arguments);
N5cHandle PlaceBet(Mission& mission, const CallArguments& arguments);
N5cHandle CreateFootball(Mission& mission, const CallArguments& arguments);
N5cHandle CanStartFootball(Mission& mission, const CallArguments& arguments);
N5cHandle StartFootball(Mission& mission, const CallArguments& arguments);

N5cHandle MakeAuroraValue(Mission& mission); // scenario.aurora

// ---- What scripts find in lists: scenario.objects, scenario.bases, scenario.checkpoints
N5cHandle MakeObjectsValue(Mission& mission);
// Read as a member, as are the lists beside it, so scripts write `scenario.bases` without
// brackets.
N5cHandle MakeBasesValue(Mission& mission);
N5cHandle MakeCheckPointsValue(Mission& mission);

// Natives that need no mission: `orbital` and `interpolateOrientations`.
void RegisterPlacementNatives();
