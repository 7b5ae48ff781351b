// A picture over another one, bent: the red and green of "embm" say how far each place moves, the blue how light
// it is. What isn't bent itself, as the player's cabin, is not pulled into what is.
float2 HalfTexel;
float Opacity = 1;
int Blends = 1; // 0: it covers the other one
float4 Bending = { 1, 0, 0, 1 }; // what red moves, what green moves
float4 Light = { 1, 0, 0, 0 };   // times this, and this more
float4x4 embmTransform;          // of the coordinates of "embm"
texture screen;
texture embm;

sampler2D picture = sampler_state {
    Texture = <screen>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Mirror; // beyond its edge there would be nothing but stripes
    AddressV = Mirror;
};
sampler2D bend = sampler_state {
    Texture = <embm>;
    MinFilter = Point;
    MagFilter = Point;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};

struct Corner {
    float4 place : POSITION;
    float2 at : TEXCOORD0;
    float2 bendAt : TEXCOORD1;
};

Corner Place(float4 place : POSITION, float2 at : TEXCOORD0) {
    Corner corner;
    corner.place = place;
    corner.at = at + HalfTexel;
    corner.bendAt = corner.at.x * embmTransform[0].xy + corner.at.y * embmTransform[1].xy + embmTransform[2].xy;
    return corner;
}

float4 Paint(float2 at : TEXCOORD0, float2 bendAt : TEXCOORD1) : COLOR {
    float3 moved = tex2D(bend, bendAt).rgb;
    float2 by = (moved.r * Bending.xy + moved.g * Bending.zw) * 0.125;
    float2 there = tex2D(bend, bendAt + by).rg;
    by *= saturate(8 * (there.r + there.g));
    return float4(tex2D(picture, at + by).rgb * saturate(moved.b * Light.x + Light.y), Opacity);
}

technique Bent {
    pass {
        VertexShader = compile vs_2_0 Place();
        PixelShader = compile ps_2_0 Paint();
        ZEnable = false;
        ZWriteEnable = false;
        CullMode = None;
        FogEnable = false;
        AlphaTestEnable = false;
        AlphaBlendEnable = <Blends>;
        SrcBlend = SrcAlpha;
        DestBlend = InvSrcAlpha;
    }
}
