/*
 * Turns Direct3D's fixed vertex pipeline into GLSL. MakeFixedVertexKey boils the device state and
 * the vertex layout down to a key, and GenerateVertexStage writes shader text from that key alone,
 * so states with equal keys can share a shader. The numbers go another way: MakeTransformBlock and
 * MakeLightBlock compute them from the device state for the uniform blocks which that text
 * declares. Both ways must agree on the order of block members and on which light has which index.
 * Lighting works in camera space.
 */
#include "platform/graphics/fixed_vertex.h"

#include <algorithm>
#include <cmath>

namespace graphics {
namespace {

// The members must keep the order of TransformBlock. row_major lets a D3DMATRIX go in unturned,
// which is why the shader text puts the vector to the left of the matrix.
constexpr const char* transformBlock = R"(
layout(std140, row_major, binding = 3) uniform Transforms {
    mat4 worldViewProjection, worldView, world;
    vec4 normalRows[3];
    vec4 screen;
    vec4 materialDiffuse, materialAmbient, materialSpecular, materialEmissive;
    vec4 power;
};
)";
constexpr const char* lightBlock = R"(
struct Light {
    vec4 position, direction, diffuse, ambient, specular, attenuation, cone;
};
layout(std140, binding = 4) uniform Lights {
    vec4 globalAmbient;
    Light lights[8];
};
)";
constexpr const char* textureMatrixBlock = R"(
layout(std140, row_major, binding = 5) uniform TextureMatrices { mat4 textureMatrices[8]; };
)";

// Locations are fixed, whether or not a layout has the input; texture set n takes FirstCoordinate
// + n, so set 2 is at 7.
enum Location : std::uint8_t { Position, Normal, PointSize, Diffuse, Specular, FirstCoordinate };

// Appends GLSL to text while source gathers the inputs. One object serves for one Generate,
// because the result is moved out of it. Transform has to come before the other parts of main,
// which read the place, eye and normal that it declares.
class VertexGenerator {
public:
    explicit VertexGenerator(const FixedVertexKey& key)
        : key(key) {}

    VertexStageSource Generate() {
        DeclareInputs();
        text += "void main() {\n";
        Transform();
        Colours();
        for (unsigned i = 0; i < stageCount; ++i)
            TextureCoordinate(i);
        Finish();
        text += "}\n";
        source.text = std::string(transformBlock) + (key.lighting ? lightBlock : "") +
                      (key.MovesCoordinates() ? textureMatrixBlock : "") + text;
        // For transformed vertices Finish puts a ready fog factor into fogDepth, taken from the
        // specular alpha, and not a distance.
        source.writesFogFactor = key.transformed;
        return std::move(source);
    }

private:
    void Input(const char* type, const char* name, unsigned usage, unsigned index, unsigned location) {
        source.inputs.push_back({std::uint8_t(usage), std::uint8_t(index), std::uint8_t(location)});
        text += "layout(location = " + std::to_string(location) + ") in " + type + " " + name + ";\n";
    }

    void DeclareInputs() {
        Input("vec4", "position", key.transformed ? D3DDECLUSAGE_POSITIONT : D3DDECLUSAGE_POSITION, 0,
              Position);
        if (key.hasNormal)
            Input("vec3", "vertexNormal", D3DDECLUSAGE_NORMAL, 0, Normal);
        if (key.hasPointSize)
            Input("float", "vertexPointSize", D3DDECLUSAGE_PSIZE, 0, PointSize);
        if (key.hasDiffuse)
            Input("vec4", "vertexDiffuse", D3DDECLUSAGE_COLOR, 0, Diffuse);
        if (key.hasSpecular)
            Input("vec4", "vertexSpecular", D3DDECLUSAGE_COLOR, 1, Specular);
        // Several stages may read one set, but it can be declared only once, so the sets are
        // gathered as bits first: stages reading sets 0, 0 and 2 give 5, hence two inputs.
        // Generated coordinates and sets that the vertex lacks need none.
        unsigned sets = 0;
        for (const auto& coordinate : key.coordinates)
            if (!coordinate.generated && coordinate.parts)
                sets |= 1u << coordinate.set;
        for (unsigned set = 0; set < 8; ++set)
            if (sets >> set & 1)
                Input("vec4", ("set" + std::to_string(set)).c_str(), D3DDECLUSAGE_TEXCOORD, set,
                      FirstCoordinate + set);
    }

