#pragma once

// From now on the calling thread works only where the others leave a processor alone.
void LetOtherThreadsFirst();

// What it does at a time is short, and others wait for it: from now on it needn't wait itself until those
// that work all the time give a processor up.
void ComeBeforeBusyThreads();
