/*
 * Implements the built-in functions of scripts and enters them in a machine's scope table by name.
 * A native gets its call's arguments as a list, mostly reads them through ScriptArguments, which
 * is told how many to expect, and returns a handle, an empty one where there is nothing to say.
 * The table `natives` ties script names to functions, and RegisterStdlib walks through it. Natives
 * that touch variables, files or coroutines work on N5cVM::Instance(). The one state kept here is
 * the list of denied includes, which belongs to no machine and has to be stored and cleared by
 * separate calls.
 */
#include "engine/script/stdlib.h"

#include "engine/core/math_errors.h"
#include "engine/core/random.h"
#include "engine/core/string_table.h"
#include "engine/script/arguments.h"
#include "engine/script/print.h"
#include "engine/script/storage.h"
#include "engine/script/vm.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

// Filled by `deny_include`, without duplicates, and asked by IncludeFile before it runs anything.
std::vector<N5String> deniedIncludes;

N5cHandle NewString(const N5String& text) { return N5cHandle::New<N5cString>(text); }

// The instance must exist before a native that uses it is called, as the pointer isn't checked.
N5cVM& Machine() { return *N5cVM::Instance(); }

// ---- Arithmetic

struct FunctionName {
    // Makes a string literal usable as a template argument. The prefix takes 8 of the 24
    // characters, so a name can have up to 15 and its closing zero; a longer one doesn't compile.
    // `text` is then the full name, such as "stdlib::abs", and `text + 8` the bare "abs".
    template <std::size_t Size>
    constexpr FunctionName(const char (&name)[Size]) {
        std::copy_n(name, Size, text + 8);
    }
    char text[24] = "stdlib::";
};

// A function of one number has two entries: one that takes an argument list, and one that takes
// the bare number. For the other natives `ofNumber` stays null.
struct Native {
    N5cNative native;
    N5cNumberNative ofNumber = nullptr;
};

template <FunctionName name, auto function>
double OfNumber(double x) {
    // The 0 fills the place of a second operand, which only Power has.
    return CheckedResult(name.text + 8, x, 0, function(x));
}

template <FunctionName name, auto function>
N5cHandle OfList(N5cList& list) {
    const ScriptArguments arguments(list, name.text);
    arguments.Expect(1);
    // Goes through OfNumber, so that both entries give the same result with the same check.
    return ScriptNumber(OfNumber<name, function>(arguments.Number(0)));
}

template <FunctionName name, auto function>
constexpr Native Arithmetic{OfList<name, function>, OfNumber<name, function>};

// The exponent that goes with a fraction from 0.5 up to, not including, 1: 8 is 0.5 * 2^4 and
// gives 4, 1 gives 1, and 0 gives 0.
double BinaryExponent(double x) {
    int exponent = 0;
    std::frexp(x, &exponent);
    return exponent;
}

N5cHandle Power(N5cList& list) {
    const ScriptArguments arguments(list, "stdlib::pow");
    arguments.Expect(2);
    const double x = arguments.Number(0), y = arguments.Number(1);
    return ScriptNumber(CheckedResult("pow", x, y, std::pow(x, y)));
}

// From 0 to 1, both included; or a whole number below the argument.
N5cHandle RandomValue(N5cList& list) {
    const ScriptArguments arguments(list, "stdlib::rand");
    arguments.Expect(0, 1);
    if (arguments.Count() == 0)
        return ScriptNumber(static_cast<double>(RandomNumber()) / Random::Max);
    const int limit = arguments.Integer(0);
    // A limit of 0 is answered with 0, as a remainder by zero is undefined. With 6, a random 20
    // gives 2.
    return ScriptNumber(limit == 0 ? 0 : RandomNumber() % limit);
}

// ---- Texts

N5cHandle StringLength(N5cList& list) {
    const ScriptArguments arguments(list, "stdlib::strlen");
    arguments.Expect(1);
    return ScriptNumber(arguments.Text(0).Length());
}

