#pragma once

#include "engine/core/vector.h"
#include "engine/script/values.h"

// Numbers and vectors inside native records, as places that scripts read and assign in place. The owner is
// the script value that the record belongs to and lives as long as the reference; without one the record
// must.

// Which component a key names: 0 for "x" or "0", up to 3 for "w" or "3"; -1 for none of the first `count`.
int ComponentIndex(N5cResource& key, int count);

template <typename Number>
class N5cNumberReference final : public N5cResource {
public:
    N5cNumberReference(Number& target, N5cHandle owner)
        : target(target)
        , owner(std::move(owner)) {}

    bool IsTrue() override { return target != 0; }
    ScriptResult ToNumber(double& number) override {
        number = target;
        return ScriptResult::Success;
    }
    ScriptResult ToString(N5String& text) override {
        text = NumberText(target);
        return ScriptResult::Success;
    }
    // As a number would, but a right operand without a number is always an error.
    ScriptResult BinaryOp(ScriptWord word, N5cResource* right, N5cHandle& result) override;
    ScriptResult Assign(N5cResource& value) override;
    N5cHandle Clone() override { return N5cHandle::New<N5cNumberReference>(target, owner); }
    bool Equals(N5cResource& other) override {
        const auto* number = dynamic_cast<N5cNumber*>(other.Value());
        return number && number->number == target;
    }

private:
    Number& target;
    const N5cHandle owner;
};

extern template class N5cNumberReference<float>;
extern template class N5cNumberReference<double>;

// Members x, y and z, also as 0, 1 and 2. A whole vector can be assigned.
template <class Vector, typename Number>
class N5cVectorReference final : public N5cResource {
public:
    N5cVectorReference(Vector& target, N5cHandle owner)
        : target(target)
        , owner(std::move(owner)) {}

    ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool create) override;
    ScriptResult Assign(N5cResource& value) override;
    N5cHandle Clone() override { return N5cHandle::New<N5cVectorReference>(target, owner); }

private:
    Vector& target;
    const N5cHandle owner;
};

extern template class N5cVectorReference<N5mVector, float>;
