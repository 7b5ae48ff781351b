/*
 * Computes the vectors, matrices and textures that material effects take and passes them on by
 * parameter name. MaterialMatrices reads the device's transforms once when it is constructed, so
 * the world matrix must be set before. The parameter functions turn lights and eye into object
 * space with it and combine them with the scene's colours. They use `effect` unchecked and
 * therefore need a loaded one.
 */
#include "engine/render/device.h"
#include "engine/render/material.h"
#include "engine/render/material_matrices.h"
#include "engine/render/scene_lights.h"

#include <string>

// What the effects of materials are told about the place and the light in which a mesh is drawn.

namespace {

D3DXVECTOR4 WithW(const N5mVector& vector, float w) { return {vector.x, vector.y, vector.z, w}; }
// Replaces the w of a vector that already has four parts.
D3DXVECTOR4 WithW(const D3DXVECTOR4& vector, float w) { return {vector.x, vector.y, vector.z, w}; }
D3DXVECTOR4 WithW(const D3DCOLORVALUE& colour, float w) { return {colour.r, colour.g, colour.b, w}; }

// Lights come to shaders at half their length.
D3DXVECTOR4 HalfLight(const N5mVector& direction) { return WithW(direction * 0.5f, 2); }

D3DXVECTOR4 LightColour(const SceneLights& scene, unsigned index, float w) {
    const D3DCOLORVALUE& colour = scene.colours[index];
    // A light that is off becomes black, while w keeps the value the caller asked for.
    const float on = static_cast<float>(scene.on[index]);
    return {on * colour.r, on * colour.g, on * colour.b, w};
}

float Part(const N5mVector& vector, unsigned index) {
    // Any index above 1 means z.
    return index == 0 ? vector.x : index == 1 ? vector.y : vector.z;
}

// How far the object has moved, along its own axes.
D3DXVECTOR4 Translation(const MaterialMatrices& place) { return WithW(place.TurnToObject(place.world.t), 0); }

struct NamedVector {
    const char* name;
    D3DXVECTOR4 value;
};

} // namespace

MaterialMatrices::MaterialMatrices() {
    N5mMatrix projection;
    int perspective = 0;
    DevGetTransform(TransformWorld, world);
    DevGetTransform(TransformView, view);
    DevGetTransform(TransformProjection, projection, &perspective);
    // Vectors are rows here, so the world matrix comes first, then view, then projection. The
    // expansion to four columns is needed because a perspective projection also writes w.
    const D3DMATRIX toCamera = DevExpandMatrix(world * view);
    const D3DMATRIX fromCamera = DevExpandMatrix(projection, perspective != 0);
    D3DXMatrixMultiply(&toScreen, &toCamera, &fromCamera);
    // Undoes the view's shift along its axes, which holds for a view that only turns and moves. An
    // unturned view with t = (0, 0, 5) puts the eye at (0, 0, -5).
    eye = {-view.t.DotWith(view.x), -view.t.DotWith(view.y), -view.t.DotWith(view.z)};
}

D3DXVECTOR4 MaterialMatrices::ToObject(const N5mVector& vector, float w) const {
    N5mMatrix inverse;
    N5mMatrix::Inverse(inverse, world);
    N5mVector turned;
    vector.TransformDirection(turned, inverse);
    // w decides whether the shift counts. With a world moved by (10, 0, 0), the point (12, 0, 0)
    // becomes (2, 0, 0) with w = 1 and stays as it is with w = 0.
    return WithW(turned + inverse.t * w, w);
}

N5mVector MaterialMatrices::TurnToObject(const N5mVector& direction) const {
    // The dot products multiply by the transposed matrix, which equals the inverse only for a pure
    // rotation. With axes of length 2 the result is twice as long instead of half, so callers that
    // need unit length must normalise.
    return {direction.DotWith(world.x), direction.DotWith(world.y), direction.DotWith(world.z)};
}

D3DXVECTOR4 MaterialMatrices::ToScreenColumn(unsigned index) const {
    // The shaders get columns because a point is multiplied from the left: x * m[0] + y * m[1] + z
    // * m[2] + m[3] at this index is one part of the screen position.
    return {toScreen.m[0][index], toScreen.m[1][index], toScreen.m[2][index], toScreen.m[3][index]};
}

D3DXVECTOR4 MatrixColumn(const N5mMatrix& matrix, unsigned index) {
    return {Part(matrix.x, index), Part(matrix.y, index), Part(matrix.z, index), Part(matrix.t, index)};
}

void SetScreenRows(N5xEffect& effect, const MaterialMatrices& place) {
    constexpr const char* names[] = {"mTransform_row0", "mTransform_row1", "mTransform_row2",
                                     "mTransform_row3"};
    // The parameters are called rows, but each one takes a column.
    for (unsigned i = 0; i < 4; ++i)
        effect.SetVector(names[i], place.ToScreenColumn(i));
}

void N5tMaterial::SetNumberedTextures(const char* prefix, unsigned count) {
    // "tex" with a count of 2 sets "tex0" and "tex1" from slots 0 and 1. The count must not exceed
    // MaxTextures.
    for (unsigned i = 0; i < count; ++i)
        effect->SetTexture((prefix + std::to_string(i)).c_str(), textures[i]);
}