    void Transform() {
        if (key.transformed) {
            // The w of such a position is 1 / w. Multiplying the whole place by w cancels the
            // division that follows the vertex stage, so the pixel stays put while other outputs
            // can be interpolated in perspective. A w of 0 counts as 1 to avoid dividing by it.
            text += "    float w = position.w == 0.0 ? 1.0 : 1.0 / position.w;\n"
                    "    vec4 place = vec4(position.xy * screen.xy + screen.zw, clamp(position.z, 0.0, 1.0), "
                    "1.0) "
                    "* w;\n"
                    "    vec3 eye = vec3(0.0), normal = vec3(0.0);\n";
            return;
        }
        text += "    vec4 place = position * worldViewProjection;\n"
                "    vec3 eye = (position * worldView).xyz;\n";
        if (key.hasNormal)
            text +=
                "    vec3 normal = vertexNormal.x * normalRows[0].xyz + vertexNormal.y * normalRows[1].xyz + "
                "vertexNormal.z * normalRows[2].xyz;\n";
        else
            text += "    vec3 normal = vec3(0.0);\n";
        if (key.hasNormal && key.normalize)
            text += "    normal = dot(normal, normal) > 0.0 ? normalize(normal) : normal;\n";
    }

    // A colour that the vertices lack comes from the material.
    std::string Source(unsigned source, const char* material) const {
        if (source == D3DMCS_COLOR1 && key.hasDiffuse)
            return "vertexDiffuse";
        if (source == D3DMCS_COLOR2 && key.hasSpecular)
            return "vertexSpecular";
        return material;
    }

    void Colours() {
        if (!key.lighting) {
            text += std::string("    diffuse = ") + (key.hasDiffuse ? "vertexDiffuse" : "vec4(1.0)") + ";\n";
            text +=
                std::string("    specular = ") + (key.hasSpecular ? "vertexSpecular" : "vec4(0.0)") + ";\n";
            return;
        }
        text += "    vec3 ambientLight = globalAmbient.rgb, diffuseLight = vec3(0.0), specularLight = "
                "vec3(0.0);\n";
        // The key packs its lights without gaps and light types start at 1, so the first 0 ends
        // the list.
        for (unsigned i = 0; i < lightCount && key.lights[i]; ++i)
            AddLight(i);
        text += "    vec4 diffuseColour = " + Source(key.diffuseSource, "materialDiffuse") + ";\n";
        text += "    diffuse = clamp(vec4(" + Source(key.emissiveSource, "materialEmissive") + ".rgb + " +
                Source(key.ambientSource, "materialAmbient") +
                ".rgb * ambientLight + diffuseColour.rgb * diffuseLight, diffuseColour.a), 0.0, 1.0);\n";
        text += "    specular = clamp(vec4(" + Source(key.specularSource, "materialSpecular") +
                ".rgb * specularLight, 0.0), 0.0, 1.0);\n";
    }

