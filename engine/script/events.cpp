/*
 * Delivers events to the scripts' handlers and steps the live coroutines. PostEvent collects
 * events under the mutex; Update takes them all at once, runs triggers and then event handlers,
 * and resumes each coroutine that was live at that point. Handlers fetch the events themselves
 * through NextEvent. Since a handler may add or remove handlers, even in a list that is being
 * walked, each walk is linked into a chain that RemoveHandlerAt corrects. Removed global handlers
 * from named blocks are noted in unsetHandlers, which saved games write out as script calls.
 */
#include "engine/script/run_guard.h"
#include "engine/script/storage.h"
#include "engine/script/vm.h"

#include <unordered_set>

namespace {
using Kind = N5cResource::Kind;
}

N5cHandle MakeEvent(const char* type) {
    const N5cHandle event = N5cHandle::New<N5cTable>();
    event.Member("type").Set(type);
    return event;
}

void N5cVM::PostEvent(const N5cHandle& event) {
    if (!event)
        return;
    // An event from another thread is prepared for the change of thread before it is queued, while
    // the machine can't reach it yet.
    if (std::this_thread::get_id() != thread)
        event->CrossThreads();
    const MutexGuard lock(Mutex());
    posted.push_back(event);
}

void N5cVM::Update() {
    const MutexGuard lock(Mutex());
    // The loops compare this count before each step. Once it has moved, the scopes, handlers and
    // coroutines may not be those they began with, so they stop.
    const std::uint32_t clearing = clearings;

    // Events posted by the handlers land in the emptied list and wait for the next Update, so
    // handlers that answer events with events can't keep this one going forever.
    dispatched = std::exchange(posted, {});
    lastEvent = 0;
    struct Delivered {
        explicit Delivered(std::vector<N5cHandle>& events)
            : events(events) {}
        // Lets go of the events also when an exception leaves Update.
        ~Delivered() { events.clear(); }
        std::vector<N5cHandle>& events;
    } delivered(dispatched);

    // Handlers find the next event by the one before it, so one that was posted twice becomes two.
    std::unordered_set<N5cResource*> seen;
    if (dispatched.size() > 1)
        std::erase_if(dispatched, [&](N5cHandle& event) {
            // For A, B, A the first A stays and the second is replaced by a clone. An event that
            // can't be cloned is reported and dropped, and the others still go out.
            if (seen.insert(event.Get()).second)
                return false;
            try {
                event = event->Clone();
                return false;
            } catch (const N5cException& error) {
                ReportError(error.message);
                return true;
            }
        });

    RunEventHandlers(0);

    // Those that are started meanwhile wait for the next frame.
    const N5cHandle nothing = N5cHandle::New<N5cList>();
    const std::size_t count = coroutines.size();
    for (std::size_t i = 0; i < count && clearing == clearings; ++i) {
        // A handle of its own, because a script that forks may make the vector grow and move its
        // elements.
        const N5cHandle coroutine = coroutines[i];
        auto& instance = static_cast<N5cCoroutine&>(*coroutine);
        if (!instance.IsAlive())
            continue;
        try {
            CallValue(instance, static_cast<N5cList&>(*nothing), false);
        } catch (const N5cException&) { // shown already; its next step would fail again, every frame
            instance.Finish();
        }
    }
    // Not before the loop is done: erasing earlier would shift the indices it goes by.
    DropFinished();
}

void N5cVM::DropFinished() {
    // For a coroutine, IsTrue means that it isn't finished.
    std::erase_if(coroutines, [](const N5cHandle& coroutine) { return !coroutine->IsTrue(); });
}

// All triggers first, then all event handlers; the innermost scope's come first.
void N5cVM::RunEventHandlers(std::uint32_t lowest) {
    RunHandlers(&N5cTable::triggers, lowest);
    RunHandlers(&N5cTable::eventHandlers, lowest);
}

