// The hot stream behind a nozzle, for the screen effect's distortion: red and green say how far the picture
// moves. The vertices' colours weaken it with the distance, and it has no edge.
float4x4 toScreen : WorldViewProjection;
float4x4 toEye : WorldView;
float Time;
float Intensity;
texture Texture;

sampler2D bend = sampler_state {
    Texture = <Texture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Wrap;
    AddressV = Wrap;
};

struct Corner {
    float4 place : POSITION;
    float4 strength : COLOR0;
    float2 at : TEXCOORD0;
};

Corner Place(Corner corner, float3 normal : NORMAL) {
    float3 upright = normalize(mul(float4(normal, 0), toEye).xyz);
    float facing = dot(upright, normalize(mul(corner.place, toEye).xyz));
    corner.place = mul(corner.place, toScreen);
    corner.strength *= facing * facing;
    corner.at.y -= Time * 24;
    return corner;
}

float4 Paint(float4 strength : COLOR0, float2 at : TEXCOORD0) : COLOR {
    return float4(tex2D(bend, at).rg, 1, 0.5 * strength.r * Intensity);
}

technique Bend {
    pass {
        VertexShader = compile vs_2_0 Place();
        PixelShader = compile ps_2_0 Paint();
        ZEnable = true;
        ZWriteEnable = false;
        CullMode = None;
        FogEnable = false;
        AlphaBlendEnable = true;
        SrcBlend = SrcAlpha;
        DestBlend = InvSrcAlpha;
        ColorWriteEnable = RED | GREEN;
    }
}