    void AddLight(unsigned index) {
        const std::string light = "lights[" + std::to_string(index) + "]";
        // The braces give each light a scope of its own, so names such as towards and strength can
        // repeat.
        text += "    {\n";
        if (key.lights[index] == D3DLIGHT_DIRECTIONAL) {
            text += "        vec3 towards = -" + light + ".direction.xyz;\n        float strength = 1.0;\n";
        } else {
            // towards ends as a unit vector from the vertex to the light, or zero when they
            // coincide. Past the range the strength is 0; otherwise attenuation 1, 0, 0.01 at
            // distance 10 gives 1 / (1 + 10 * (0 + 10 * 0.01)) = 0.5. The lower bound keeps three
            // zero factors from dividing by zero.
            text += "        vec3 towards = " + light +
                    ".position.xyz - eye;\n"
                    "        float far = length(towards);\n"
                    "        towards = far > 0.0 ? towards / far : vec3(0.0);\n"
                    "        vec3 fading = " +
                    light +
                    ".attenuation.xyz;\n"
                    "        float strength = far > " +
                    light +
                    ".position.w ? 0.0 : 1.0 / max(fading.x + far * "
                    "(fading.y + far * fading.z), 1e-20);\n";
            // These are cosines, so a larger value is nearer the axis. The quotient runs from 0 at
            // the outer cone to 1 at the inner one, and equal cones never reach it, as one of the
            // two comparisons holds first.
            if (key.lights[index] == D3DLIGHT_SPOT)
                text += "        vec2 cone = " + light +
                        ".cone.xy;\n"
                        "        float middle = dot(-towards, " +
                        light +
                        ".direction.xyz);\n"
                        "        strength *= middle >= cone.x ? 1.0 : middle <= cone.y ? 0.0 : "
                        "pow((middle - cone.y) / (cone.x - cone.y), " +
                        light + ".direction.w);\n";
        }
        text += "        ambientLight += strength * " + light + ".ambient.rgb;\n";
        if (key.hasNormal) {
            text += "        float facing = dot(normal, towards);\n"
                    "        diffuseLight += max(facing, 0.0) * strength * " +
                    light + ".diffuse.rgb;\n";
            if (key.specular) {
                // The eye is at the origin, so -normalize(eye) points to the viewer; without a
                // local viewer the fixed direction 0, 0, -1 takes its place.
                text += key.localViewer ? "        vec3 halfway = towards - normalize(eye);\n"
                                        : "        vec3 halfway = towards - vec3(0.0, 0.0, 1.0);\n";
                // pow(0, 0) is undefined in GLSL, hence the branch for a power of 0. Faces turned
                // away from the light get no highlight, even if halfway would give one.
                text +=
                    "        float shine = max(dot(normal, normalize(halfway)), 0.0);\n"
                    "        if (facing > 0.0)\n"
                    "            specularLight += (power.x > 0.0 ? pow(shine, power.x) : 1.0) * strength * " +
                    light + ".specular.rgb;\n";
            }
        }
        text += "    }\n";
    }

    void TextureCoordinate(unsigned stage) {
        const auto& coordinate = key.coordinates[stage];
        const std::string index = std::to_string(stage);
        const std::string set = "set" + std::to_string(coordinate.set);
        std::string value;
        // The generated kinds are in camera space and carry a w of 1, so a matrix can move them by
        // its fourth row.
        switch (coordinate.generated) {
        case 1:
            value = "vec4(normal, 1.0)";
            break;
        case 2:
            value = "vec4(eye, 1.0)";
            break;
        case 3:
            value = "vec4(reflect(normalize(eye), normal), 1.0)";
            break;
        default:
            // A transform adds a 1 behind the last part that the vertex has: two parts find their translation
            // in the third row.
            if (coordinate.parts == 0)
                value = "vec4(0.0, 0.0, 0.0, 1.0)";
            else if (coordinate.count && coordinate.parts == 1)
                value = "vec4(" + set + ".x, 1.0, 0.0, 0.0)";
            else if (coordinate.count && coordinate.parts == 2)
                value = "vec4(" + set + ".xy, 1.0, 0.0)";
            else
                value = set;
        }
        if (coordinate.count)
            value = "(" + value + " * textureMatrices[" + index + "])";
        text += "    texcoord[" + index + "] = " + value + ";\n";
    }

    void Finish() {
        if (key.transformed)
            text += std::string("    fogDepth = ") + (key.hasSpecular ? "vertexSpecular.a" : "1.0") +
                    ";\n    FinishVertex(place);\n";
        else
            text += std::string("    fogDepth = ") + (key.rangeFog ? "length(eye)" : "abs(eye.z)") +
                    ";\n    FinishVertexClippedAt(place, position * world);\n";
        std::string size = key.hasPointSize ? "vertexPointSize" : "pointSize.x";
        // The size shrinks with the distance from the eye: factors 0, 0, 1 at distance 4 give
        // inversesqrt(16), a quarter, before pointScale.w is applied.
        if (key.pointScale)
            size += " * pointScale.w * inversesqrt(max(pointScale.x + length(eye) * (pointScale.y + "
                    "length(eye) * "
                    "pointScale.z), 1e-20))";
        if (key.pointScale || key.hasPointSize)
            text += "    SetPointSize(" + size + ");\n";
    }

    const FixedVertexKey& key;
    std::string text;
    VertexStageSource source;
};

Vector4 ToVector(const D3DCOLORVALUE& colour) { return {colour.r, colour.g, colour.b, colour.a}; }

