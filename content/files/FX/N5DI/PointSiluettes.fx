// What is too far away to be seen as more than a point.
float4x4 toScreen : WorldViewProjection;
float4 Particles[64];
float SparkleSize; // pixels

struct Point {
    float4 place : POSITION;
    float size : PSIZE;
};

Point Place(float2 number : TEXCOORD0) {
    Point result;
    result.place = mul(float4(Particles[(int)number.x].xyz, 1), toScreen);
    result.size = SparkleSize;
    return result;
}

float4 Paint(float2 at : TEXCOORD0) : COLOR {
    return float4(1, 1, 1, saturate(1.5 - 2.5 * length(at - 0.5)));
}

technique Points {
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
        SrcBlend = SrcAlpha;
        DestBlend = InvSrcAlpha;
    }
}
