// The plate of light where a ship enters a field. It turns from frame to frame.
float4x4 toScreen : WorldViewProjection;
float Turn; // radians
texture tex0;

sampler2D plate = sampler_state {
    Texture = <tex0>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};

struct Corner {
    float4 place : POSITION;
    float2 at : TEXCOORD0;
};

Corner Place(Corner corner) {
    corner.place = mul(corner.place, toScreen);
    float2 away = corner.at - 0.5;
    corner.at = float2(away.x * cos(Turn) - away.y * sin(Turn), away.x * sin(Turn) + away.y * cos(Turn)) + 0.5;
    return corner;
}

float4 Paint(float2 at : TEXCOORD0) : COLOR {
    return tex2D(plate, at);
}

technique Plate {
    pass {
        VertexShader = compile vs_2_0 Place();
        PixelShader = compile ps_2_0 Paint();
        ZWriteEnable = false;
        CullMode = None;
        FogEnable = false;
        AlphaBlendEnable = true;
        SrcBlend = One;
        DestBlend = One;
    }
}
