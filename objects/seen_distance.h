#pragma once

// How far away what is drawn now seems to be, in metres: a lens brings it nearer.
float FindSeenDistance();
