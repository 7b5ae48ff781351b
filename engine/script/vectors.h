#pragma once

#include "engine/core/matrix.h"
#include "engine/core/quaternion.h"
#include "engine/script/print.h"
#include "engine/script/storage.h"
#include "engine/script/values.h"

// Vectors, rotations and matrices as script values, and the natives that make and combine them.
//
//   N5cHandle place = N5cHandle::New<N5cVector>(ship.GetPosition());
//   if (const N5cVector* vector = argument.As<N5cVector>()) ...

void RegisterVectorsLibrary(N5cVM& vm);

// What the three have in common.
class N5cGeometricValue : public N5cResource, public N5cPrintable, public N5cStorable, public N5cDebugHelper {
public:
    bool Print(std::string& text) override;
    void Store(Storage& storage) override;
    bool Equals(N5cResource& other) override { return other.Value() == this; }
    N5String Describe() override { return Expression(); }
    N5String TypeName() override { return typeName; }

protected:
    explicit N5cGeometricValue(const char* typeName)
        : typeName(typeName) {}

private:
    // The call that makes the value again, with as many digits as a saved game keeps.
    virtual N5String Expression() const = 0;
    virtual N5String PrintForm() const { return Expression(); }

    const char* const typeName;
};

// Members x, y, z (or 0, 1, 2) and length.
class N5cVector final : public N5cGeometricValue {
public:
    explicit N5cVector(const TVector<double>& vector = {})
        : N5cGeometricValue("vector")
        , vector(vector) {}

    ScriptResult BinaryOp(ScriptWord word, N5cResource* right, N5cHandle& result) override;
    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool create) override;
    ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool create) override;
    std::uint32_t Count() override { return 3; }
    ScriptResult GetAt(std::uint32_t index, N5cHandle& key, N5cHandle& value) override;
    N5cHandle Clone() override { return N5cHandle::New<N5cVector>(vector); }

    TVector<double> vector;

private:
    N5String Expression() const override;
};

// Members x, y, z, w (or 0 to 3) and length.
class N5cQuaternion final : public N5cGeometricValue {
public:
    explicit N5cQuaternion(const N5mQuaternion& quaternion = {})
        : N5cGeometricValue("quaternion")
        , quaternion(quaternion) {}

    ScriptResult BinaryOp(ScriptWord word, N5cResource* right, N5cHandle& result) override;
    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool create) override;
    ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool create) override;
    std::uint32_t Count() override { return 4; }
    ScriptResult GetAt(std::uint32_t index, N5cHandle& key, N5cHandle& value) override;
    N5cHandle Clone() override { return N5cHandle::New<N5cQuaternion>(quaternion); }

    N5mQuaternion quaternion;

private:
    N5String Expression() const override;
    N5String PrintForm() const override;
};

// Members 0 to 3: the rows X, Y, Z and the translation, as vectors. Equal matrices are one table key.
class N5cMatrix final : public N5cGeometricValue {
public:
    explicit N5cMatrix(const N5mMatrix& matrix = {})
        : N5cGeometricValue("matrix")
        , matrix(matrix) {}

    ScriptResult BinaryOp(ScriptWord word, N5cResource* right, N5cHandle& result) override;
    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool create) override;
    ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool create) override;
    std::uint32_t Count() override { return 4; }
    ScriptResult GetAt(std::uint32_t index, N5cHandle& key, N5cHandle& value) override;
    N5cHandle Clone() override { return N5cHandle::New<N5cMatrix>(matrix); }
    bool Equals(N5cResource& other) override;

    N5mMatrix matrix;

private:
    N5String Expression() const override;
    N5String PrintForm() const override;
};

// The value as one of these, or null. References to variables are followed.
inline N5cVector* ScriptValueAsVector(N5cResource* value) {
    return value ? dynamic_cast<N5cVector*>(value->Value()) : nullptr;
}
inline N5cQuaternion* ScriptValueAsQuaternion(N5cResource* value) {
    return value ? dynamic_cast<N5cQuaternion*>(value->Value()) : nullptr;
}
inline N5cVector* GetScriptVector(const N5cHandle& value) { return ScriptValueAsVector(value.Get()); }
inline N5cQuaternion* GetScriptQuaternion(const N5cHandle& value) {
    return ScriptValueAsQuaternion(value.Get());
}
inline N5cMatrix* AsMatrixValue(N5cResource* value) {
    return value ? dynamic_cast<N5cMatrix*>(value->Value()) : nullptr;
}
