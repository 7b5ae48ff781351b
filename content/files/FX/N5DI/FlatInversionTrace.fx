// The light behind engines as points. The last number of each holds two: 256 times its power, and in the
// fraction a tenth of its age in seconds.
float4x4 toScreen : WorldViewProjection;
float4x4 projection : Projection;
float4 Particles[200];
float SparkleSize;   // 180 for each metre
float PictureHeight; // pixels
texture BillboardTexture;

sampler2D light = sampler_state {
    Texture = <BillboardTexture>;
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
    float power = floor(particle.w) / 256;
    float spread = 1 + frac(particle.w); // as they part
    float metres = SparkleSize / 180 * (1.2 + 0.5 * power) * spread;

    Point result;
    result.place = mul(float4(particle.xyz, 1), toScreen);
    float size = metres * PictureHeight * projection._22 / 2 / max(result.place.w, 0.1);
    result.size = max(size, 1);
    // Whoever flies through it isn't dazzled.
    result.light = 0.24 * power / spread * min(size, 1) * saturate(result.place.w / 100 - 0.4);
    return result;
}

float4 Paint(float4 brightness : COLOR0, float2 at : TEXCOORD0) : COLOR {
    return tex2D(light, at) * brightness.g;
}

technique Trace {
    pass {
        VertexShader = compile vs_2_0 Place();
        PixelShader = compile ps_2_0 Paint();
        PointSpriteEnable = true;
        PointSize_Min = 1;
        PointSize_Max = 256;
        ZEnable = true;
        ZWriteEnable = false;
        FogEnable = false;
        AlphaBlendEnable = true;
        SrcBlend = One;
        DestBlend = One;
    }
}