void N5cVM::RunHandlers(HandlerList list, std::uint32_t lowest) {
    const std::uint32_t clearing = clearings;
    // With 4 scopes and a lowest of 1 this visits 3, 2 and 1. The count is tested before i is
    // lowered, so a lowest of 0 doesn't wrap.
    for (std::uint32_t i = scopes.Count(); clearing == clearings && i-- > lowest;) {
        N5cTable* table = scopes.Table(i);
        if (table && !(table->*list).IsEmpty())
            RunHandlersOf(*table, list);
    }
}

void N5cVM::RunHandlersOf(N5cTable& table, HandlerList list) {
    // Keeps the table alive should a handler drop the last other reference to it.
    const N5cHandle held(&table, true);
    // Handlers can start walks of their own, so the walks form a stack on the native stack; Leave
    // takes this one off again, also on an exception.
    HandlerWalk here{&table, list, 0, false, walk};
    walk = &here;
    struct Leave {
        N5cVM& vm;
        HandlerWalk* outer;
        ~Leave() { vm.walk = outer; }
    } leave{*this, here.outer};

    const std::uint32_t clearing = clearings;
    // Count() is read anew each time, so a handler added to this list meanwhile still gets its
    // turn in the same walk.
    while (clearing == clearings && here.position < (table.*list).Count()) {
        const CodeBlockUse code = (table.*list)[here.position].block; // it may remove itself
        const std::uint32_t entry = (table.*list)[here.position].entry;
        here.removed = false;
        // An error ends this handler alone and the walk goes on. An event handler stays in the
        // list after an error, a trigger is taken out.
        try {
            const RunGuard run(*this);
            GoTo(code.Get(), entry);
            Execute();
        } catch (const N5cException&) { // shown already
            // A trigger's condition would fail again, every frame.
            if (list == &N5cTable::triggers && !here.removed)
                RemoveHandlerAt(table, list, here.position);
        }
        // After a removal the next handler has moved into this position; stepping on would skip
        // it.
        if (!here.removed)
            ++here.position;
    }
}

// Into the innermost scope that is a table.
void N5cVM::AddHandler(HandlerList list, const N5cHandle& name, std::uint32_t entry) {
    // Needs at least one scope, or the subtraction wraps. The search ends at scope 0 without a
    // test, which relies on the globals being a table.
    std::uint32_t scope = scopes.Count() - 1;
    while (scope > 0 && scopes.At(scope).GetKind() != Kind::Table)
        --scope;
    auto& handlers = static_cast<N5cTable&>(scopes.At(scope)).*list;
    handlers.Add({CodeBlockUse(block), entry, name.GetString()});
    // A global handler that is set again is no longer unset, so its note must go, or a saved game
    // would remove it.
    if (scope != 0 || unsetHandlers.empty())
        return;
    std::erase(unsetHandlers, Identify(list, handlers[handlers.Count() - 1]));
}

void N5cVM::RemoveHandler(HandlerList list, const N5String& name) {
    // Without a name, the handler that is running now is meant. Nothing happens when the innermost
    // walk is of the other list or its handler is already gone.
    if (name.IsEmpty()) {
        if (walk && walk->list == list && !walk->removed)
            RemoveHandlerAt(*walk->table, list, walk->position);
        return;
    }
    // Takes the first match from the innermost scope outwards; others of the same name stay.
    for (std::uint32_t i = scopes.Count(); i-- > 0;) {
        N5cTable* table = scopes.Table(i);
        for (std::uint32_t position = 0; table && position < (table->*list).Count(); ++position)
            if ((table->*list)[position].name == name) {
                RemoveHandlerAt(*table, list, position);
                return;
            }
    }
}

void N5cVM::RemoveHandlerAt(N5cTable& table, HandlerList list, std::uint32_t position) {
    // Kept as a copy, since Identify needs its block after it has left the list.
    const N5cTable::EventHandler removed = (table.*list).RemoveAt(position);
    if (&table == &scopes.Globals() && !removed.block->Name().empty())
        unsetHandlers.push_back(Identify(list, removed));
    // Corrects outer walks too. For a walk at position 5, removing 2 moves it to 4, removing 5
    // sets its flag, and removing 7 changes nothing.
    for (HandlerWalk* each = walk; each; each = each->outer) {
        if (each->table != &table || each->list != list)
            continue;
        if (position < each->position)
            --each->position;
        else if (position == each->position)
            each->removed = true;
    }
}