// A negative start counts from the end; a negative count, or none, takes the rest.
N5cHandle Substring(N5cList& list) {
    const ScriptArguments arguments(list, "stdlib::substr");
    arguments.Expect(2, 3);
    const N5String text = arguments.Text(0);
    const std::int64_t length = text.Length();
    std::int64_t start = arguments.Integer(1);
    // In "hello" a start of -3 becomes 2, and -9 would become -4 and is raised to 0. The sum is
    // made in 64 bits, so it can't overflow.
    if (start < 0)
        start = std::max<std::int64_t>(start + length, 0);
    // Without a third argument the count is the whole length, which is enough from any start,
    // since substr stops at the end of the text.
    std::int64_t count = length;
    if (arguments.Count() == 3)
        count = arguments.Integer(2);
    // A start behind the end has to be caught here, because substr would throw; one right at the
    // end gives an empty text as well.
    if (count < 0 || start >= length)
        return NewString({});
    return NewString(text.View().substr(start, count));
}

N5cHandle StringPosition(N5cList& list) {
    const ScriptArguments arguments(list, "stdlib::strpos");
    arguments.Expect(2);
    // Positions count from 0: "b" in "abc" is at 1. An empty text is found at 0, and one that
    // doesn't occur gives -1.
    const std::size_t found = arguments.Text(0).View().find(arguments.Text(1).View());
    return ScriptNumber(found == std::string_view::npos ? -1.0 : static_cast<double>(found));
}

// ---- Lists

N5cHandle Head(N5cList& list) { return N5cHandle(list.Head(), true); }

// Works on the argument list itself, without ScriptArguments, so the number of arguments isn't
// checked: the result is what follows the first one.
N5cHandle Tail(N5cList& list) { return N5cHandle(list.Tail(), true); }

N5cHandle IsNilValue(N5cList& list) { return ScriptNumber(list.Head() == nullptr); }

// ---- Tables

N5cHandle ElementCount(N5cList& list) {
    const ScriptArguments arguments(list, "stdlib::count");
    arguments.Expect(1);
    return ScriptNumber(arguments[0].Count());
}

N5cHandle ArrayHas(N5cList& list) {
    const ScriptArguments arguments(list, "stdlib::array_has");
    arguments.Expect(2);
    N5cHandle value;
    // Only the success of the lookup counts; the value it finds is dropped.
    return ScriptNumber(arguments[0].GetMember(arguments[1], value, false) == ScriptResult::Success);
}

N5cHandle ArrayKey(N5cList& list) {
    const ScriptArguments arguments(list, "stdlib::array_key");
    arguments.Expect(2);
    const int index = arguments.Integer(1);
    N5cHandle key, value;
    // A negative index never gets to GetAt and gives the empty handle.
    if (index >= 0)
        arguments[0].GetAt(index, key, value);
    return key;
}

N5cHandle ArrayKeys(N5cList& list) {
    const ScriptArguments arguments(list, "stdlib::array_keys");
    arguments.Expect(1);
    N5cHandle keys = N5cHandle::New<N5cTable>();
    for (std::uint32_t i = 0; i < arguments[0].Count(); ++i) {
        N5cHandle key, value;
        // Elements that can't be read are passed over, so there may be fewer keys than Count says.
        if (arguments[0].GetAt(i, key, value) == ScriptResult::Success)
            keys.As<N5cTable>()->Append(*key);
    }
    return keys;
}

// Searches from the first element on and returns the key of the first equal value; without one the
// result is an empty handle. The value itself does the comparison, and where that fails the
// element counts as different.
N5cHandle ArrayFind(N5cList& list) {
    const ScriptArguments arguments(list, "stdlib::array_find");
    arguments.Expect(2);
    for (std::uint32_t i = 0; i < arguments[0].Count(); ++i) {
        N5cHandle key, value, equal;
        if (arguments[0].GetAt(i, key, value) == ScriptResult::Success &&
            value->BinaryOp(ScriptWord::Equal, &arguments[1], equal) == ScriptResult::Success &&
            equal->IsTrue())
            return key;
    }
    return {};
}

