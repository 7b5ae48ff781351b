#pragma once

#include "engine/script/handle.h"

#include <bit>
#include <initializer_list>

// The operators of numbers: words Equal to Remainder, and Negate, which takes a alone.
ScriptResult CalculateNumbers(ScriptWord word, double a, double b, double& result);

// A number as scripts write it: "%.16g".
N5String NumberText(double number);

// The plain values of the language. Numbers and texts don't change once a script can see them: the machine
// uses one object for many places.

class N5cNumber final : public N5cResource, public N5cDebugHelper {
public:
    explicit N5cNumber(double number)
        : N5cResource(Kind::Number)
        , number(number) {}

    bool IsTrue() override { return number != 0; }
    ScriptResult ToNumber(double& result) override;
    ScriptResult ToString(N5String& text) override;
    ScriptResult BinaryOp(ScriptWord word, N5cResource* right, N5cHandle& result) override;
    N5cHandle Clone() override;
    bool Equals(N5cResource& other) override;
    ScriptType TypeCode() override { return ScriptType::Number; }
    N5String Describe() override;
    N5String TypeName() override { return "number"; }

    const double number;
};

// A value as the machine has it on its stack, in variables, tables and lists: a number or nil as such, all
// else as an object. It is a mere copy: who keeps an object says so with Hold, and lets it go with Release.
class ScriptValue {
public:
    ScriptValue() = default; // whatever was there
    ScriptValue(double number)
        : bits(std::bit_cast<std::uint64_t>(number)) {}
    explicit ScriptValue(N5cResource* object)
        : bits(NothingBits | reinterpret_cast<std::uintptr_t>(object)) {}
    static ScriptValue Nil() { return FromBits(NilBits); }
    static ScriptValue Nothing() { return FromBits(NothingBits); } // no value at all

    // What an object stands for: the value behind a reference, a number itself.
    static ScriptValue Of(N5cResource& object) {
        N5cResource* value = object.Target();
        return value->GetKind() == N5cResource::Kind::Number
                   ? FromNative(static_cast<N5cNumber*>(value)->number)
                   : ScriptValue(value);
    }

    // The same value, held by the receiver. An empty handle is nil; a place stays one.
    static ScriptValue Take(N5cHandle value) {
        if (!value)
            return Nil();
        return value->GetKind() == N5cResource::Kind::Number
                   ? FromNative(static_cast<N5cNumber*>(value.Get())->number)
                   : ScriptValue(value.Detach());
    }

    // The same for a place that stays one whatever is in it.
    static ScriptValue TakePlace(N5cHandle place) { return place ? ScriptValue(place.Detach()) : Nil(); }

    // A number from outside: of those that are none, only one kind is not taken for an object.
    static ScriptValue FromNative(double number) {
        return number == number ? number : std::bit_cast<double>(0x7FF8000000000000u);
    }

    bool IsNumber() const { return bits < NothingBits; }
    bool IsObject() const { return bits > NilBits; }
    bool IsNothing() const { return bits == NothingBits; }
    bool IsNil() const { return bits == NilBits || (IsObject() && ::IsNil(Object())); }
    bool IsPlainNil() const { return bits == NilBits; } // not a cell that has a place of its own
    bool IsSame(ScriptValue other) const { return bits == other.bits; }
    bool Is(N5cResource::Kind kind) const { return IsObject() && Object()->GetKind() == kind; }

    double Number() const { return std::bit_cast<double>(bits); }
    N5cResource* Object() const { return reinterpret_cast<N5cResource*>(bits & ~NothingBits); }
    template <class T>
    T* As() const {
        return static_cast<T*>(Object());
    }

    // For all that takes objects only.
    N5cHandle Handle() const { return IsObject() ? N5cHandle(Object(), true) : MakeObject(); }

    // The same; this one no longer holds it.
    N5cHandle Give() const { return IsObject() ? N5cHandle(Object(), false) : MakeObject(); }

    // What is stored when this is assigned.
    ScriptValue Settled() const { return IsObject() ? Of(*Object()) : *this; }

    bool IsTrue() const { return IsNumber() ? Number() != 0 : IsObject() && Object()->IsTrue(); }

    void Hold() const {
        if (IsObject())
            Object()->AddRef();
    }
    void Release() const {
        if (IsObject())
            Object()->Release();
    }

private:
    // Numbers end where the ones begin that are "not a number" with the highest bits set; no calculation
    // makes those.
    static constexpr std::uint64_t NothingBits = 0xFFFC000000000000, NilBits = NothingBits + 1;

