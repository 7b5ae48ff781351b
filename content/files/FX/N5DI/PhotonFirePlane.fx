// The glow of nozzles, turned towards the camera.
float4x4 toEye : WorldView;
float4x4 toScreen : Projection;
float4 Places[24]; // three columns for each nozzle
float Intensity;
texture PlaneTexture;

sampler2D glow = sampler_state {
    Texture = <PlaneTexture>;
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

Corner Place(float4 place : POSITION, float2 at : TEXCOORD0, float2 number : TEXCOORD1) {
    int nozzle = (int)number.x * 3;
    float4 middle = float4(Places[nozzle].w, Places[nozzle + 1].w, Places[nozzle + 2].w, 1);
    float3 across = float3(Places[nozzle].x, Places[nozzle + 1].x, Places[nozzle + 2].x);
    float3 eye = mul(middle, toEye).xyz;
    eye.xy += place.xy * length(across);

    Corner corner;
    corner.place = mul(float4(eye, 1), toScreen);
    corner.at = at;
    return corner;
}

float4 Paint(float2 at : TEXCOORD0) : COLOR {
    return tex2D(glow, at) * Intensity;
}

technique Glow {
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
