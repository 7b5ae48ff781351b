#pragma once

#include "engine/script/handle.h"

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

class N5cString final : public N5cResource, public N5cDebugHelper {
public:
    explicit N5cString(N5String text = {})
        : N5cResource(Kind::String)
        , text(std::move(text)) {}

    const N5String& Text() const { return text; }

    // For the maker of a text, before anybody else sees it.
    ScriptResult AppendChar(char c) { return AppendText(std::string_view(&c, 1)); }
    ScriptResult AppendText(std::string_view more);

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

private:
    void MakeHash();

    std::uint32_t hash = 0;
    N5String text;
};

// A cell: a value and the rest of the list. An empty cell ends a list; alone it is nil.
class N5cList final : public N5cResource, public N5cDebugHelper {
public:
    N5cList()
        : N5cResource(Kind::List) {}
    N5cList(N5cResource* head, N5cList* tail); // holds both
    ~N5cList() override;

    N5cResource* Head() const { return head; }
    N5cList* Tail() const { return tail; }
    bool IsEmpty() const { return !head && !tail; }

    std::uint32_t Length() const;
    N5cResource* At(std::uint32_t index) const; // null when the list is shorter

    // A list of these values, the first one at its head.
    static N5cHandle Of(std::initializer_list<N5cHandle> values);

    bool IsTrue() override { return !IsEmpty(); }
    ScriptResult ToList(N5cHandle& list) override;
    N5cHandle Clone() override;
    bool Equals(N5cResource& other) override { return other.Value() == this; }
    N5String Describe() override;
    N5String TypeName() override { return "list"; }

private:
    N5cResource* head = nullptr;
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
