#pragma once

class N5aApplication;

// Loads what explosions and fires are drawn with, and draws each once where nobody sees it: nothing has to be
// read or compiled in the middle of a fight. It stays ready until the task list is emptied. To be called once
// at the start of a game, while nobody else draws.
void PrepareEffects(N5aApplication& application);
