// Skin and clothes of a head on the phone: one lamp, light from the viewer, and an edge that shines. Vertices may
// hang on up to four bones; those without weights stay as they are.
float4x4 g_mWorld;
float4x4 g_mViewProj;
float4x3 amPalette[60];
float3 g_vLightDir;       // the way of the lamp's light, in the model
float3 g_vCameraPosition; // in the model
float3 g_vLightDiffuse;
float3 mulVectorCoef; // how much comes from the lamp, from the viewer and from the edge
float alpha;
float g_fTime; // seconds
texture texDiffuse;
texture texBump; // black: none

sampler2D colours = sampler_state {
    Texture = <texDiffuse>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = Linear;
    AddressU = Wrap;
    AddressV = Wrap;
};
sampler2D bumps = sampler_state {
    Texture = <texBump>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = Linear;
    AddressU = Wrap;
    AddressV = Wrap;
};

struct Vertex {
    float4 place : POSITION;
    float3 weights : BLENDWEIGHT;
    int4 bones : BLENDINDICES;
    float3 normal : NORMAL;
    float2 at : TEXCOORD0;
    float3 tangent : TANGENT;
    float3 binormal : BINORMAL;
};

struct Corner {
    float4 place : POSITION;
    float2 at : TEXCOORD0;
    float3 tangent : TEXCOORD1;
    float3 binormal : TEXCOORD2;
    float3 normal : TEXCOORD3;
    float3 toEye : TEXCOORD4;
};

float3 Bend(float4 what, Vertex v) {
    float last = 1 - v.weights.x - v.weights.y - v.weights.z;
    float3 bent = mul(what, amPalette[v.bones.x]) * v.weights.x + mul(what, amPalette[v.bones.y]) * v.weights.y +
                  mul(what, amPalette[v.bones.z]) * v.weights.z + mul(what, amPalette[v.bones.w]) * last;
    return last > 0.999 ? what.xyz : bent;
}

Corner Place(Vertex v) {
    float3 place = Bend(float4(v.place.xyz, 1), v);
    Corner corner;
    corner.place = mul(mul(float4(place, 1), g_mWorld), g_mViewProj);
    corner.at = v.at;
    corner.tangent = Bend(float4(v.tangent, 0), v);
    corner.binormal = Bend(float4(v.binormal, 0), v);
    corner.normal = Bend(float4(v.normal, 0), v);
    corner.toEye = g_vCameraPosition - place;
    return corner;
}

float4 Paint(float2 at : TEXCOORD0, float3 tangent : TEXCOORD1, float3 binormal : TEXCOORD2,
             float3 normal : TEXCOORD3, float3 toEye : TEXCOORD4) : COLOR {
    float3 bump = tex2D(bumps, at).xyz;
    bump = dot(bump, bump) < 0.01 ? float3(0, 0, 1) : bump * 2 - 1;
    float3 n = normalize(tangent * bump.x + binormal * bump.y + normal * bump.z);
    float facing = abs(dot(n, normalize(toEye))); // the inner side of hair, too
    float lamp = saturate((0.35 - dot(n, g_vLightDir)) / 1.35); // goes round the edge
    float3 light = g_vLightDiffuse * lamp * mulVectorCoef.x + facing * mulVectorCoef.y;
    float edge = pow(1 - facing, 4) * mulVectorCoef.z * (0.9 + 0.1 * sin(g_fTime * 5));
    return float4(tex2D(colours, at).rgb * light + edge * float3(0.15, 0.3, 0.5), alpha);
}

technique Skin {
    pass {
        VertexShader = compile vs_2_0 Place();
        PixelShader = compile ps_2_0 Paint();
        ZEnable = true;
        ZWriteEnable = true;
        FogEnable = false;
        AlphaTestEnable = false;
        AlphaBlendEnable = false;
    }
}
