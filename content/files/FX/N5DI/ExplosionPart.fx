// A piece of an explosion. Its thin edges are further on than its thick middle, so fire turns to smoke from
// outside. The colours are added, their alpha hides what is behind.
float4x4 toScreen : WorldViewProjection;
float4x4 ColorTransform; // the third row: how far the piece has burnt, and its row of colours; the second: how
                         // much of it is seen
texture FormTexture;
texture ColorTexture;

sampler2D form = sampler_state {
    Texture = <FormTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};
sampler2D colours = sampler_state {
    Texture = <ColorTexture>;
    MinFilter = Point; // there are enough of them
    MagFilter = Point;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};

struct Corner {
    float4 place : POSITION;
    float2 at : TEXCOORD0;
};

Corner Place(Corner corner) {
    corner.place = mul(corner.place, toScreen);
    return corner;
}

float4 Paint(float2 at : TEXCOORD0) : COLOR {
    float thick = tex2D(form, at).g;
    return tex2D(colours, float2(ColorTransform._31 + 0.25 * (1 - thick), ColorTransform._32)) * (thick * ColorTransform._21);
}

technique Burning {
    pass {
        VertexShader = compile vs_2_0 Place();
        PixelShader = compile ps_2_0 Paint();
        ZEnable = true;
        ZWriteEnable = false;
        CullMode = None;
        FogEnable = false;
        AlphaBlendEnable = true;
        SrcBlend = One;
        DestBlend = InvSrcAlpha;
    }
}
