// Sparks. Each has its place and its age from 0 to 1.
float4x4 toScreen : WorldViewProjection;
float4x4 projection : Projection;
float4 Particles[200];
float SparkleSize;   // 10 for each metre
float PictureHeight; // pixels
texture SparkleTexture;

sampler2D spark = sampler_state {
    Texture = <SparkleTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};

struct Point {
    float4 place : POSITION;
    float4 light : COLOR0;
    float size : PSIZE;
};

Point Place(float2 number : TEXCOORD0) {
    float4 particle = Particles[(int)number.x];
    Point result;
    result.place = mul(float4(particle.xyz, 1), toScreen);
    float size = SparkleSize / 10 * PictureHeight * projection._22 / 2 / max(result.place.w, 0.1);
    result.size = max(size, 1.5);
    result.light = (1 - particle.w) * min(1, size / 1.5);
    return result;
}

float4 Paint(float4 light : COLOR0, float2 at : TEXCOORD0) : COLOR {
    return tex2D(spark, at) * light.g;
}

technique Sparks {
    pass {
        VertexShader = compile vs_2_0 Place();
        PixelShader = compile ps_2_0 Paint();
        PointSpriteEnable = true;
        PointSize_Min = 1;
        PointSize_Max = 64;
        ZEnable = true;
        ZWriteEnable = false;
        FogEnable = false;
        AlphaBlendEnable = true;
        SrcBlend = One;
        DestBlend = One;
    }
}
