// What flies leaves a ribbon that turns towards the camera. Neighbours share the direction where they meet, so
// it doesn't break at a turn; far away it is never thinner than a pixel, only dimmer. Whoever looks along it isn't
// dazzled, nor whoever flies through it.
float4x4 toScreen : WorldViewProjection;
float4x4 projection : Projection;
float4x4 fromEye : WorldViewInverse;
float4 Position[100];  // the end of each segment, and how bright it is; the newest first
float4 Direction[100]; // from its start to its end, and how long the trail was before it
float4 Powers[25];     // how bright it is at its end
float PictureHeight;   // pixels
texture TraceTexture;

sampler2D light = sampler_state {
    Texture = <TraceTexture>;
    MinFilter = Linear;
    MagFilter = Linear;
    MipFilter = None;
    AddressU = Wrap;
    AddressV = Clamp;
};

struct Corner {
    float4 place : POSITION;
    float4 light : COLOR0;
    float2 at : TEXCOORD0;
};

Corner Place(float4 corner : POSITION, float2 at : TEXCOORD0, float2 number : TEXCOORD1) {
    int i = (int)number.x;
    int neighbour = clamp(i + (corner.x > 0.5 ? -1 : 1), 0, 99);
    float3 step = Direction[i].xyz;
    float3 middle = Position[i].xyz - (1 - corner.x) * step;
    float3 meeting = Position[neighbour].xyz - (corner.x > 0.5 ? 1 : 0) * Direction[neighbour].xyz;
    float3 way = normalize(step);
    if (dot(meeting - middle, meeting - middle) < 0.01 && neighbour != i)
        way += normalize(Direction[neighbour].xyz);

    float4 powers = Powers[i / 4];
    int part = i % 4;
    float end = part == 0 ? powers.x : part == 1 ? powers.y : part == 2 ? powers.z : powers.w;
    float power = lerp(Position[i].w, end, corner.x);

    float4 onScreen = mul(float4(middle, 1), toScreen);
    float width = 0.5 + 3 * sqrt(power);
    float pixel = 3 * abs(onScreen.w) / (PictureHeight * projection._22);
    float3 side = normalize(cross(way, fromEye[3].xyz - middle) + float3(0, 0.00001, 0));

    Corner result;
    result.place = mul(float4(middle + side * corner.y * max(width, pixel), 1), toScreen);
    float3 fromCamera = middle - fromEye[3].xyz;
    float distance = length(fromCamera);
    float along = dot(normalize(way), fromCamera / max(distance, 0.001));
    result.light = power * min(1, width / pixel) * sqrt(saturate(1 - along * along)) * saturate(distance / 80 - 0.3);
    result.at = at;
    return result;
}

float4 Paint(float4 brightness : COLOR0, float2 at : TEXCOORD0) : COLOR {
    return tex2D(light, at) * brightness.g;
}

technique Trace {
    pass {
        VertexShader = compile vs_2_0 Place();
        PixelShader = compile ps_2_0 Paint();
        ZEnable = true;
        ZWriteEnable = false;
        CullMode = None;
        FogEnable = false;
        AlphaBlendEnable = true;
        SrcBlend = One;
        DestBlend = One;
    }
}
