#pragma once

struct Message;

// The procedure of the program's window: the end of the window is the end of the program, and what works with
// the player rests while another window is in front.
bool MainWindowProc(const Message& message);
