#include "engine/script/code_words.h"
#include "engine/script/storage.h"
#include "engine/script/vm.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <string>
#include <vector>

namespace {

// Values inside each other. What lies deeper is left out, or the text would not compile: a table takes two of
// the parser's levels.
constexpr int DeepestValue = N5cParser::MaxLevels / 2 - 10;

// Writes values as script text that makes them again. One writer for a whole saved game: a live coroutine
// goes back into the live list only once, wherever else it is held.
class ScriptTextWriter {
public:
    ScriptTextWriter(N5cVM& vm, Storage& storage)
        : vm(vm)
        , storage(storage) {}

    // False when the value has no such text; then nothing was written.
    bool Write(N5cResource* value, std::string_view name, bool statement) {
        value = value ? value->Value() : nullptr;
        auto* const storable = dynamic_cast<N5cStorable*>(value);
        if (!storable && !HasText(value))
            return false;
        if (statement)
            storage.WriteText(name).WriteText(" = ");
        if (storable)
            storable->Store(storage);
        else
            WriteExpression(value);
        if (statement)
            storage.WriteText(";\n");
        return true;
    }

    bool IsWritten(N5cResource* coroutine) const { return std::ranges::count(revived, coroutine) > 0; }

private:
    static bool HasText(N5cResource* value) {
        return !value || (value->GetKind() != N5cResource::Kind::Other &&
                          value->GetKind() != N5cResource::Kind::Native);
    }

    void WriteExpression(N5cResource* value) {
        switch (value ? value->GetKind() : N5cResource::Kind::List) {
        case N5cResource::Kind::Number:
            storage.WriteDouble(static_cast<N5cNumber*>(value)->number);
            break;
        case N5cResource::Kind::String:
            storage.WriteQuoted(static_cast<N5cString*>(value)->Text(), '\'', true);
            break;
        case N5cResource::Kind::List:
            WriteList(static_cast<N5cList*>(value));
            break;
        case N5cResource::Kind::Table:
            WriteTable(*static_cast<N5cTable*>(value), false);
            break;
        case N5cResource::Kind::Coroutine:
            WriteCoroutine(*static_cast<N5cCoroutine*>(value));
            break;
        default:
            storage.WriteText("func () { error('Storing functions is not supported!'); }");
        }
    }

    // A part of another value: without a text of its own it is nil, or the whole would not compile.
    void WritePart(N5cResource* value) {
        ++depth;
        if (depth > DeepestValue || !Write(value, {}, false))
            storage.WriteText("nil");
        --depth;
    }

    void WriteList(N5cList* list) {
        for (const N5cList* cell = list; cell && cell->Head(); cell = cell->Tail()) {
            N5cResource* element = cell->Head()->Value();
            // Without brackets a list in a list would run on into the outer one.
            const bool inner = element->GetKind() == N5cResource::Kind::List && !IsNil(element);
            storage.WriteText(inner ? "(" : "");
            WritePart(element);
            storage.WriteText(inner ? ")::" : "::");
        }
        storage.WriteText("nil");
    }

    // Behind nil, a number that is none, or an object that has gone, the element would come back in another's
    // place.
    static bool CanBeKey(N5cResource& key) {
        if (auto* storable = dynamic_cast<N5cStorable*>(key.Value())) {
            Storage text;
            storable->Store(text);
            return text.Text() != "nil" && text.Text() != "0" && !text.Text().empty();
        }
        const auto* const number = dynamic_cast<const N5cNumber*>(&key);
        return !IsNil(&key) && HasText(&key) && (!number || std::isfinite(number->number));
    }

    void WriteTable(N5cTable& table, bool storableOnly) {
        if (std::ranges::count(open, &table) > 0) { // it holds itself
            storage.WriteText("nil");
            return;
        }
        open.push_back(&table);
        storage.WriteText("{ ");
        const char* separator = "";
        for (std::uint32_t i = 0; i < table.Count(); ++i) {
            const N5cHandle key = table.KeyAt(i);
            if ((storableOnly && !table.GetPairFlag(i)) || !CanBeKey(*key))
                continue;
            storage.WriteText(separator);
            separator = ", ";
            WritePart(key.Get());
            storage.WriteText(" => ");
            WritePart(table.ValueAt(i).Get());
        }
        storage.WriteText(" }");
        open.pop_back();
    }

    // What a function or block declared is unknown when the game is loaded.
    bool IsDeclared(const N5cCoroutine& coroutine) const {
        N5cHandle variable;
        vm.GetGlobalTable()->GetMember(*N5cHandle::New<N5cString>(coroutine.Declaration()), variable, false);
        if (!variable || variable->GetKind() != N5cResource::Kind::Coroutine)
            return false;
        const auto& declaration = static_cast<const N5cCoroutine&>(*variable);
        return declaration.Block().Get() == coroutine.Block().Get() &&
               declaration.Entry() == coroutine.Entry();
    }

