#pragma once

// What a key types on a keyboard of the United States, or 0. The number pad types the same with Shift.
char ScanCodeToChar(int scanCode, bool shift);
