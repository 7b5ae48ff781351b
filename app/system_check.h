#pragma once

// Whether the game can run here. The first thing that is missing is shown in a message box.
bool SystemCheck();
bool VideoMemoryCheck();