// A zero vector stays zero instead of becoming NaN. w is 0 and free for the caller to fill.
Vector4 Normalized(float x, float y, float z) {
    const float length = std::sqrt(x * x + y * y + z * z);
    return length > 0 ? Vector4{x / length, y / length, z / length, 0} : Vector4{};
}

// The inverse transpose without the inverse: a world that is flat in one direction still has normals.
void MakeNormalRows(const D3DMATRIX& matrix, Vector4* rows) {
    const auto& m = matrix.m;
    for (int row = 0; row < 3; ++row) {
        // Each row becomes the cross product of the other two, taken in cyclic order so that the
        // signs come out right. That is the inverse transpose times the determinant.
        const int a = (row + 1) % 3, b = (row + 2) % 3;
        rows[row] = {m[a][1] * m[b][2] - m[a][2] * m[b][1], m[a][2] * m[b][0] - m[a][0] * m[b][2],
                     m[a][0] * m[b][1] - m[a][1] * m[b][0], 0};
    }
    // Dividing by the determinant completes the inverse transpose and sets the signs right for
    // mirrored worlds. A scale by 2 gives products of 4 and a determinant of 8, so normals shrink
    // to 0.5.
    const float determinant = m[0][0] * rows[0][0] + m[0][1] * rows[0][1] + m[0][2] * rows[0][2];
    if (determinant != 0) {
        for (int row = 0; row < 3; ++row)
            for (float& part : rows[row])
                part /= determinant;
        return;
    }
    // A flat matrix has no inverse, so the products are only scaled down by their longest row.
    // Scales 2, 2, 0 leave one row, 0, 0, 4, which becomes 0, 0, 1. If all rows are zero, they
    // stay so.
    float longest = 0;
    for (int row = 0; row < 3; ++row)
        longest = std::max(longest, std::sqrt(rows[row][0] * rows[row][0] + rows[row][1] * rows[row][1] +
                                              rows[row][2] * rows[row][2]));
    for (int row = 0; row < 3 && longest > 0; ++row)
        for (float& part : rows[row])
            part /= longest;
}

} // namespace

FixedVertexKey MakeFixedVertexKey(const DeviceState& state, const VertexLayout& layout) {
    // Fields skipped below stay zero. Keys are compared as bytes, so a setting that does not
    // matter but got in would make a second shader with the same text.
    FixedVertexKey key{};
    key.transformed = layout.IsTransformed();
    key.hasDiffuse = layout.Find(D3DDECLUSAGE_COLOR, 0) != nullptr;
    key.hasSpecular = layout.Find(D3DDECLUSAGE_COLOR, 1) != nullptr;
    key.hasPointSize = layout.Find(D3DDECLUSAGE_PSIZE, 0) != nullptr;
    if (!key.transformed) {
        key.hasNormal = layout.Find(D3DDECLUSAGE_NORMAL, 0) != nullptr;
        key.normalize = state.IsOn(D3DRS_NORMALIZENORMALS);
        key.pointScale = state.IsOn(D3DRS_POINTSCALEENABLE);
        // With fog off or table fog on, the stage keeps to plain depth.
        key.rangeFog = state.IsOn(D3DRS_FOGENABLE) && state.IsOn(D3DRS_RANGEFOGENABLE) &&
                       !state.IsOn(D3DRS_FOGTABLEMODE);
        key.lighting = state.IsOn(D3DRS_LIGHTING);
    }
    if (key.lighting) {
        key.specular = state.IsOn(D3DRS_SPECULARENABLE);
        key.localViewer = state.IsOn(D3DRS_LOCALVIEWER);
        // Otherwise the sources stay 0, which is D3DMCS_MATERIAL.
        if (state.IsOn(D3DRS_COLORVERTEX)) {
            key.diffuseSource = std::uint8_t(state.render[D3DRS_DIFFUSEMATERIALSOURCE]);
            key.ambientSource = std::uint8_t(state.render[D3DRS_AMBIENTMATERIALSOURCE]);
            key.specularSource = std::uint8_t(state.render[D3DRS_SPECULARMATERIALSOURCE]);
            key.emissiveSource = std::uint8_t(state.render[D3DRS_EMISSIVEMATERIALSOURCE]);
        }
        // Lights are packed in order and those beyond lightCount are dropped. MakeLightBlock must
        // pick the same ones, because the text for key.lights[i] reads lights[i].
        unsigned count = 0;
        for (const Light& light : state.lights)
            if (light.enabled && count < lightCount)
                key.lights[count++] = std::uint8_t(light.values.Type);
    }
    for (unsigned i = 0; i < stageCount; ++i) {
        auto& coordinate = key.coordinates[i];
        // The low bits name the set, the high word the kind of generation: 0x20001 means set 1 and
        // kind 2, the camera space position.
        const DWORD index = state.stages[i][D3DTSS_TEXCOORDINDEX];
        coordinate.set = index & 7;
        if (const D3DVERTEXELEMENT9* element = layout.Find(D3DDECLUSAGE_TEXCOORD, coordinate.set))
            coordinate.parts = FactsOf(element->Type).parts;
        if (key.transformed)
            continue;
        coordinate.generated = std::uint8_t(std::min<DWORD>(index >> 16, 3));
        // The mask drops the projection flag: 256 + 3 counts as 3.
        coordinate.count =
            std::uint8_t(std::min<DWORD>(state.stages[i][D3DTSS_TEXTURETRANSFORMFLAGS] & 255, 4));
    }
    return key;
}

