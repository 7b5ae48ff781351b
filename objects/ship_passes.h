#pragma once

// Metres. A ship below the first one flies low over the ground, above the second one high.
constexpr float LowHeight = 1000, HighHeight = 1100;