    static ScriptValue FromBits(std::uint64_t bits) {
        ScriptValue value;
        value.bits = bits;
        return value;
    }
    N5cHandle MakeObject() const;

    std::uint64_t bits;
};

class N5cString final : public N5cResource, public N5cDebugHelper {
public:
    explicit N5cString(N5String text = {})
        : N5cResource(Kind::String)
        , text(std::move(text)) {}

    const N5String& Text() const { return text; }

    bool IsTrue() override { return !text.IsEmpty(); }
    ScriptResult ToNumber(double& number) override;
    ScriptResult ToString(N5String& result) override;
    ScriptResult BinaryOp(ScriptWord word, N5cResource* right, N5cHandle& result) override;
    N5cHandle Clone() override;
    bool Equals(N5cResource& other) override;
    ScriptType TypeCode() override { return ScriptType::String; }
    N5String Describe() override { return text; }
    N5String TypeName() override { return "string"; }

    // For table lookups; made at the first call and kept.
    std::uint32_t Hash() {
        if (hash == 0)
            MakeHash();
        return hash;
    }

    // Among the names of variables; 0 for a text that is none.
    std::uint32_t NameNumber() {
        if (name == 0)
            FindName();
        return name;
    }

private:
    void MakeHash();
    void FindName();

    std::uint32_t hash = 0;
    std::uint32_t name = 0;
    N5String text;
};

// A cell: a value and the rest of the list. An empty cell ends a list; alone it is nil.
class N5cList final : public N5cResource, public N5cDebugHelper {
public:
    N5cList()
        : N5cResource(Kind::List) {}
    N5cList(N5cResource* head, N5cList* tail); // holds both
    N5cList(ScriptValue head, N5cHandle tail); // takes both over
    ~N5cList() override;

    N5cResource* Head() const {
        if (!head.IsObject() && !head.IsNothing())
            MakeHead();
        return head.IsObject() ? head.Object() : nullptr;
    }
    ScriptValue First() const { return head; }
    N5cList* Tail() const { return tail; }
    bool IsEmpty() const { return head.IsNothing() && !tail; }

    std::uint32_t Length() const;
    N5cResource* At(std::uint32_t index) const; // null when the list is shorter
    ScriptValue ValueAt(std::uint32_t index) const;

    // A list of these values, the first one at its head.
    static N5cHandle Of(std::initializer_list<N5cHandle> values);

    bool IsTrue() override { return !IsEmpty(); }
    ScriptResult ToList(N5cHandle& list) override;
    N5cHandle Clone() override;
    bool Equals(N5cResource& other) override { return other.Value() == this; }
    N5String Describe() override;
    N5String TypeName() override { return "list"; }

private:
    void MakeHead() const; // an object of it

    mutable ScriptValue head = ScriptValue::Nothing();
    N5cList* tail = nullptr;
};

// A place that holds a value: a variable, a member of a table. It behaves as that value does, and Assign puts
// another one there.
class N5cReference final : public N5cResource {
public:
    explicit N5cReference(N5cResource* target)
        : N5cResource(Kind::Reference)
        , target(target, true) {}

    bool IsTrue() override { return target->IsTrue(); }
    ScriptResult ToNumber(double& number) override { return target->ToNumber(number); }
    ScriptResult ToString(N5String& text) override { return target->ToString(text); }
    ScriptResult ToList(N5cHandle& list) override { return target->ToList(list); }
    ScriptResult BinaryOp(ScriptWord word, N5cResource* right, N5cHandle& result) override {
        return target->BinaryOp(word, right, result);
    }
    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool create) override {
        return target->GetMember(key, value, create);
    }
    ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool create) override {
        return target->GetMemberRef(key, place, create);
    }
    ScriptResult Assign(N5cResource& value) override;
    std::uint32_t Count() override { return target->Count(); }
    ScriptResult GetAt(std::uint32_t index, N5cHandle& key, N5cHandle& value) override {
        return target->GetAt(index, key, value);
    }
    ScriptResult Call(N5cList& arguments) override { return target->Call(arguments); }
    N5cHandle Clone() override { return N5cHandle::New<N5cReference>(target.Get()); }
    bool Equals(N5cResource& other) override { return target->Equals(other); }
    N5cResource* Value() override { return target.Get(); }

private:
    friend class N5cTable;
    N5cHandle target; // never empty, never a reference itself
};
