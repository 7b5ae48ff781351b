// Beams of light that stand on the ground, paler the farther away they are. Each turns its breadth towards the camera.
float4x4 toEye : WorldView;
float4x4 toScreen : Projection;
float4 Position[200]; // of their feet
texture LightTexture;

sampler2D picture = sampler_state {
    Texture = <LightTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};

struct Corner {
    float4 place : POSITION;
    float2 at : TEXCOORD0;
    float light : TEXCOORD1;
};

Corner Place(float4 corner : POSITION, float2 at : TEXCOORD0) {
    int beam = (int)corner.z;
    float3 eye = mul(float4(Position[beam].xyz + float3(0, 0, corner.y), 1), toEye).xyz;
    float3 up = mul(float4(0, 0, 1, 0), toEye).xyz;
    eye += normalize(cross(up, eye)) * corner.x;

    Corner seen;
    seen.place = mul(float4(eye, 1), toScreen);
    seen.at = at;
    seen.light = exp(-length(eye) / 4000); // metres
    return seen;
}

float4 Paint(float2 at : TEXCOORD0, float light : TEXCOORD1) : COLOR {
    return tex2D(picture, at) * light;
}

technique Beams {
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
