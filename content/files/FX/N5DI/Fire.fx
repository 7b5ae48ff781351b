// A fire of points. Each has its place and its age; thick parts of its picture are younger than thin ones, so
// fire turns to smoke from outside.
float4x4 toScreen : WorldViewProjection;
float4x4 projection : Projection;
float4 Particles[90];
float4 Forms[90];    // the cosine and sine by which each one's picture is turned, and its size in metres
float PictureHeight; // pixels
float4 Haze;         // its colour, and how much a metre of it hides
texture Texture;
texture ColorTexture; // from birth to end; the colours are added, their alpha hides what is behind

sampler2D form = sampler_state {
    Texture = <Texture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};
sampler2D colours = sampler_state {
    Texture = <ColorTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};

struct Point {
    float4 place : POSITION;
    float4 age : COLOR0; // and how much of it is seen: it comes up softly; blue is what comes through the haze
    float4 turn : COLOR1; // from 0 to 1, as all colours
    float size : PSIZE;
};

Point Place(float2 number : TEXCOORD0) {
    float4 particle = Particles[(int)number.x];
    Point result;
    result.place = mul(float4(particle.xyz, 1), toScreen);
    float4 form = Forms[(int)number.x];
    result.size = max(1, form.z * PictureHeight * projection._22 / 2 / max(result.place.w, 0.1));
    result.age = float4(particle.w, saturate(0.2 + 5 * particle.w), exp(-Haze.w * result.place.w), 0);
    result.turn = form * 0.5 + 0.5;
    return result;
}

float4 Paint(float thick, float4 age) {
    float4 colour = tex2D(colours, float2(age.r + 0.2 * (1 - thick), 0.5)) * (0.7 * thick * age.g);
    return float4(lerp(Haze.rgb * colour.a, colour.rgb, age.b), colour.a);
}

float4 PaintFire(float4 age : COLOR0, float2 at : TEXCOORD0) : COLOR { return Paint(tex2D(form, at).g, age); }
float4 PaintSmoke(float4 age : COLOR0, float4 turn : COLOR1, float2 at : TEXCOORD0) : COLOR {
    float2 way = turn.rg * 2 - 1, from = at - 0.5;
    float2 turned = float2(from.x * way.x - from.y * way.y, from.x * way.y + from.y * way.x) + 0.5;
    return Paint(tex2D(form, turned).a, age);
}

technique Fire {
    pass {
        VertexShader = compile vs_2_0 Place();
        PixelShader = compile ps_2_0 PaintFire();
        PointSpriteEnable = true;
        PointSize_Min = 1;
        PointSize_Max = 256;
        ZEnable = true;
        ZWriteEnable = false;
        FogEnable = false;
        AlphaBlendEnable = true;
        SrcBlend = One;
        DestBlend = InvSrcAlpha;
    }
}

// Its shape is the alpha of its picture, turned another way for each puff.
technique Smoke {
    pass {
        VertexShader = compile vs_2_0 Place();
        PixelShader = compile ps_2_0 PaintSmoke();
        PointSpriteEnable = true;
        PointSize_Min = 1;
        PointSize_Max = 256;
        ZEnable = true;
        ZWriteEnable = false;
        FogEnable = false;
        AlphaBlendEnable = true;
        SrcBlend = One;
        DestBlend = InvSrcAlpha;
    }
}
