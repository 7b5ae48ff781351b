#pragma once

class N5cVM;
class Storage;

// The natives that every script can use: arithmetic, texts, tables, printing, including files.
void RegisterStdlib(N5cVM& vm);

// "localstr", the localised texts.
void RegisterLocalstr(N5cVM& vm);

// Files that `deny_include` named are never included again, until the machine is cleared.
void StoreDeniedIncludes(Storage& storage); // as a script
void ClearDeniedIncludes();
