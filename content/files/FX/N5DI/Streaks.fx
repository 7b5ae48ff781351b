// Short lines of light. Each turns its breadth towards the camera.
float4x4 toEye : WorldView;
float4x4 toScreen : Projection;
float4 Starts[20]; // with the width
float4 Ways[20];   // from end to end, with the brightness
float4 Colour;
texture StreakTexture;

sampler2D picture = sampler_state {
    Texture = <StreakTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};

struct Corner {
    float4 place : POSITION;
    float3 at : TEXCOORD0; // with the brightness
};

Corner Place(float4 corner : POSITION) {
    int streak = (int)corner.z;
    float3 eye = mul(float4(Starts[streak].xyz + Ways[streak].xyz * corner.y, 1), toEye).xyz;
    float3 along = mul(float4(Ways[streak].xyz, 0), toEye).xyz;
    eye += normalize(cross(along, eye)) * (corner.x - 0.5) * Starts[streak].w;

    Corner seen;
    seen.place = mul(float4(eye, 1), toScreen);
    seen.at = float3(corner.xy, Ways[streak].w);
    return seen;
}

float4 Paint(float3 at : TEXCOORD0) : COLOR {
    return tex2D(picture, at.xy) * Colour * at.z;
}

technique Streaks {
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
