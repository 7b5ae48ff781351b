// A hologram with the light around it.
float2 Texel;
texture texDiffuse;

sampler2D picture = sampler_state {
    Texture = <texDiffuse>;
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

Corner Place(Corner corner) {
    corner.at += Texel * 0.5;
    return corner;
}

float4 Paint(float2 at : TEXCOORD0) : COLOR {
    float2 far = Texel * 5;
    float4 colour = tex2D(picture, at);
    float4 around = (tex2D(picture, at + far) + tex2D(picture, at - far) +
                     tex2D(picture, at + float2(far.x, -far.y)) + tex2D(picture, at + float2(-far.x, far.y))) *
                    0.25;
    float halo = around.a * 0.45 * (1 - colour.a);
    float alpha = colour.a + halo;
    float3 shown = (colour.rgb * colour.a + around.rgb * halo) / max(alpha, 0.001);
    return float4(saturate(shown + around.rgb * 0.12), alpha);
}

technique Glow {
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
