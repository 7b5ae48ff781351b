// The bars of cut scenes. The last number of a corner says how it moves with them.
float4 Color = { 0, 0, 0, 1 };
float fOffset = 0;

float4 Slide(float4 corner : POSITION) : POSITION {
    return float4(corner.x, corner.y + corner.w * fOffset, corner.z, 1);
}
float4 Paint() : COLOR { return Color; }

technique Bars {
    pass {
        VertexShader = compile vs_2_0 Slide();
        PixelShader = compile ps_2_0 Paint();
        ZEnable = false;
        ZWriteEnable = false;
        CullMode = None;
        AlphaBlendEnable = false;
    }
}
