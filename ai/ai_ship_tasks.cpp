#include "ai/ai_ship_task.h"

#include <vector>

namespace {

std::vector<AIShipTaskKind>& Kinds() {
    static std::vector<AIShipTaskKind> kinds;
    return kinds;
}

} // namespace

void RegisterAIShipTask(const AIShipTaskKind& kind) { Kinds().push_back(kind); }

std::unique_ptr<AIShipTask> CreateAIShipTask(std::string_view name, std::uint32_t priority,
                                             AIShipTaskEvents* listener) {
    for (const AIShipTaskKind& kind : Kinds())
        if (name == kind.name)
            return kind.create(priority, listener);
    return nullptr;
}