// ---- Saved games

N5cVM::UnsetHandlerOf N5cVM::Identify(HandlerList list, const N5cTable::EventHandler& handler) {
    const ScriptWord word =
        list == &N5cTable::triggers ? ScriptWord::AddTrigger : ScriptWord::AddEventHandler;
    // The list, the block's name and the handler's name within its code identify it, not the bare
    // entry.
    return {list, handler.block->Name(), NameHandler(handler.block->Words(), word, handler.entry)};
}

void N5cVM::StoreUnsetHandlers(Storage& storage) const {
    // Writes lines such as __unset_trigger('doors', 'open', 0); to be run as script on loading.
    for (const UnsetHandlerOf& handler : unsetHandlers)
        storage.WriteText(handler.list == &N5cTable::triggers ? "__unset_trigger(" : "__unset_event(")
            .WriteQuoted(handler.file, '\'', true)
            .WriteText(", ")
            .WriteQuoted(handler.name.text, '\'', true)
            .Printf(", %u);\n", handler.name.ordinal);
}

void N5cVM::UnsetHandler(Handlers kind, std::string_view file, const HandlerName& name) {
    const HandlerList list = kind == Handlers::Triggers ? &N5cTable::triggers : &N5cTable::eventHandlers;
    const UnsetHandlerOf wanted{list, std::string(file), name};
    N5cTable& globals = scopes.Globals();
    // RemoveHandlerAt makes the note itself, so one is pushed below just when no handler matched.
    // The file is compared first to spare Identify for handlers of other files.
    for (std::uint32_t i = 0; i < (globals.*list).Count(); ++i)
        if ((globals.*list)[i].block->Name() == file && Identify(list, (globals.*list)[i]) == wanted)
            return RemoveHandlerAt(globals, list, i);
    unsetHandlers.push_back(wanted); // its file may still come
}

void N5cVM::UnsetHandler(Handlers kind, std::string_view file, std::uint32_t ordinal) {
    const bool trigger = kind == Handlers::Triggers;
    const HandlerList list = trigger ? &N5cTable::triggers : &N5cTable::eventHandlers;
    const ScriptWord word = trigger ? ScriptWord::AddTrigger : ScriptWord::NextEvent;
    // Turns an ordinal, counted from the start of the block, into a handler name and passes it on.
    // It returns at once because the removal changes the list being looped over. An ordinal that
    // fits no handler does nothing and leaves no note.
    for (const N5cTable::EventHandler& handler : scopes.Globals().*list)
        if (handler.block->Name() == file &&
            CountCodeWords(handler.block->Words(), 0, word, handler.entry) == ordinal)
            return UnsetHandler(kind, file, Identify(list, handler).name);
}

void N5cVM::ForgetHandlersOf(std::string_view file) {
    const MutexGuard lock(Mutex());
    N5cTable& globals = scopes.Globals();
    for (const HandlerList list : {&N5cTable::triggers, &N5cTable::eventHandlers})
        for (std::uint32_t i = (globals.*list).Count(); i-- > 0;)
            if ((globals.*list)[i].block->Name() == file)
                RemoveHandlerAt(globals, list, i);
}

// The event behind the previous one; the first when that is none of them, as the nil that a clause begins
// with.
N5cResource* N5cVM::NextEvent(ScriptValue previous) {
    std::size_t next = 0;
    if (previous.IsObject()) {
        const auto is = [&](std::size_t i) { return dispatched[i].Get() == previous.Object(); };
        // lastEvent is a shortcut for the usual case of going through the events in order; another
        // handler may have moved it, and then the list is searched. With previous at index 1, the
        // answer is index 2.
        if (lastEvent < dispatched.size() && is(lastEvent))
            next = lastEvent + 1;
        for (std::size_t i = 0; i < dispatched.size() && next == 0; ++i)
            if (is(i))
                next = i + 1;
    }
    // Also covers a frame without events, where next is 0 and so is the size.
    if (next >= dispatched.size())
        return nullptr;
    lastEvent = static_cast<std::uint32_t>(next);
    return dispatched[next].Get();
}
