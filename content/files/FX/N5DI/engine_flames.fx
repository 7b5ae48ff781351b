// The flames of engines: four planes that cross in the flame's axis. Each shows as much as it faces the camera,
// so together they look round, and from behind they give way to the nozzle's glow.
float4x4 toScreen : WorldViewProjection;
float4x4 toEye : WorldView;
float4 Places[24]; // three columns for each flame
float Time;        // how far the streams have run, 0 to 1
float Intensity;
float Transparency = 1;
texture ColorTexture;
texture ColorTexture2;
texture AlphaTexture; // the flame's shape, and in the alpha its white core

sampler2D stream = sampler_state {
    Texture = <ColorTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Wrap;
    AddressV = Wrap;
};
sampler2D shape = sampler_state {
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
    float2 stream : TEXCOORD1;
};

float3 PlaceInModel(float4 place, int flame) {
    return float3(dot(place, Places[flame]), dot(place, Places[flame + 1]), dot(place, Places[flame + 2]));
}

Corner Place(float4 place : POSITION, float2 at : TEXCOORD0, float2 number : TEXCOORD1) {
    int flame = (int)number.x * 3;
    float4 inModel = float4(PlaceInModel(place, flame), 1);
    float3 upright = PlaceInModel(float4(-place.y, place.x, 0, 0), flame);
    float3 fromEye = mul(inModel, toEye).xyz;
    float facing = dot(normalize(mul(float4(upright, 0), toEye).xyz), normalize(fromEye));

    Corner corner;
    corner.place = mul(inModel, toScreen);
    corner.light = saturate(Intensity) * saturate(Transparency) * abs(facing) * (0.4 + 0.4 * abs(facing));
    corner.at = at;
    corner.stream = float2(at.x, at.y - Time * 24);
    return corner;
}

float4 Paint(float4 light : COLOR0, float2 at : TEXCOORD0, float2 run : TEXCOORD1) : COLOR {
    float4 flame = tex2D(shape, at);
    return float4((tex2D(stream, run).rgb * flame.g + flame.a) * light.g, 1);
}

technique Flames {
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
