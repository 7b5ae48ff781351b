// A piece of an explosion. Its thin edges are further on than its thick middle, so fire turns to smoke from
// outside. The colours are added, their alpha hides what is behind.
float4x4 toScreen : WorldViewProjection;
float4x4 ColorTransform; // the third row: how far the piece has burnt, and its row of colours; the second: how
                         // much of it is seen
float4 Haze;             // its colour, and how much a metre of it hides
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
struct Point {
    float4 place : POSITION;
    float2 at : TEXCOORD0;
    float4 clear : COLOR0; // how much of it comes through the haze
};

Point Place(Corner corner) {
    Point result;
    result.place = mul(corner.place, toScreen);
    result.at = corner.at;
    result.clear = exp(-Haze.w * result.place.w);
    return result;
}

float4 Paint(float2 at : TEXCOORD0, float4 clear : COLOR0) : COLOR {
    float thick = tex2D(form, at).g;
    float4 colour = tex2D(colours, float2(ColorTransform._31 + 0.25 * (1 - thick), ColorTransform._32)) * (thick * ColorTransform._21);
    return float4(lerp(Haze.rgb * colour.a, colour.rgb, clear.r), colour.a);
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
