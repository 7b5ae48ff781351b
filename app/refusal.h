#pragma once

// Heard when the player asks for something that is not possible now.
void PlayRefusal();
