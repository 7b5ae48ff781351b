// Pieces of explosions, which face the camera. Their thin edges are further on than their thick middle, so fire
// turns to smoke from outside. The colours are added, their alpha hides what is behind.
float4x4 toScreen : Projection;
float4 Places[50]; // before the eye, with their size
float4 Looks[50];  // how they are turned, how far they have burnt, their row of colours, and how much is seen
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

struct Point {
    float4 place : POSITION;
    float2 at : TEXCOORD0;
    float3 look : TEXCOORD1;
    float4 clear : COLOR0; // how much of it comes through the haze
};

Point Place(float4 corner : POSITION) {
    int piece = (int)corner.z;
    float4 place = Places[piece];
    float4 look = Looks[piece];
    float along = cos(look.x) * place.w;
    float across = sin(look.x) * place.w;
    // A cloud is as deep as it is wide: it stands before the hull on which it burns, but never before the near plane.
    float away = length(place.xyz);
    float nearer = min(max(1 - 0.5 * place.w / away, 12 / away), 1);
    float2 from = corner.xy - 0.5;
    place.xy += float2(from.x * along - from.y * across, from.x * across + from.y * along);

    Point result;
    result.clear = exp(-Haze.w * place.z);
    result.place = mul(float4(place.xyz * nearer, 1), toScreen);
    result.at = corner.xy;
    result.look = look.yzw;
    return result;
}

float4 Paint(float2 at : TEXCOORD0, float3 look : TEXCOORD1, float4 clear : COLOR0) : COLOR {
    float thick = tex2D(form, at).g;
    float4 colour = tex2D(colours, float2(look.x + 0.25 * (1 - thick), look.y)) * (thick * look.z);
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
