#pragma once

#include <filesystem>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

// What the generator knows how to make. Each step reads from the content folder, writes into the game's
// folder and throws std::runtime_error with a sentence that names the file when something is wrong.

using Path = std::filesystem::path;

void CopyFiles(const Path& content, const Path& game);
void MakeLanguage(const Path& content, const Path& game);
void MakeFonts(const Path& content, const Path& game);
void MakeEffects(const Path& content, const Path& game);
void MakeTextures(const Path& game);
void MakeAsteroidTextures(const Path& game);
void MakeEffectTextures(const Path& game);
void MakeExplosionSounds(const Path& game);
void MakeEmblems(const Path& game);
void MakeModels(const Path& game);
void MakeBallField(const Path& game);
void MakePeople(const Path& game);
void MakeMovements(const Path& game);
void MakeRooms(const Path& content, const Path& game);
void MakeCruiserRooms(const Path& content, const Path& game);
void MakeRoomThings(const Path& game);
void MakeBottleRoom(const Path& game);
void MakeRoomPictures(const Path& game);
void MakeNews(const Path& content, const Path& game);
void MakeHudPictures(const Path& game);
void MakeSeatSounds(const Path& game);
void MakeWeaponSounds(const Path& game);
void MakeSky(const Path& game);
void MakeHyperspace(const Path& game);
void MakePlanets(const Path& game);
void MakePlanetLayers(const Path& game);
void MakeTrees(const Path& game);
void MakeGroundLayers(const Path& game);
void MakeRelief(const Path& game);
void MakeMoons(const Path& game);
void MakeGiants(const Path& game);
void MakeBillows(const Path& game);
void MakeClouds(const Path& game);
void MakeMenuPictures(const Path& content, const Path& game);
void MakeHudMenuPictures(const Path& game);
void MakeRadarPictures(const Path& game);
void MakeCabinPictures(const Path& game);
void MakeCabinSurfaces(const Path& game);
void MakeCabinInstruments(const Path& content, const Path& game);
void MakeStarCharts(const Path& content, const Path& game);
void MakeMenuSounds(const Path& game);
void MakeMusic(const Path& game);
void MakeComputerVoice(const Path& content, const Path& game);
void MakeVoices(const Path& content, const Path& game);
void MakeMenuLayouts(const Path& content, const Path& game); // after the pictures, whose sizes they take

// Helpers that the steps share.
std::string ReadText(const Path& file);
void WriteBytes(const Path& file, std::string_view bytes);
std::string Quoted(const Path& path); // for a command line: a folder may have any letter in its name
void AppendWord(std::string& bytes, std::uint32_t word);
std::string ToGameText(std::string_view utf8); // one byte a letter, code page 1251
