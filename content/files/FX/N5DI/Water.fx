// The sea: waves from two layers of bumps that cross each other, the sky in it, and the glitter of the sun. The
// vertices cover the picture; each moves to the water that is seen there, or to the horizon.
float4x4 toScreen : WorldViewProjection;
float4 ViewPosition;
float4 Ahead, Across, Up; // the camera's view, to the edges of the picture
float Farthest;           // metres
float Fade;               // 1: it goes little by little up to there
float Bend;               // how deep it sinks by the square of the distance, as a planet's sea does
float Time;               // seconds
float4 Color0;            // shallow
float4 Color1;            // deep
float4 SunDirection;      // towards it
float4 SkyAway;           // how light the sky is against a day's, beside the sun
float4 SkySunward;        // and towards it
float fOpacity;
float fIntencity;
float fSunIntencity;
texture TextureEMBM;       // red and green: how the water leans
texture TextureReflection; // the sky from the horizon below upwards
texture TextureSun;        // the sun's light from far beside it, on the left, to its middle

sampler2D waves = sampler_state {
    Texture = <TextureEMBM>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Wrap;
    AddressV = Wrap;
};
sampler2D sky = sampler_state {
    Texture = <TextureReflection>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Wrap;
    AddressV = Clamp;
};
sampler2D sun = sampler_state {
    Texture = <TextureSun>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Clamp;
    AddressV = Clamp;
};

struct Point {
    float4 place : POSITION;
    float3 way : TEXCOORD0; // from the camera
    float4 waves : TEXCOORD1;
    float3 sky : TEXCOORD2; // how light it is there
};

Point Place(float2 at : TEXCOORD0) {
    float3 ray = Ahead.xyz + Across.xyz * (2.2 * at.x - 1.1) + Up.xyz * (1.1 - 2.2 * at.y);
    float height = ViewPosition.z;
    float reach = -height / (abs(ray.z) < 0.00001 ? 0.00001 : ray.z);
    float level = length(ray.xy);
    if (reach <= 0 || reach * level > Farthest)
        reach = Farthest / max(level, 0.00001);
    float3 way = float3(ray.xy * reach, -height - Bend * reach * reach * level * level);

    Point result;
    result.place = mul(float4(ViewPosition.xyz + way, 1), toScreen);
    result.way = way;
    float2 on = ViewPosition.xy + way.xy;
    result.waves = float4(on * 0.02 + Time * float2(0.031, 0.017), on * 0.00625 - Time * float2(0.006, 0.011));
    float sunward = saturate(dot(normalize(way), SunDirection.xyz));
    sunward *= sunward;
    result.sky = lerp(SkyAway.rgb, SkySunward.rgb, sunward * sunward);
    return result;
}

float4 Paint(float3 way : TEXCOORD0, float4 at : TEXCOORD1, float3 skyLight : TEXCOORD2) : COLOR {
    float distance = length(way);
    float2 lean = tex2D(waves, at.xy).rg + tex2D(waves, at.zw).rg - 1;
    lean *= 0.35 * saturate(200 / distance); // far waves are too small to be told apart
    float3 seen = way / distance;
    float grazing = 1 - saturate(abs(seen.z) + dot(lean, seen.xy) * 0.5);
    float mirrored = 0.04 + 0.9 * grazing * grazing * grazing * grazing;
    float3 back = float3(seen.xy - 2 * lean * seen.z, abs(seen.z) + 0.1 * lean.x);
    float3 reflected = tex2D(sky, float2(back.x * 0.3, back.z)).rgb;
    float3 water = lerp(Color1.rgb, Color0.rgb, saturate(0.5 + 2 * lean.y));
    // How far the water leans from where it would mirror the sun. A low sun draws a way up to the horizon.
    float3 between = SunDirection.xyz - seen;
    float beside = length(between.xy / (max(between.z, 0) + 0.15) - lean);
    float3 low = float3(1, 0.52, 0.28); // the colour of a low sun
    float3 glitter = tex2D(sun, float2(saturate(1 - beside * (0.8 + 1.2 * saturate(200 / distance))), 0.5)).rgb * fSunIntencity;
    glitter *= lerp(low, float3(1, 1, 1), saturate(SunDirection.z * 3));
    float near = saturate(1 - distance / Farthest);
    float there = fOpacity * lerp(1, near * near, Fade);
    return float4(lerp(water * fIntencity, reflected * skyLight, mirrored) + glitter, there);
}

technique Sea {
    pass {
        VertexShader = compile vs_2_0 Place();
        PixelShader = compile ps_2_0 Paint();
        ZEnable = true;
        CullMode = None;
        AlphaBlendEnable = true;
        SrcBlend = SrcAlpha;
        DestBlend = InvSrcAlpha;
    }
}