template <class Add>
N5cHandle JoinTables(N5cList& list, const char* name, Add add) {
    const ScriptArguments arguments(list, name);
    // At least two tables, with no upper limit.
    arguments.Expect(2, UINT32_MAX);
    N5cHandle joined = N5cHandle::New<N5cTable>();
    for (std::uint32_t table = 0; table < arguments.Count(); ++table) {
        for (std::uint32_t i = 0; i < arguments[table].Count(); ++i) {
            N5cHandle key, value;
            // Goes through the tables in the order of the arguments, and `add` alone decides what
            // becomes of the keys.
            if (arguments[table].GetAt(i, key, value) == ScriptResult::Success)
                add(*joined.As<N5cTable>(), *key, *value);
        }
    }
    return joined;
}

// Keys are kept: {a: 1, b: 2} and {b: 3} set a to 1, b to 2 and then b to 3, so the later table
// has the last word.
N5cHandle ArrayMerge(N5cList& list) {
    return JoinTables(list, "stdlib::array_merge",
                      [](N5cTable& all, N5cResource& key, N5cResource& value) { all.Set(key, value); });
}

// Keys are dropped: tables of two and one elements make three calls of Append, even if they share
// a key.
N5cHandle ArrayConcat(N5cList& list) {
    return JoinTables(list, "stdlib::array_concat",
                      [](N5cTable& all, N5cResource&, N5cResource& value) { all.Append(value); });
}

// ---- Values and variables

N5cHandle TypeOf(N5cList& list) {
    const ScriptArguments arguments(list, "stdlib::typeof");
    arguments.Expect(1);
    switch (arguments[0].GetKind()) {
    case N5cResource::Kind::Number:
        return NewString("number");
    case N5cResource::Kind::String:
        return NewString("string");
    case N5cResource::Kind::List:
        return NewString("list");
    case N5cResource::Kind::Table:
        return NewString("table");
    case N5cResource::Kind::Function:
        return NewString("function");
    case N5cResource::Kind::Coroutine:
        return NewString("coroutine");
    // Every kind without a case of its own is "user" to scripts.
    default:
        return NewString("user");
    }
}

N5cHandle GetVariable(N5cList& list) {
    const ScriptArguments arguments(list, "stdlib::get_var");
    arguments.Expect(1);
    // ReadVariable takes the name as a script value, so the text is wrapped in a new string first.
    return Machine().ReadVariable(*NewString(arguments.Text(0)));
}

N5cHandle Dump(N5cList&) { return {}; }

N5cHandle Print(N5cList& list) {
    std::string text;
    // Takes any number of arguments and gathers them in one text, so that PrintText is called once
    // for the whole call.
    for (N5cList* cell = &list; !IsNil(cell); cell = cell->Tail())
        PrintValue(cell->Head(), text);
    PrintText(text);
    return {};
}

// ---- Files

N5cHandle DenyInclude(N5cList& list) {
    const ScriptArguments arguments(list, "stdlib::deny_include");
    arguments.Expect(1);
    const N5String name = arguments.Text(0);
    // A name is kept once, however often it is denied, so it is also stored once.
    if (std::ranges::count(deniedIncludes, name) == 0)
        deniedIncludes.push_back(name);
    return {};
}

// Errors in the file were shown to the player; the script that includes it goes on.
void IncludeFile(const N5String& name) {
    if (std::ranges::count(deniedIncludes, name) > 0)
        return;
    Machine().AddStoryFile(name.View());
    // Only what RunFile throws is swallowed; an exception from AddStoryFile would still reach the
    // script. As the file is added first, it stays added when running it fails.
    try {
        Machine().RunFile(name);
    } catch (...) {
    }
}

N5cHandle Include(N5cList& list) {
    const ScriptArguments arguments(list, "stdlib::include");
    arguments.Expect(1);
    IncludeFile(arguments.Text(0));
    return {};
}

