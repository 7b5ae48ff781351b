#include "engine/core/file_trouble.h"
#include "engine/render/effect.h"
#include "engine/render/effect_script.h"
#include "engine/render/file_effect.h"
#include "engine/render/load_log.h"
#include "engine/script/stdlib.h"
#include "engine/script/vectors.h"
#include "engine/script/vm.h"
#include "platform/files.h"

#include <algorithm>
#include <mutex>
#include <vector>

// All live effects. The script lock is taken before this one, which is never held while a script runs.
struct EffectCache {
    std::mutex mutex;
    std::vector<N5xEffect*> effects;
    std::string folder = ".\\";

    N5xEffect* Find(const char* name) const {
        const auto found = std::ranges::find_if(
            effects, [&](const N5xEffect* effect) { return effect->Name().CompareCString(name) == 0; });
        return found == effects.end() ? nullptr : *found;
    }

    // The effect of this name with one more holder, or null.
    N5xEffect* Share(const char* name) {
        const std::lock_guard guard(mutex);
        N5xEffect* effect = Find(name);
        if (effect)
            ++effect->holders;
        return effect;
    }

    // The same for one that was just made: its first holder is its maker's caller.
    N5xEffect* Claim(const char* name) {
        const std::lock_guard guard(mutex);
        N5xEffect* effect = Find(name);
        if (effect && std::exchange(effect->claimed, true))
            ++effect->holders;
        return effect;
    }

    void Enter(N5xEffect& effect) {
        const std::lock_guard guard(mutex);
        effects.push_back(&effect);
    }

    std::vector<EffectHolder> ShareAll() {
        const std::lock_guard guard(mutex);
        std::vector<EffectHolder> all;
        for (N5xEffect* effect : effects) {
            ++effect->holders;
            all.emplace_back(effect);
        }
        return all;
    }

    void Share(N5xEffect& effect) {
        const std::lock_guard guard(mutex);
        ++effect.holders;
    }

    // True when that was the last holder. Nobody finds the effect any more then.
    bool LetGo(N5xEffect& effect) {
        const std::lock_guard guard(mutex);
        if (--effect.holders > 0)
            return false;
        std::erase(effects, &effect);
        return true;
    }

    // Hands over what it holds itself, and everything else with one more holder.
    std::vector<EffectHolder> Empty() {
        const std::lock_guard guard(mutex);
        std::vector<EffectHolder> all;
        for (N5xEffect* effect : effects) {
            if (std::exchange(effect->claimed, true))
                ++effect->holders;
            all.emplace_back(effect);
        }
        effects.clear();
        return all;
    }
};

namespace {

// Lives as long as the program: effects are let go of by other things that do.
EffectCache& Cache() {
    static EffectCache& cache = *new EffectCache;
    return cache;
}

// The description runs in a machine of its own, which only this thread sees.
void RunDescription(const std::string& path) {
    N5cVM machine(N5cVM::Visibility::ThisThread);
    machine.GetGlobalTable().Member("d3d").Set(N5cHandle::New<N5xScript>());
    RegisterStdlib(machine);
    RegisterVectorsLibrary(machine);
    try {
        machine.RunFile(path);
    } catch (const N5cException&) { // the player has seen it
    }
}

} // namespace

N5xEffect::N5xEffect(std::string_view name)
    : name(name) {
    Cache().Enter(*this);
}

void N5xEffect::AddRef() { Cache().Share(*this); }

void N5xEffect::Release() {
    if (Cache().LetGo(*this))
        delete this;
}

void SetEffectFolder(std::string_view folder) {
    const std::lock_guard guard(Cache().mutex);
    Cache().folder = folder;
}

std::string MakeEffectPath(std::string_view name, std::string_view extension) {
    const std::string file = std::string(name) + "." + std::string(extension);
    std::string path;
    {
        const std::lock_guard guard(Cache().mutex);
        path = Cache().folder + file;
    }
    return FileExists(path) ? path : "FX\\Project\\" + file;
}

N5xEffect* LoadEffect(const char* name) {
    const MutexGuard scripts(N5cVM::Mutex());
    if (N5xEffect* known = Cache().Share(name))
        return known;
    if (const std::string path = MakeEffectPath(name, "fx"); FileExists(path))
        new N5xxEffect(path, name);
    else if (const std::string description = MakeEffectPath(name, "ef"); FileExists(description))
        RunDescription(description);
    else
        ReportMissingFile(description);
    N5xEffect* made = Cache().Claim(name);
    if (!made)
        LogText("[LOAD EFFECT] Error: No effect " + std::string(name) + "\n");
    return made;
}

// Effects are made under the script lock. One that isn't ready yet can be neither reloaded nor retired.
void ReloadEffects(bool create) {
    const MutexGuard scripts(N5cVM::Mutex());
    for (const EffectHolder& effect : Cache().ShareAll())
        effect->Reload(create);
}

void ReleaseAllEffects() {
    const MutexGuard scripts(N5cVM::Mutex());
    for (const EffectHolder& effect : Cache().Empty())
        effect->Retire();
}
