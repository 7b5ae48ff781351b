/*
 * Compares what is known of the machine with fixed minimums, one after another, and gives up at
 * the first that it misses, so the order of the checks decides which message the player sees.
 */
#include "app/system_check.h"

#include "engine/core/game_text.h"
#include "platform/graphics.h"
#include "platform/log.h"
#include "platform/system.h"

namespace {

// Returns false every time, so that a check can show the message and pass on the refusal in one
// expression.
bool RefuseMachine(const char* text) {
    ShowCursor(true);
    MessageBox(text, "Ошибка"_game, MB_OK | MB_SYSTEMMODAL);
    return false;
}

} // namespace

bool SystemCheck() {
    const MachineFacts& machine = Machine();
    if (!machine.hasSessionLayer) {
        Log("Couldn't LoadLibrary dpnhpast.dll");
        return RefuseMachine("Извините. В системе не установлен DirectX 8.1"_game);
    }
    if (machine.processorLevel < 6)
        return RefuseMachine("Извините. Необходим процессор не менее Pentium2"_game);
    if (machine.freeDiskSpace < 100'000'000)
        return RefuseMachine("Извините. Требуется 100 мегабайт свободного пространства на диске"_game);
    if (machine.processorMegahertz < 700)
        return RefuseMachine("Извините. Требуется процессор с частотой не менее 700 МГ"_game);
    // Decimal megabytes leave some room: a machine with 256 binary ones has 268,435,456 bytes and
    // passes even if 12 million of them are withheld.
    if (machine.physicalMemory < 256'000'000)
        return RefuseMachine("Извините. У Вас недостаточно системной памяти"_game);
    return true;
}

// The card's memory is one figure here, for textures and for what is drawn into.
bool VideoMemoryCheck() {
    return GetLocalVideoMemory() >= 60'000'000 ||
           RefuseMachine("Извините. У Вас недостаточно текстурной памяти"_game);
}
