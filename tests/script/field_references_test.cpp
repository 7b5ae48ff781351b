/*
 * Checks handles that refer to a number or a vector inside a native record. Set writes through to
 * the record, arithmetic reads from it, and a reference into a script's matrix keeps that matrix
 * alive.
 */
#include "engine/script/field_references.h"
#include "engine/script/vectors.h"

#include <gtest/gtest.h>

TEST(FieldReferences, NumbersInNativeRecordsBehaveAsNumbers) {
    float field = 7.5f;
    const N5cHandle reference = N5cHandle::New<N5cNumberReference<float>>(field, nullptr);
    const N5cHandle text = N5cHandle::New<N5cString>("3"), vector = N5cHandle::New<N5cVector>();
    // The field is 7.5, so the text 3 gives 10.5, and dividing by 2 gives 3 with 7.5 - 3 * 2 = 1.5
    // left over. Rows that fail expect 0 from the result.
    const struct {
        ScriptWord word;
        N5cHandle right;
        ScriptResult code;
        double result;
    } cases[] = {
        {ScriptWord::Add, text, ScriptResult::Success, 10.5},
        {ScriptWord::IntegerDivide, N5cHandle::New<N5cNumber>(2), ScriptResult::Success, 3},
        {ScriptWord::Remainder, N5cHandle::New<N5cNumber>(2), ScriptResult::Success, 1.5},
        {ScriptWord::Divide, N5cHandle::New<N5cNumber>(0), ScriptResult::DivisionByZero, 0},
        {ScriptWord::Equal, vector, ScriptResult::NotSupported, 0},
    };
    for (const auto& [word, right, code, expected] : cases) {
        N5cHandle result;
        EXPECT_EQ(reference->BinaryOp(word, right.Get(), result), code);
        EXPECT_EQ(result.GetNumber(), expected);
    }
    EXPECT_EQ(reference.Set(0.1), ScriptResult::Success);
    EXPECT_EQ(field, 0.1f);
    // The double 0.1 was rounded to a float on its way in, and the text shows that float's value.
    EXPECT_EQ(reference.GetString(), "0.1000000014901161");
    EXPECT_EQ(reference.Set(vector), ScriptResult::NotSupported);
}

TEST(FieldReferences, VectorsInNativeRecordsKeepTheirOwner) {
    N5cHandle matrix = N5cHandle::New<N5cMatrix>();
    const N5cHandle row = matrix.MemberByKey(N5cHandle::New<N5cNumber>(3));
    // Points into the matrix object. Once the handle matrix is dropped below, just row and y can
    // keep the object alive, and the last check reads it through this reference.
    N5mMatrix& record = matrix.As<N5cMatrix>()->matrix;
    EXPECT_EQ(row.Set(N5cHandle::New<N5cVector>(TVector<double>{1, 2, 3})), ScriptResult::Success);
    EXPECT_EQ(row.Set(5), ScriptResult::InvalidAssignment);
    const N5cHandle y = row.Member("y");
    matrix = nullptr;
    EXPECT_EQ(y.Set(7), ScriptResult::Success);
    EXPECT_EQ(record.t, (N5mVector{1, 7, 3}));
}