N5cHandle IncludeOnce(N5cList& list) {
    const ScriptArguments arguments(list, "stdlib::include_once");
    arguments.Expect(1);
    const N5String name = arguments.Text(0);
    // Files that the machine holds already are passed over without an error; the others take the
    // same way as with `include`, the denied names included.
    if (!Machine().HoldsFile(name))
        IncludeFile(name);
    return {};
}

N5cHandle ScheduleExec(N5cList& list) {
    const ScriptArguments arguments(list, "stdlib::schedule_exec");
    arguments.Expect(1);
    // Only puts the name in the machine's queue; nothing is run within this call.
    Machine().QueueInclude(arguments.Text(0));
    return {};
}

// ---- Coroutines and saved games

// With a coroutine and its arguments that one is started in place of all others.
N5cHandle StopAll(N5cList& list) {
    // Has to come before the new coroutine is scheduled, or that one could be finished with the
    // rest. It also comes before the arguments are looked at, so wrong ones still stop everything.
    for (const N5cHandle& coroutine : Machine().LiveCoroutines())
        coroutine.As<N5cCoroutine>()->Finish();
    const ScriptArguments arguments(list, "stdlib::stop_all");
    if (arguments.Count() == 0)
        return {};
    // `stop_all(c, 1, 2)` hands 1 and 2 on. With `c` alone there may be no tail, and
    // ScheduleCoroutine takes a reference, so an empty list stands in.
    const N5cHandle rest = list.Tail() ? N5cHandle(list.Tail(), true) : N5cHandle::New<N5cList>();
    const ScriptResult result =
        Machine().ScheduleCoroutine(arguments.Need<N5cCoroutine>(0), *rest.As<N5cList>());
    if (result != ScriptResult::Success)
        throw N5cException(result);
    return {};
}

// While a saved game runs its scripts, their coroutines are declared and not started.
N5cHandle DeclarationsOnly(N5cList& list) {
    const ScriptArguments arguments(list, "stdlib::__decls_only");
    arguments.Expect(1);
    // Any text but exactly "decls_only" turns it off again.
    Machine().SetDeclsOnly(arguments.Text(0) == "decls_only");
    return {};
}

// A file's name, and one of its handlers: its name and which of those that share it, or its number among all
// of them, or that and its label.
template <N5cVM::Handlers Kind>
N5cHandle UnsetHandler(N5cList& list) {
    const ScriptArguments arguments(list, "stdlib::__unset_event");
    arguments.Expect(2, 3);
    const N5String file = arguments.Text(0);
    const auto ordinal = [&](std::uint32_t at) {
        return static_cast<std::uint32_t>(WholeNumber(arguments.Number(at)));
    };
    // The type of the second argument decides: ('f', 'hit', 1) means ordinal 1 of the name 'hit';
    // ('f', 4, 'door') goes by the label 'door' and doesn't read the 4; ('f', 4) and ('f', 4, '')
    // go by the number 4.
    if (arguments[1].GetKind() == N5cResource::Kind::String) {
        arguments.Expect(3);
        Machine().UnsetHandler(Kind, file.View(), {std::string(arguments.Text(1).View()), ordinal(2)});
    } else if (arguments.Count() > 2 && !arguments.Text(2).IsEmpty())
        Machine().UnsetHandler(Kind, file.View(), {std::string(arguments.Text(2).View()), 0});
    else
        Machine().UnsetHandler(Kind, file.View(), ordinal(1));
    return {};
}

N5cHandle RestoreEvents(N5cList& list) {
    // Checks only that there is one argument and doesn't read it; `__event` is served by this,
    // too.
    ScriptArguments(list, "stdlib::restore_events").Expect(1);
    return {};
}

N5cHandle LocalisedText(N5cList& list) {
    const ScriptArguments arguments(list, "localstr");
    arguments.Expect(1);
    const N5String id = arguments.Text(0);
    // Looked up at each call, so "localstr" can be registered before the table exists. Calling it
    // without a table, or with an id that has no text, throws.
    const StringTable* table = StringTable::Instance();
    if (!table)
        throw N5cException("StringTable is not initialized");
    const char* text = table->Get(id);
    if (!text)
        throw N5cException("invalid localization string");
    return NewString(text);
}