// Names with an underscore say the same again, for effects from files that know only those.
void N5tMaterial::SetHullParameters() {
    const SceneLights& scene = CurrentSceneLights();
    const MaterialMatrices place;
    SetScreenRows(*effect, place);
    effect->SetMatrix("_mTransform", place.toScreen);

    // Leads from the object to a space with the world's axes and the eye at its origin. It moves
    // but doesn't turn into the camera's view, unlike the matrix under the same names in
    // SetBumpyLightMapParameters.
    N5mMatrix fromEye = place.world;
    fromEye.t -= place.eye;
    // These values go out under several names each, so they are computed once. The w parts carry
    // data of their own: 0.5 for the viewer, 1 and 0 for the two lights' colours, and the ambient
    // factor for the ambient colour.
    const D3DXVECTOR4 light0 = HalfLight(place.TurnToObject(scene.towards[0])),
                      light1 = HalfLight(place.TurnToObject(scene.towards[1])),
                      viewer = WithW(place.ToObject(place.eye, 1), 0.5f), translation = Translation(place),
                      diffuse0 = LightColour(scene, 0, 1), diffuse1 = LightColour(scene, 1, 0),
                      ambient = WithW(scene.ambient, scene.ambientFactor);
    const NamedVector vectors[] = {
        {"mView_row0", MatrixColumn(fromEye, 0)},
        {"mView_row1", MatrixColumn(fromEye, 1)},
        {"mView_row2", MatrixColumn(fromEye, 2)},
        {"mView_row3", {0, 0, 0, 1}},
        {"vTranslation", translation},
        {"_vShift", translation},
        {"vLight", light0},
        {"vLight0", light0},
        {"vLight1", light1},
        {"_vLight", light0},
        {"_vLight0", light0},
        {"_vLight1", light1},
        {"_vWLight0", WithW(scene.towards[0], 0)},
        {"_vWLight1", WithW(scene.towards[1], 0)},
        {"vViewer", viewer},
        {"_vCamera", viewer},
        {"cDiffuse", diffuse0},
        {"cDiffuse0", diffuse0},
        {"cDiffuse1", diffuse1},
        {"cAmbient", ambient},
        {"_cDiffuse", diffuse0},
        {"_cDiffuse0", diffuse0},
        {"_cDiffuse1", diffuse1},
        {"_cAmbient", ambient},
    };
    for (const NamedVector& vector : vectors)
        effect->SetVector(vector.name, vector.value);
    constexpr const char* names[4][2] = {{"texDiffuse", "_tDiffuse"},
                                         {"texBump", "_tBump"},
                                         {"texDLight", "_tDLight"},
                                         {"texSLight", "_tSLight"}};
    // Both names of a row get the same slot: slot 1 goes to "texBump" and "_tBump".
    for (unsigned i = 0; i < 4; ++i)
        for (const char* name : names[i])
            effect->SetTexture(name, textures[i]);
    // The environment belongs to the scene and takes up none of the material's slots.
    effect->SetTexture("texEnvironment", scene.environment);
}

void N5tMaterial::SetBumpyLightMapParameters() {
    const SceneLights& scene = CurrentSceneLights();
    const MaterialMatrices place;
    SetScreenRows(*effect, place);

    // Uses the scene's third light, not the two that Begin prepares. TurnToObject keeps the scale
    // of the world matrix, so the direction is normalised before it is halved.
    N5mVector towards = place.TurnToObject(scene.towards[2]);
    const D3DXVECTOR4 light = HalfLight(N5mVector::Normalize(towards, towards)),
                      viewer = WithW(place.ToObject(place.eye, 0), 0.5f);
    // Here the matrix goes all the way into the camera's space, axes included.
    const N5mMatrix toCamera = place.world * place.view;
    const NamedVector vectors[] = {
        {"mView_row0", MatrixColumn(toCamera, 0)},
        {"mView_row1", MatrixColumn(toCamera, 1)},
        {"mView_row2", MatrixColumn(toCamera, 2)},
        {"mView_row3", {0, 0, 0, 1}},
        {"vTranslation", Translation(place)},
        {"vViewer", viewer},
        {"_vCamera", viewer},
        {"vLight", light},
        {"_vLight", light},
        {"cDiffuse", WithW(scene.colours[2], 0)},
        {"cAmbient", WithW(scene.ambient, 0)},
        {"cAlpha", {0, 0, 0, 1}},
    };
    for (const NamedVector& vector : vectors)
        effect->SetVector(vector.name, vector.value);
    // The order of the names is the order of the slots; the light map is in slot 2, where the hull
    // parameters expect "texDLight".
    constexpr const char* names[] = {"texDiffuse", "texBump", "texLightMap", "texSLight"};
    for (unsigned i = 0; i < 4; ++i)
        effect->SetTexture(names[i], textures[i]);
}

void N5tMaterial::SetAsteroidParameters() {
    // Everything but the emissive colour is 0, so this replaces the material that Begin has set,
    // and the ambient light comes in as glow.
    D3DMATERIAL9 glow{};
    glow.Emissive = CurrentSceneLights().ambient;
    DevSetMaterial(glow);
    // These two textures go straight to the device's stages 0 and 1, not through parameters of the
    // effect.
    DevSetTexture(textures[0], 0);
    DevSetTexture(textures[1], 1);
    // Begin has turned this light into object space and normalised it, so its parts lie between -1
    // and 1, as the packing below needs.
    const N5mVector& direction = lights[0];
    effect->SetVector("vDirection", WithW(direction, 0));
    const auto byte = [](float part) {
        // Maps -1 to 0, 0 to 127 and 1 to 255; the mask keeps each part within its own byte.
        return static_cast<DWORD>(static_cast<int>((part + 1) * 0.5f * 255)) & 255;
    };
    // Packed like a colour, with x as red, y as green and z as blue: (0, 0, 1) gives 0x7F7FFF.
    effect->SetDword("dwFactor", byte(direction.x) << 16 | byte(direction.y) << 8 | byte(direction.z));
}