VertexStageSource GenerateVertexStage(const FixedVertexKey& key) { return VertexGenerator(key).Generate(); }

TransformBlock MakeTransformBlock(const DeviceState& state) {
    TransformBlock block;
    block.world = state.world;
    D3DXMatrixMultiply(&block.worldView, &state.world, &state.view);
    D3DXMatrixMultiply(&block.worldViewProjection, &block.worldView, &state.projection);
    // Taken from worldView, not world, so that normals meet the lights in camera space.
    MakeNormalRows(block.worldView, block.normal);
    // On a target of 640 x 480, pixel 320, 120 lands at 320 * 2 / 640 - 1 = 0 and 120 * -2 / 480 +
    // 1 = 0.5; y is negated because it runs down the screen.
    block.screen = {2 / float(state.targetSize.width), -2 / float(state.targetSize.height), -1, 1};
    block.diffuse = ToVector(state.material.Diffuse);
    block.ambient = ToVector(state.material.Ambient);
    block.specular = ToVector(state.material.Specular);
    block.emissive = ToVector(state.material.Emissive);
    block.power = {state.material.Power, 0, 0, 0};
    return block;
}

LightBlock MakeLightBlock(const DeviceState& state) {
    LightBlock block{};
    const DWORD ambient = state.render[D3DRS_AMBIENT];
    block.ambient = {float(ambient >> 16 & 255) / 255, float(ambient >> 8 & 255) / 255,
                     float(ambient & 255) / 255, 0};
    unsigned count = 0;
    for (const Light& light : state.lights) {
        if (!light.enabled || count == lightCount)
            continue;
        const D3DLIGHT9& from = light.values;
        LightBlock::Entry& entry = block.lights[count++];
        const auto& view = state.view.m;
        const float position[3] = {from.Position.x, from.Position.y, from.Position.z};
        const float direction[3] = {from.Direction.x, from.Direction.y, from.Direction.z};
        for (int i = 0; i < 3; ++i) {
            // The position starts from the translation row of the view; a direction must not be
            // moved, so it starts from zero.
            entry.position[i] = view[3][i];
            for (int k = 0; k < 3; ++k) {
                entry.position[i] += position[k] * view[k][i];
                entry.direction[i] += direction[k] * view[k][i];
            }
        }
        // Must come before the falloff is stored, as Normalized sets w to 0. The cone test needs
        // unit length for its cosines.
        entry.direction = Normalized(entry.direction[0], entry.direction[1], entry.direction[2]);
        entry.position[3] = from.Range;
        entry.direction[3] = from.Falloff;
        entry.diffuse = ToVector(from.Diffuse);
        entry.ambient = ToVector(from.Ambient);
        entry.specular = ToVector(from.Specular);
        entry.attenuation = {from.Attenuation0, from.Attenuation1, from.Attenuation2, 0};
        entry.cone = {std::cos(from.Theta / 2), std::cos(from.Phi / 2), 0, 0};
    }
    return block;
}

} // namespace graphics
