#pragma once

// The program's console. A redirected one is neither cleared nor switched to single keys.
void ClearConsole();
void WaitForKey();
