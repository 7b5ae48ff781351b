#pragma once

#include "engine/render/described_technique.h"
#include "engine/script/handle.h"

// The `d3d` of an effect description. A description is a script that makes effects of one or more techniques:
//
//   d3d.effect.begin('Glow', { 'map' => 'texture', 'strength' => 'float4' });
//     d3d.technique.begin('t1');
//       d3d.pass.begin('p1');
//         d3d.Texture[0] = '(map)';              // from a parameter
//         d3d.ColorOp[0] = 'Modulate';
//         d3d.AlphaBlendEnable = true;
//       d3d.pass.end();
//     d3d.technique.end();
//   d3d.effect.end();
//
// Outside of a pass a state goes to the device at once.
class N5xScript final : public N5cResource {
public:
    ~N5xScript() override; // an effect that never came to its end is thrown away
    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool create) override;
    ScriptResult GetMemberRef(N5cResource& key, N5cHandle& place, bool create) override;
    N5cHandle Clone() override { return N5cHandle(this, true); } // there is one

    // A text such as "(map)" stands for a parameter of the open effect.
    static bool IsReference(std::string_view text) { return text.starts_with('(') && text.ends_with(')'); }
    int FindParameter(std::string_view reference, std::initializer_list<N5xcEffect::ParameterType> accepted,
                      const char* wrongType, const char* unknown = "unknown parameter name") const;

    // The innermost blocks that are open. They belong to the effect, and that to the cache.
    N5xcEffect* openEffect = nullptr;
    N5xcEffect::Technique* openTechnique = nullptr;
    N5xcEffect::Technique::Pass* openPass = nullptr;

    void BeginEffect(N5cList& arguments);
    void EndEffect();
    void BeginTechnique(N5cList& arguments);
    void EndTechnique() { openTechnique = nullptr; }
    void BeginPass(N5cList& arguments);
    void BeginRestore(N5cList& arguments);
    void EndPass() { openPass = nullptr; }
};

// Where `d3d` finds the names that are assigned to. Null for a name that there isn't.
N5cHandle FindStatePlace(N5xScript& script, std::string_view name);    // CullMode, ColorOp[0], AddressU[0] ..
N5cHandle FindResourcePlace(N5xScript& script, std::string_view name); // Texture[0], VertexShader, FVF ..
