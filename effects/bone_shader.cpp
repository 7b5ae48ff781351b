/*
 * Generates the assembly that blends a vertex's bone matrices by weight, and reads from a mesh's
 * material how many bones that takes, so that a shader made for that number can be chosen.
 */
#include "effects/bone_shader.h"

#include "engine/render/material.h"
#include "engine/render/node.h"

#include <algorithm>

// Where a vertex is after up to eight bones have moved it. Each takes three registers from c20 on; the last
// four have weights and numbers of their own.
std::string MoveByBones(int bones) {
    if (bones == 0)
        return "mov r5, v0\n";
    std::string text = "def c11, 3, 0, 0, 1\ndcl_blendweight0 v1\ndcl_blendindices0 v2\n";
    if (bones > 4)
        text += "dcl_blendweight1 v3\ndcl_blendindices1 v4\n";
    // A bone's number times three is the offset of its first register: bone 2 gives 6, so its rows
    // are c26, c27 and c28.
    text += "mul r0, v2, c11.x\n";
    if (bones > 4)
        text += "mul r1, v4, c11.x\n";
    for (int bone = 0; bone < bones; ++bone) {
        const std::string part(1, "xyzw"[bone % 4]), numbers = bone < 4 ? "r0." : "r1.",
                                                     weight = std::string(bone < 4 ? "v1." : "v3.") + part;
        text += "mov a0.x, " + numbers + part + "\n";
        for (int row = 0; row < 3; ++row) {
            const std::string to = "r" + std::to_string(2 + row),
                              from = "c[a0.x + " + std::to_string(20 + row) + "]";
            // A single bone counts in full, so its weight isn't read.
            if (bones == 1)
                text += "mov " + to + ", " + from + "\n";
            else if (bone == 0)
                text += "mul " + to + ", " + from + ", " + weight + "\n";
            else
                text += "mad " + to + ", " + from + ", " + weight + ", " + to + "\n";
        }
    }
    return text + "dp4 r5.x, v0, r2\ndp4 r5.y, v0, r3\ndp4 r5.z, v0, r4\nmov r5.w, c11.w\n";
}

int CountBones(N5tNode& node) {
    const N5tMaterial* const material = node.GetMaterial();
    // Clamped because the number serves as an index into shaders for 0 to MostBones bones.
    return material ? std::clamp(material->variant, 0, MostBones) : 0;
}
