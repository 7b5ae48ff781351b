// A picture over another one, as dense as the opacity says.
float2 HalfTexel;
float Opacity = 1;
int Blends = 1; // 0: it covers the other one
texture screen;

sampler2D picture = sampler_state {
    Texture = <screen>;
    MinFilter = Point;
    MagFilter = Point;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};

struct Corner {
    float4 place : POSITION;
    float2 at : TEXCOORD0;
};

Corner Place(Corner corner) {
    corner.at += HalfTexel;
    return corner;
}

float4 Paint(float2 at : TEXCOORD0) : COLOR {
    return float4(tex2D(picture, at).rgb, Opacity);
}

technique Copy {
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
