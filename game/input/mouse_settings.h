#pragma once

// How the mouse steers. The cockpit and the menus read it at every use.
struct MouseSettings {
    float sensitivity = 0.3f;
    int hudMode = 1; // 1: the sight rests in the middle, 0: it moves to where the mouse steers
    float rotatePower = 1.5f;
    float safeZone = 10; // per cent of the screen round its middle
    float powerCoeff = 2;
};
inline MouseSettings mouseSettings;