    // The declaration's "recreate" reads all this back.
    void WriteCoroutine(N5cCoroutine& coroutine) {
        if (coroutine.GetState() != N5cCoroutine::State::Running || !IsDeclared(coroutine)) {
            storage.WriteText("func () { error('Storing coroutines is not supported!'); }");
            return;
        }
        storage.WriteString(coroutine.Declaration()).WriteText(".recreate(");
        storage.WriteQuoted(coroutine.Name(), '"', true);
        storage.WriteText(IsLive(coroutine) ? ", true, {" : ", false, {");
        WriteForEachScope(coroutine, [this](N5cResource& scope) {
            if (scope.GetKind() == N5cResource::Kind::Table)
                WriteTable(static_cast<N5cTable&>(scope), true);
            else
                WritePart(&scope);
        });
        storage.WriteText("}, {");
        WriteHandlers(coroutine, &N5cTable::triggers, ScriptWord::AddTrigger, 1);
        storage.WriteText("}, {");
        WriteHandlers(coroutine, &N5cTable::eventHandlers, ScriptWord::NextEvent, 0);
        storage.WriteText("},");
        storage.WriteUnsigned(Ordinal(coroutine, ScriptWord::Yield, coroutine.Position()));
        storage.WriteText(")");
    }

    bool IsLive(N5cCoroutine& coroutine) {
        const bool live = !IsWritten(&coroutine) &&
                          std::ranges::count(vm.LiveCoroutines(), &coroutine, &N5cHandle::Get) > 0;
        if (live)
            revived.push_back(&coroutine);
        return live;
    }

    template <class Work>
    void WriteForEachScope(N5cCoroutine& coroutine, Work work) {
        const char* separator = "";
        for (const N5cHandle& scope : coroutine.Scopes()) {
            storage.WriteText(separator);
            separator = ",";
            work(*scope->Value());
        }
    }

    // A handler's code begins behind `included` of the instructions that count it.
    void WriteHandlers(N5cCoroutine& coroutine, TArray<N5cTable::EventHandler> N5cTable::*list,
                       ScriptWord word, std::uint32_t included) {
        WriteForEachScope(coroutine, [&](N5cResource& scope) {
            storage.WriteText("{");
            const char* separator = "";
            if (scope.GetKind() == N5cResource::Kind::Table) {
                for (const N5cTable::EventHandler& handler : static_cast<N5cTable&>(scope).*list) {
                    storage.WriteText(separator);
                    separator = ",";
                    if (!handler.name.IsEmpty())
                        storage.WriteQuoted(handler.name, '"', true).WriteText(",");
                    storage.WriteUnsigned(Ordinal(coroutine, word, handler.entry) - included);
                }
            }
            storage.WriteText("}");
        });
    }

    static std::uint32_t Ordinal(N5cCoroutine& coroutine, ScriptWord word, std::uint32_t position) {
        return CountCodeWords(coroutine.Block()->Words(), coroutine.Entry(), word, position);
    }

    N5cVM& vm;
    Storage& storage;
    int depth = 0;
    std::vector<N5cResource*> open;    // tables being written
    std::vector<N5cResource*> revived; // coroutines written as live
};

} // namespace

void StoreScriptValue(N5cVM& vm, N5cResource* value, Storage& storage, std::string_view name,
                      bool statement) {
    ScriptTextWriter(vm, storage).Write(value, name, statement);
}

void N5cVM::StoreVariables(Storage& storage) {
    const MutexGuard guard(Mutex());
    ScriptTextWriter writer(*this, storage);

    const N5cHandle global = GetGlobalTable();
    N5cTable& variables = *global.As<N5cTable>();
    std::map<std::string, std::uint32_t> places; // by name: a loaded game has declared them in another order
    for (std::uint32_t i = 0; i < variables.Count(); ++i)
        if (const N5cHandle key = variables.KeyAt(i);
            variables.GetPairFlag(i) && key->GetKind() == N5cResource::Kind::String)
            places.emplace(static_cast<N5cString*>(key.Get())->Text().View(), i);
    for (const auto& [name, place] : places) {
        storage.WriteText("var storable ");
        if (!writer.Write(variables.ValueAt(place).Get(), name, true))
            storage.WriteText(name).WriteText(" = nil;\n");
    }

    storage.WriteText("\n\n");
    for (const N5cHandle& event : PostedEvents()) {
        storage.WriteText("trigger event ");
        if (!writer.Write(event.Get(), {}, false))
            storage.WriteText("nil");
        storage.WriteText(";\n");
    }

    storage.WriteText("\n\n");
    for (const N5cHandle& coroutine : LiveCoroutines()) {
        if (coroutine.As<N5cCoroutine>()->GetState() != N5cCoroutine::State::Running ||
            writer.IsWritten(coroutine.Get()))
            continue;
        writer.Write(coroutine.Get(), {}, false);
        storage.WriteText(";\n");
    }
}
