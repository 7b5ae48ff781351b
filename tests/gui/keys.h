#pragma once

// Scan codes.
constexpr int Escape = 1, One = 2, Backspace = 14, Enter = 28, Ctrl = 29, A = 30, Quote = 40, Grave = 41,
              Shift = 42, X = 45, C = 46, V = 47, B = 48, Space = 57, F1 = 59, Pad7 = 71, PadEnter = 156,
              Home = 199, Up = 200, PageUp = 201, Left = 203, Right = 205, End = 207, Down = 208,
              PageDown = 209, Insert = 210, Delete = 211;
