// What glows around a whole ship: brightest where one looks along its surface. The textures lie over it as the
// camera sees it, turned into the direction of the stream.
float4x4 toScreen : WorldViewProjection;
float4x4 toEye : WorldView;
float4x4 ATransform; // from the camera to the coordinates of each texture
float4x4 FTransform;
float Opacity = 1;
float Cold;  // 1: blue instead of red
float Green; // 1: green instead
texture AlphaTexture; // where it glows: streaks along, from the bright side below upwards
texture FireTexture;

sampler2D veil = sampler_state {
    Texture = <AlphaTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Wrap;
    AddressV = Clamp;
};
sampler2D fire = sampler_state {
    Texture = <FireTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Wrap;
    AddressV = Wrap;
};

struct Point {
    float4 place : POSITION;
    float4 light : COLOR0;
    float2 veil : TEXCOORD0;
    float2 fire : TEXCOORD1;
};

Point Place(float4 place : POSITION, float3 normal : NORMAL) {
    Point result;
    float4 seen = mul(place, toEye);
    float facing = dot(normalize(mul(float4(normal, 0), toEye).xyz), normalize(seen.xyz));
    result.place = mul(place, toScreen);
    result.light = Opacity * (1 - 0.8 * facing * facing) * saturate(abs(facing) * 3);
    if (facing > 0)
        result.light *= 0.5; // seen through the near side
    result.veil = mul(seen, ATransform).xy;
    result.fire = mul(seen, FTransform).xy;
    return result;
}

float4 Paint(float4 light : COLOR0, float2 veilAt : TEXCOORD0, float2 fireAt : TEXCOORD1) : COLOR {
    float3 heat = tex2D(fire, fireAt).rgb;
    float3 glow = lerp(lerp(heat, heat.bgr, Cold), heat.brb, Green);
    return float4(glow * tex2D(veil, veilAt).g * light.g, 1);
}

technique Sheath {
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
