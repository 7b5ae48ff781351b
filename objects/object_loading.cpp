/*
 * Takes an object through its life: load a prototype, instantiate it into the scene, leave the
 * scene, unload. Load and Instantiate hand the work to the loader thread, or do it on the spot for
 * a synchronous object; both ways end in LoadNow and InstantiateNow under the load lock.
 * Exceptions from the steps are logged and the object goes on without the result. Removing and
 * unloading first wait for work under way.
 */
#include "objects/object_loading.h"

#include "engine/core/ini_cache.h"
#include "engine/script/vm.h"
#include "objects/object_loader.h"
#include "platform/files.h"
#include "platform/log.h"

RecursiveMutex& GlobalLoadLock() {
    static RecursiveMutex lock;
    return lock;
}

void WaitForObjectLoads() {
    // The count is read anew each time, since other threads run during a wait and may change the
    // list.
    for (std::uint32_t i = 0; i < AllCollection<LiveObject>::Array.Count(); ++i)
        AllCollection<LiveObject>::Array[i]->WaitForLoad();
}

void WaitForObjectInstantiations() {
    for (std::uint32_t i = 0; i < AllCollection<LiveObject>::Array.Count(); ++i)
        AllCollection<LiveObject>::Array[i]->WaitForInstantiation();
}

void SuspendObjectThreads(bool suspend) {
    if (suspend)
        ObjectLoader::Instance().Suspend();
    else
        ObjectLoader::Instance().Resume();
}

// "a/b/c.ini" gives "a/b/". Without a slash the search returns npos, which plus 1 wraps to 0, so
// the result is empty.
N5String GetPathFolder(std::string_view path) { return path.substr(0, path.find_last_of("/\\") + 1); }

N5String ReadModelPath(const N5String& iniFile, const char* section) {
    N5String model;
    if (IniGetN5String(model, iniFile, section, "Model") && !model.IsEmpty())
        return GetPathFolder(iniFile) + model;
    // A file that doesn't exist gives an empty path without a note; only an existing one that
    // names no model is reported.
    if (FileExists(iniFile))
        IniNoteMistake(iniFile, section, "Model", "should name a model");
    return {};
}

namespace {

// A file that can't be read costs the object its model, never the game.
template <class Work>
void WithoutFailing(const char* file, Work work) {
    try {
        work();
    } catch (const std::exception& error) {
        Log("%s: %s", file, error.what());
    }
}

// Loads on the calling thread, which may hold the script machine: the loader may need that to get ready with
// what it is at.
template <class Work>
void WorkHere(Work work) {
    // Must come before the lock, as waiting for the loader while keeping the script machine could
    // block both. On the way out the load lock is released first.
    const N5cVM::LetOthersIn others;
    const MutexGuard load(GlobalLoadLock());
    work();
}

} // namespace

// ---- The prototype

void LiveObject::Load(const N5String& file) {
    // A call during a load is dropped, along with its file name.
    if (IsLoading())
        return;
    loaded = false;
    if (!synchronous)
        return ObjectLoader::Instance().Load(*this, file);
    loading = Running;
    WorkHere([&] { LoadNow(file); });
    loading = Idle;
}

void LiveObject::LoadNow(const N5String& file) {
    WithoutFailing(file.CharPtr(), [this] { OnLoading(); });
    // The old prototype is held until the object has been set up from the new one. Loading the
    // same file again therefore finds it still shared instead of building it anew.
    Prototype* const before = prototype.exchange(FetchPrototype(file));
    WithoutFailing(file.CharPtr(), [this] {
        InitFromPrototype(prototype);
        OnLoaded();
    });
    if (before)
        before->Release();
    // Set after a failure too: the object then counts as loaded, perhaps with a null prototype.
    loaded = true;
}

LiveObject::Prototype* LiveObject::FetchPrototype(const N5String& file) {
    if (Prototype* known = Prototype::Share(file))
        return known;
    std::unique_ptr<Prototype> made;
    WithoutFailing(file.CharPtr(), [&] { made = CreatePrototype(file); });
    return made ? Prototype::Enter(std::move(made)) : nullptr;
}

std::unique_ptr<LiveObject::Prototype> LiveObject::CreatePrototype(const N5String&) { return nullptr; }

void LiveObject::Unload() {
    WaitForWork();
    if (!loaded)
        return;
    // The object leaves the scene before its prototype is released, so it isn't still shown from
    // something it no longer holds.
    RemoveFromScene();
    OnUnloading();
    loaded = false;
    ReleasePrototype();
    model = nullptr;
    OnUnloaded();
}

void LiveObject::ReleasePrototype() {
    // Exchanging for null in one step means that a second call finds nothing to release.
    if (Prototype* held = prototype.exchange(nullptr))
        held->Release();
}

// ---- The scene

void LiveObject::Instantiate() {
    if (IsInstantiating())
        return;
    if (!synchronous)
        return ObjectLoader::Instance().Instantiate(*this);
    instantiating = Running;
    WorkHere([this] { InstantiateNow(); });
    instantiating = Idle;
}

void LiveObject::InstantiateNow() {
    // The three steps share one guard: if one throws, those after it are skipped, yet the object
    // still counts as being in the scene.
    WithoutFailing(Name().c_str(), [this] {
        OnAddingToScene();
        AddToScene(prototype);
        CreateShadow();
    });
    inScene = true;
}

void LiveObject::RemoveFromScene() {
    // Otherwise the loader could finish afterwards and put the object back into the scene.
    WaitForInstantiation();
    OnRemovingFromScene();
    LeaveScene();
}

void LiveObject::LeaveScene() {
    model = nullptr;
    inScene = false;
    ReleaseShadow();
}

// ---- Waiting

void LiveObject::WaitForLoad() { ObjectLoader::Instance().Wait(loading); }
void LiveObject::WaitForInstantiation() { ObjectLoader::Instance().Wait(instantiating); }

// On a thread that holds the load lock both waits return at once, even with work still open.
void LiveObject::WaitForWork() {
    WaitForLoad();
    WaitForInstantiation();
}
