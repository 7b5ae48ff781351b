/*
 * Turns assembled shader code into Direct3D shader objects for tests, reporting assembly errors
 * and failed creation as test failures.
 */
#pragma once

#include "tests/platform/canvas.h"

// Shader objects from texts; a fault of the text fails the test.
inline Held<IDirect3DVertexShader9> MakeVertexShader(const Canvas& canvas, const ShaderResult& result) {
    // EXPECT and not ASSERT, which can't be used in a function that returns a value; so execution
    // goes on after a failure.
    EXPECT_TRUE(result) << result.errors;
    IDirect3DVertexShader9* shader = nullptr;
    EXPECT_EQ(canvas->CreateVertexShader(result.code, &shader), D3D_OK);
    return Held<IDirect3DVertexShader9>::Adopt(shader);
}

inline Held<IDirect3DPixelShader9> MakePixelShader(const Canvas& canvas, const ShaderResult& result) {
    EXPECT_TRUE(result) << result.errors;
    IDirect3DPixelShader9* shader = nullptr;
    EXPECT_EQ(canvas->CreatePixelShader(result.code, &shader), D3D_OK);
    return Held<IDirect3DPixelShader9>::Adopt(shader);
}
