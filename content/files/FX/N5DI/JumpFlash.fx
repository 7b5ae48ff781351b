// A round cloud of light with a ring in it, which spreads while the look's first number falls from 5 to 1.
float4x4 toScreen : WorldViewProjection;
float4 look;   // how small the ring is; the clouds drift by the others
float4 colour; // and in its alpha a white light in the middle
texture pattern; // blue: clouds; alpha: the ring

sampler2D read = sampler_state {
    Texture = <pattern>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Wrap;
    AddressV = Wrap;
};

struct Point {
    float4 place : POSITION;
    float2 away : TEXCOORD0; // -1 to 1
    float2 first : TEXCOORD1;
    float2 second : TEXCOORD2;
};

Point Place(float4 place : POSITION) {
    Point result;
    result.place = mul(place, toScreen);
    result.away = place.xy;
    result.first = place.xy * 0.7 + look.yz;
    result.second = place.xy * 0.5 - look.yw * 1.3;
    return result;
}

float4 Paint(float2 away : TEXCOORD0, float2 first : TEXCOORD1, float2 second : TEXCOORD2) : COLOR {
    float2 inRing = clamp(away * look.x * 0.5, -0.5, 0.5) + 0.5;
    float ring = tex2D(read, inRing).a;
    float clouds = tex2D(read, first).b * tex2D(read, second).b;
    float edge = saturate(1.25 - 1.25 * dot(away, away));
    float light = (ring * (0.35 + 1.8 * clouds) + 0.9 * clouds * edge) * edge;
    float soft = saturate(1 - dot(away, away));
    float middle = soft * soft * soft * colour.a;
    return float4(colour.rgb * light * 1.6 + middle, 1);
}

technique Cloud {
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
