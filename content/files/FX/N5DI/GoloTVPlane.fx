// A picture as a hologram: lines run over it, with noise, and its light has a colour of its own.
float2 Texel;
float3 fAdditionColor;
float Timer;
float ScanLines = 80;
float TurnsOver = 1; // 0: its rows stay in their order
texture texDiffuse;

sampler2D picture = sampler_state {
    Texture = <texDiffuse>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};

struct Corner {
    float4 place : POSITION;
    float2 at : TEXCOORD0;
};

Corner Place(Corner corner) {
    corner.at.y = lerp(corner.at.y, 1 - corner.at.y, TurnsOver);
    corner.at += Texel * 0.5;
    return corner;
}

float4 Paint(float2 at : TEXCOORD0) : COLOR {
    float4 colour = tex2D(picture, at);
    float light = dot(colour.rgb, float3(0.3, 0.59, 0.11));
    float band = 0.5 + 0.5 * sin((at.y * ScanLines + Timer * 2) * 6.2832);
    float grain = frac(sin(dot(at + frac(Timer), float2(12.9898, 78.233))) * 43758.5453);
    float strength = 0.78 + 0.17 * band + 0.05 * grain;
    return float4(saturate(colour.rgb + light * fAdditionColor) * strength, colour.a * (0.9 + 0.1 * band));
}

technique Lines {
    pass {
        VertexShader = compile vs_2_0 Place();
        PixelShader = compile ps_2_0 Paint();
        ZEnable = false;
        ZWriteEnable = false;
        CullMode = None;
        FogEnable = false;
        AlphaTestEnable = false;
        AlphaBlendEnable = false;
    }
}
