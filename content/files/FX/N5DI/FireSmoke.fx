// The smoke of a fire. Each puff has its place and its age from 0 to 1; it grows and thins out.
float4x4 toScreen : WorldViewProjection;
float4x4 projection : Projection;
float4 Particles[200];
float SparkleSize;   // 5000 for each metre
float PictureHeight; // pixels
float4 Eye;          // and 1 behind a ship, whose smoke is thin for those who look along it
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
    Point result;
    result.place = mul(float4(particle.xyz, 1), toScreen);
    float metres = SparkleSize / 5000 * (0.35 + 0.65 * particle.w);
    result.size = max(1, metres * PictureHeight * projection._22 / 2 / max(result.place.w, 0.1));
    float along = Eye.w * dot(normalize(particle.xyz), normalize(Eye.xyz - particle.xyz));
    float thick = 1 - along * along;
    if (thick < 0.03)
        result.size = 1;
    result.density = 0.7 * thick * (1 - particle.w) * saturate(particle.w * 60);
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
