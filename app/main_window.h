#pragma once

class GameApp;
struct Message;

// The procedure of the program's window: the end of the window is the end of the program, and what works with
// the player rests while another window is in front.
bool MainWindowProc(const Message& message);

// Between two frames: whoever closes the window of a game is asked first, as by "Exit" in the menu.
void AnswerClosing(GameApp& game);
