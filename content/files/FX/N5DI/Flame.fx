// The tongues of a fire, turned towards the camera. Each sways by itself.
float4x4 toScreen : WorldViewProjection;
float4 Position[40];
float4 Scale[40];    // width, length, nothing, density
float4 Direction;
float4x4 orientation; // across the camera's view, along the flame, away from the camera
float Wind;           // across
float Time;
texture FlameTexture1; // colours
texture FlameTexture2; // streams
texture AlphaTexture;  // the form of a tongue, and in the alpha its hot part

sampler2D colours = sampler_state {
    Texture = <FlameTexture1>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Wrap;
    AddressV = Wrap;
};
sampler2D streams = sampler_state {
    Texture = <FlameTexture2>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Wrap;
    AddressV = Wrap;
};
sampler2D form = sampler_state {
    Texture = <AlphaTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};

struct Corner {
    float4 place : POSITION;
    float4 light : COLOR0;
    float2 at : TEXCOORD0;
    float2 run : TEXCOORD1;
};

Corner Place(float4 corner : POSITION, float2 at : TEXCOORD0, float2 number : TEXCOORD1) {
    int tongue = (int)number.x;
    float4 scale = Scale[tongue];
    float phase = number.x * 2.4;
    float sway = sin(Time * 14 + corner.y * 4 + phase) * 0.1 * scale.x + Wind * scale.y * 0.5 * corner.y;
    float flicker = 0.8 + 0.2 * sin(Time * 23 + phase * 3);

    Corner result;
    float3 place = Position[tongue].xyz + Direction.xyz * (corner.y * scale.y * flicker) +
                   orientation[0].xyz * (corner.x * scale.x * 0.3 + sway * corner.y);
    result.place = mul(float4(place, 1), toScreen);
    result.light = scale.w;
    result.at = at;
    result.run = float2(at.x * 0.7 + phase, at.y * 0.8 + Time * 3 + phase);
    return result;
}

float4 Paint(float4 light : COLOR0, float2 at : TEXCOORD0, float2 run : TEXCOORD1) : COLOR {
    float2 shape = tex2D(form, at).ga;
    float3 fire = tex2D(colours, run).rgb * tex2D(streams, run * 1.7).g;
    return float4((fire * shape.x + float3(0.35, 0.22, 0.08) * shape.y) * light.g * 0.5, 1);
}

technique Flame {
    pass {
        VertexShader = compile vs_2_0 Place();
        PixelShader = compile ps_2_0 Paint();
        ZEnable = true;
        ZWriteEnable = false;
        CullMode = None;
        FogEnable = false;
        AlphaBlendEnable = true;
        SrcBlend = One;
        DestBlend = One;
    }
}
