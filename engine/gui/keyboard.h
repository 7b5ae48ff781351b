#pragma once

// What a key has just typed for the player: one of the game's letters, or 0. The number pad always types its
// digits and signs.
char GetLetterOfKey(int scanCode, bool shift);

// What a key types on a keyboard of the United States, or 0. The number pad types the same with Shift.
char ScanCodeToChar(int scanCode, bool shift);
