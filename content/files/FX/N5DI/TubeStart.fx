// How a jump begins: what was seen last is drawn towards the middle, round and round, while a flash grows there.
// The power falls from 8 to 0.
float2 HalfTexel;
float power = 8;
texture screen;
texture flash;

sampler2D picture = sampler_state {
    Texture = <screen>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};
sampler2D light = sampler_state {
    Texture = <flash>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};

struct Corner {
    float4 place : POSITION;
    float2 away : TEXCOORD0; // from the middle, -0.5 to 0.5
    float2 drawn : TEXCOORD1;
    float2 flashAt : TEXCOORD2;
};

Corner Place(float4 place : POSITION, float2 at : TEXCOORD0) {
    Corner corner;
    float2 away = at - 0.5;
    float gone = 1 - power * 0.125;
    float turn = 0.05 + gone * 0.25;
    float nearer = 0.86 - gone * 0.3;
    corner.place = place;
    corner.away = away;
    corner.drawn = 0.5 + HalfTexel + nearer * (away + turn * float2(-away.y, away.x) * float2(0.75, 1.3333));
    corner.flashAt = 0.5 + away * float2(1.3333, 1) / (0.15 + 1.9 * gone * gone);
    return corner;
}

float4 Paint(float2 away : TEXCOORD0, float2 drawn : TEXCOORD1, float2 flashAt : TEXCOORD2) : COLOR {
    float gone = 1 - power * 0.125;
    float3 before = tex2D(picture, drawn).rgb * (1.25 - gone * 0.45);
    float3 shine = tex2D(light, flashAt).rgb * saturate(power * 0.6) * (0.35 + gone);
    return float4(before + shine, 1);
}

technique Start {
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
