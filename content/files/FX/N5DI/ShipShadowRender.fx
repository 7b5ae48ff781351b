// Darkens an object where the picture of the player's ship falls on it. vec0 and vec1 lead into the picture; vec2 is
// the way of the light, 0.5 at the ship: what lies before it gets no shadow.
float4x4 toScreen : WorldViewProjection;
float4 vec0;
float4 vec1;
float4 vec2;
float fStrength;
texture texture0;

sampler2D picture = sampler_state {
    Texture = <texture0>;
    MinFilter = Linear;
    MagFilter = Linear;
    AddressU = Clamp;
    AddressV = Clamp;
};

struct Vertex {
    float4 position : POSITION;
    float3 at : TEXCOORD0;
};

Vertex Place(float4 position : POSITION) {
    Vertex v;
    v.position = mul(position, toScreen);
    v.at = float3(0.5 + 0.5 * dot(position, vec0), 0.5 - 0.5 * dot(position, vec1), dot(position, vec2));
    return v;
}

float4 Darken(float3 at : TEXCOORD0) : COLOR {
    float2 edge = abs(at.xy - 0.5);
    float inside = step(max(edge.x, edge.y), 0.5) * step(0.5, at.z);
    return float4(0, 0, 0, tex2D(picture, at.xy).r * fStrength * inside);
}

technique Shadow {
    pass {
        VertexShader = compile vs_2_0 Place();
        PixelShader = compile ps_2_0 Darken();
        AlphaBlendEnable = true;
        SrcBlend = SrcAlpha;
        DestBlend = InvSrcAlpha;
        ZWriteEnable = false;
        ZFunc = LessEqual;
        DepthBias = -0.00001;
    }
}
