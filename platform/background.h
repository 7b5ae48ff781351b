#pragma once

// From now on the calling thread works only where the others leave a processor alone.
void LetOtherThreadsFirst();
