// The end of a game: one colour over the whole picture.
float4 Color = { 0, 0, 0, 0 };

float4 Stay(float4 place : POSITION) : POSITION { return place; }
float4 Paint() : COLOR { return Color; }

technique Cover {
    pass {
        VertexShader = compile vs_2_0 Stay();
        PixelShader = compile ps_2_0 Paint();
        ZEnable = false;
        ZWriteEnable = false;
        CullMode = None;
        AlphaBlendEnable = true;
        SrcBlend = SrcAlpha;
        DestBlend = InvSrcAlpha;
    }
}