// The left name is what scripts call; the one within Arithmetic is for messages and may differ, as
// with "exponent" and "frexp" or "ln" and "log". The lambdas pick the version for double, since
// the overloaded functions of <cmath> can't be template arguments by name alone.
constexpr struct {
    const char* name;
    Native native;
} natives[] = {
    {"abs", Arithmetic<"abs", [](double x) { return std::fabs(x); }>},
    {"acos", Arithmetic<"acos", [](double x) { return std::acos(x); }>},
    {"asin", Arithmetic<"asin", [](double x) { return std::asin(x); }>},
    {"atan", Arithmetic<"atan", [](double x) { return std::atan(x); }>},
    {"ceil", Arithmetic<"ceil", [](double x) { return std::ceil(x); }>},
    {"cos", Arithmetic<"cos", [](double x) { return std::cos(x); }>},
    {"cosh", Arithmetic<"cosh", [](double x) { return std::cosh(x); }>},
    {"exp", Arithmetic<"exp", [](double x) { return std::exp(x); }>},
    {"floor", Arithmetic<"floor", [](double x) { return std::floor(x); }>},
    {"exponent", Arithmetic<"frexp", BinaryExponent>},
    {"ln", Arithmetic<"log", [](double x) { return std::log(x); }>},
    {"log10", Arithmetic<"log10", [](double x) { return std::log10(x); }>},
    {"pow", Power},
    {"rand", RandomValue},
    {"sin", Arithmetic<"sin", [](double x) { return std::sin(x); }>},
    {"sinh", Arithmetic<"sinh", [](double x) { return std::sinh(x); }>},
    {"sqrt", Arithmetic<"sqrt", [](double x) { return std::sqrt(x); }>},
    {"tan", Arithmetic<"tan", [](double x) { return std::tan(x); }>},
    {"tanh", Arithmetic<"tanh", [](double x) { return std::tanh(x); }>},
    {"strlen", StringLength},
    {"substr", Substring},
    {"strpos", StringPosition},
    {"head", Head},
    {"tail", Tail},
    {"count", ElementCount},
    {"array_has", ArrayHas},
    {"array_key", ArrayKey},
    {"array_keys", ArrayKeys},
    {"array_find", ArrayFind},
    {"array_merge", ArrayMerge},
    {"array_concat", ArrayConcat},
    {"is_nil", IsNilValue},
    {"typeof", TypeOf},
    {"get_var", GetVariable},
    {"dump", Dump},
    {"print", Print},
    {"deny_include", DenyInclude},
    {"include", Include},
    {"include_once", IncludeOnce},
    {"schedule_exec", ScheduleExec},
    {"stop_all", StopAll},
    {"__decls_only", DeclarationsOnly},
    {"__unset_event", UnsetHandler<N5cVM::Handlers::Events>},
    {"__unset_trigger", UnsetHandler<N5cVM::Handlers::Triggers>},
    {"__restore_events", RestoreEvents},
    {"__event", RestoreEvents},
};

void Register(N5cVM& vm, const char* name, Native native) {
    // Both entries go into the function object, with a null one for natives that aren't functions
    // of one number.
    vm.GetScopeTable().Member(name).Set(N5cHandle::New<N5cAPIFunction>(native.native, native.ofNumber));
}

} // namespace

void RegisterStdlib(N5cVM& vm) {
    for (const auto& [name, native] : natives)
        Register(vm, name, native);
}

void RegisterLocalstr(N5cVM& vm) { Register(vm, "localstr", {LocalisedText}); }

// Writes a call for each name, such as deny_include('intro'); on a line of its own, so that
// running the stored script fills the list again through DenyInclude.
void StoreDeniedIncludes(Storage& storage) {
    for (const N5String& name : deniedIncludes)
        storage.WriteText("deny_include(").WriteQuoted(name, '\'', true).WriteText(");\n");
}

void ClearDeniedIncludes() { deniedIncludes.clear(); }
