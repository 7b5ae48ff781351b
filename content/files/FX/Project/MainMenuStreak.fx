// The rails beside the menu's pages, with a wave of light running over them.
float4x4 MatAnimation; // the identity, but for the wave's way
texture Texture0;
texture Texture1;

sampler2D rail = sampler_state {
    Texture = <Texture0>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};
sampler2D wave = sampler_state {
    Texture = <Texture1>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp; // it comes once and is gone
};

float4 Paint(float2 railAt : TEXCOORD0, float2 waveAt : TEXCOORD1) : COLOR {
    float4 metal = tex2D(rail, railAt), light = tex2D(wave, float2(waveAt.x, waveAt.y + MatAnimation._23));
    return float4(lerp(metal.rgb, light.rgb, light.a), metal.a * (0.45 + light.a));
}

technique Running {
    pass {
        VertexShader = NULL;
        PixelShader = compile ps_2_0 Paint();
        AlphaBlendEnable = true;
        SrcBlend = SrcAlpha;
        DestBlend = InvSrcAlpha;
    }
}
