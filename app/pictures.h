#pragma once

class GameApp;

// Writes the picture that was shown last into a file, when somebody asked for it or a film is being recorded.
void SavePictures(GameApp& game);
