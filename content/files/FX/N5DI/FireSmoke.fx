// The smoke of a fire. Each puff has its place, how thick it is (0 to 256) and, behind the point of the same
// number, its age. It grows and thins out.
float4x4 toScreen : WorldViewProjection;
float4x4 projection : Projection;
float4 Particles[200];
float SparkleSize;   // 5000 for each metre
float PictureHeight; // pixels
texture SparkleTexture;

sampler2D puff = sampler_state {
    Texture = <SparkleTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};

struct Point {
    float4 place : POSITION;
    float4 density : COLOR0;
    float size : PSIZE;
};

Point Place(float2 number : TEXCOORD0) {
    float4 particle = Particles[(int)number.x];
    float thick = floor(particle.w) / 256, age = frac(particle.w);
    Point result;
    result.place = mul(float4(particle.xyz, 1), toScreen);
    float metres = SparkleSize / 5000 * (0.35 + 0.65 * age);
    result.size = max(1, metres * PictureHeight * projection._22 / 2 / max(result.place.w, 0.1));
    result.density = 0.7 * thick * (1 - age) * saturate(age * 8);
    return result;
}

float4 Paint(float4 density : COLOR0, float2 at : TEXCOORD0) : COLOR {
    float4 smoke = tex2D(puff, at);
    return float4(smoke.rgb, smoke.a * density.g);
}

technique Smoke {
    pass {
        VertexShader = compile vs_2_0 Place();
        PixelShader = compile ps_2_0 Paint();
        PointSpriteEnable = true;
        PointSize_Min = 1;
        PointSize_Max = 256;
        ZEnable = true;
        ZWriteEnable = false;
        AlphaBlendEnable = true;
        SrcBlend = SrcAlpha;
        DestBlend = InvSrcAlpha;
    }
}
