// Instruments that hang in the air: pictures in a light of their own, behind fine lines, with a halo round what is
// bright. A picture without smaller versions has no halo.
float4x4 toScreen : WorldViewProjection;
float4 Light = { 1, 1, 1, 1 };
float3 Cell = { 0, 0, 1 }; // the part of the picture: its lower left corner and its size
float4 Lines;              // how strong, how many over the screen, where they begin, how strong the halo
float HasPicture;
int Behind = 6;            // how much is seen of what is behind: one less its alpha, or 2: all of it
texture Picture;

sampler2D picture = sampler_state {
    Texture = <Picture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = Linear;
    AddressU = Clamp;
    AddressV = Clamp;
};

// Without a halo: the ball of a radar, whose parts are large and lie over each other.
sampler2D plainPicture = sampler_state {
    Texture = <Picture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = Point;
    AddressU = Clamp;
    AddressV = Clamp;
};

struct Corner {
    float4 place : POSITION;
    float2 at : TEXCOORD0;
    float2 onScreen : TEXCOORD1;
};

Corner Place(float4 place : POSITION, float2 at : TEXCOORD0) {
    Corner corner;
    corner.place = mul(place, toScreen);
    corner.at = at * Cell.z + Cell.xy;
    corner.onScreen = corner.place.yw;
    return corner;
}

float4 Shine(float4 colour, float2 onScreen) {
    float wave = abs(frac(onScreen.x / onScreen.y * Lines.y + Lines.z) * 2 - 1);
    return colour * Light * float4(1, 1, 1, 1 - Lines.x * wave);
}

float4 Paint(float2 at : TEXCOORD0, float2 onScreen : TEXCOORD1) : COLOR {
    return Shine(lerp(float4(1, 1, 1, 1), tex2D(plainPicture, at), HasPicture), onScreen);
}

float4 PaintWithHalo(float2 at : TEXCOORD0, float2 onScreen : TEXCOORD1) : COLOR {
    float4 colour = tex2D(picture, at);
    colour.a = max(colour.a, tex2Dbias(picture, float4(at, 0, 3)).a * Lines.w);
    return Shine(colour, onScreen);
}

technique Plain {
    pass {
        VertexShader = compile vs_2_0 Place();
        PixelShader = compile ps_2_0 Paint();
        ZWriteEnable = false;
        CullMode = None;
        FogEnable = false;
        AlphaTestEnable = false;
        AlphaBlendEnable = true;
        SrcBlend = SrcAlpha;
        DestBlend = <Behind>;
    }
}

technique Halo {
    pass {
        VertexShader = compile vs_2_0 Place();
        PixelShader = compile ps_2_0 PaintWithHalo();
        ZWriteEnable = false;
        CullMode = None;
        FogEnable = false;
        AlphaTestEnable = false;
        AlphaBlendEnable = true;
        SrcBlend = SrcAlpha;
        DestBlend = <Behind>;
    }
}
