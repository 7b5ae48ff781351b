// A curtain of polar light: rays that run along it, coloured from its hem upwards.
float4x4 toScreen : WorldViewProjection;
float4x4 fromEye : WorldViewInverse;
float4 Horizontal; // tiles, and how far they have run
float VerticalTiles;
float Brightness;
texture HorizontalTexture; // the rays
texture VerticalTexture;   // the colours

sampler2D rays = sampler_state {
    Texture = <HorizontalTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Wrap;
    AddressV = Wrap;
};
sampler2D colours = sampler_state {
    Texture = <VerticalTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Wrap;
    AddressV = Clamp;
};

struct Point {
    float4 place : POSITION;
    float4 light : COLOR0;
    float2 ray : TEXCOORD0;
    float2 colour : TEXCOORD1;
};

Point Place(float4 place : POSITION, float3 ahead : NORMAL, float4 light : COLOR0, float2 at : TEXCOORD0) {
    Point result;
    result.place = mul(place, toScreen);
    // Where it turns back its light would end at once. There its rays seem to lie close together: those are faint.
    float apart = dot(normalize(place.xyz - fromEye[3].xyz), ahead);
    result.light = light * saturate(0.05 * apart * apart);
    result.ray = float2(at.x * Horizontal.x, Horizontal.y);
    result.colour = float2(at.x * VerticalTiles, at.y);
    return result;
}

float4 Paint(float4 light : COLOR0, float2 ray : TEXCOORD0, float2 colour : TEXCOORD1) : COLOR {
    return float4(tex2D(rays, ray).g * tex2D(colours, colour).rgb * (light.a * Brightness), 1);
}

technique Curtain {
    pass {
        VertexShader = compile vs_2_0 Place();
        PixelShader = compile ps_2_0 Paint();
        ZWriteEnable = false;
        CullMode = None;
        FogEnable = false;
        AlphaBlendEnable = true;
        SrcBlend = One;
        DestBlend = One;
    }
}
