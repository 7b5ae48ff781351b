// A texture that moves up or down for ever: texts, waves and signals behind the menu's pages. It fades out at its
// upper and lower edge.
float4x4 MatAnimation; // the identity; one more element in its second row is the way to go
float4 MaterialEmissive = { 1, 1, 1, 1 };
float4 MaterialDiffuse = { 1, 1, 1, 1 };
texture Texture0;

sampler2D picture = sampler_state {
    Texture = <Texture0>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Wrap;
};

// The windows bring their own vertices, so the way is added here.
float4 Paint(float2 at : TEXCOORD0) : COLOR {
    float2 moved = float2(at.x, at.y + MatAnimation._23 + MatAnimation._24);
    float4 colour = tex2D(picture, moved) * float4(MaterialEmissive.rgb, MaterialDiffuse.a);
    colour.a *= saturate(5 * at.y) * saturate(5 - 5 * at.y);
    return colour;
}

technique Moving {
    pass {
        VertexShader = NULL;
        PixelShader = compile ps_2_0 Paint();
        AlphaBlendEnable = true;
        SrcBlend = SrcAlpha;
        DestBlend = InvSrcAlpha;
    }
}
