#pragma once

class N5aApplication;

// Draws a head and its hologram once and keeps them, so that the first call doesn't stop the game while their
// shaders are made. Before a game is shown.
void PrepareCaller(N5aApplication& application);
