// The player's ship as the light sees it: white on black. vec0 and vec1 place it in the picture.
float4 vec0;
float4 vec1;
float4 vec2;

float4 Place(float4 position : POSITION) : POSITION {
    return float4(dot(position, vec0), dot(position, vec1), 0.5, 1);
}

float4 Paint() : COLOR {
    return float4(1, 1, 1, 1);
}

technique Shadow {
    pass {
        VertexShader = compile vs_2_0 Place();
        PixelShader = compile ps_2_0 Paint();
        AlphaBlendEnable = false;
        ZEnable = false;
        ZWriteEnable = false;
        CullMode = None;
    }
}
