// The walls between two stars, and clouds that drift nearer by. Both run towards the camera, out of a light.
float4x4 toScreen : WorldViewProjection;
float4 flown;      // how far the walls and the clouds have run, and how far both have turned
float opacity = 1; // of the walls
texture wall;
texture clouds;

sampler2D walls = sampler_state {
    Texture = <wall>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = Linear;
    AddressU = Wrap;
    AddressV = Wrap;
};
sampler2D drift = sampler_state {
    Texture = <clouds>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = Linear;
    AddressU = Wrap;
    AddressV = Wrap;
};

struct Corner {
    float4 place : POSITION;
    float2 at : TEXCOORD0;
    float2 far : TEXCOORD1;
};

Corner PlaceWall(float4 place : POSITION, float2 at : TEXCOORD0) {
    Corner corner;
    corner.place = mul(place, toScreen);
    corner.at = at + flown.xz;
    corner.far = float2(saturate(place.z * 0.07), 0);
    return corner;
}

Corner PlaceClouds(float4 place : POSITION, float2 at : TEXCOORD0) {
    Corner corner;
    corner.place = mul(float4(place.xy * 0.7, place.zw), toScreen);
    corner.at = at + flown.yz;
    corner.far = float2(saturate(place.z * 0.07), 0);
    return corner;
}

float4 PaintWall(float2 at : TEXCOORD0, float2 far : TEXCOORD1) : COLOR {
    float glow = far.x * far.x * far.x;
    float3 light = tex2D(walls, at).rgb * (0.55 + 0.9 * far.x) + glow * float3(0.5, 0.72, 1);
    return float4(light, opacity);
}

float4 PaintClouds(float2 at : TEXCOORD0, float2 far : TEXCOORD1) : COLOR {
    return float4(tex2D(drift, at).rgb * (opacity * (1 - 0.6 * far.x)), 1);
}

technique Tunnel {
    pass {
        VertexShader = compile vs_2_0 PlaceWall();
        PixelShader = compile ps_2_0 PaintWall();
        ZEnable = false;
        ZWriteEnable = false;
        CullMode = None;
        FogEnable = false;
        AlphaBlendEnable = true;
        SrcBlend = SrcAlpha;
        DestBlend = InvSrcAlpha;
    }
    pass {
        VertexShader = compile vs_2_0 PlaceClouds();
        PixelShader = compile ps_2_0 PaintClouds();
        ZEnable = false;
        ZWriteEnable = false;
        CullMode = None;
        FogEnable = false;
        AlphaBlendEnable = true;
        SrcBlend = One;
        DestBlend = One;
    }
}
