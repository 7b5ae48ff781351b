// The smoke behind a rocket: a ribbon that turns towards the camera, curls, and grows as it thins out.
// Neighbours share the direction where they meet, so it doesn't break at a turn.
float4x4 toScreen : WorldViewProjection;
float4x4 projection : Projection;
float4x4 fromEye : WorldViewInverse;
float4 Position[100];  // the end of each segment, and how bright it is; the newest first
float4 Direction[100]; // from its start to its end, and how long the trail was before it
float4 Powers[25];     // how bright it is at its end
float4x4 Rotation;     // about the way, as the smoke curls
float PictureHeight;   // pixels
texture TraceTexture;

sampler2D smoke = sampler_state {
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
    float width = 1 + 5 * (1 - power);
    float pixel = 3 * abs(onScreen.w) / (PictureHeight * projection._22);
    float3 side = normalize(cross(way, fromEye[3].xyz - middle) + float3(0, 0.00001, 0));
    float along = Direction[i].w + corner.x * length(step);
    middle += side * (1 - power) * (Rotation._22 * sin(along * 0.11) + Rotation._23 * cos(along * 0.07));

    Corner result;
    result.place = mul(float4(middle + side * corner.y * max(width, pixel), 1), toScreen);
    result.light = power * min(1, width / pixel);
    result.at = float2(along * 0.05, at.y);
    return result;
}

float4 Paint(float4 brightness : COLOR0, float2 at : TEXCOORD0) : COLOR {
    float4 colour = tex2D(smoke, at);
    return float4(colour.rgb, colour.a * brightness.g);
}

technique Smoke {
    pass {
        VertexShader = compile vs_2_0 Place();
        PixelShader = compile ps_2_0 Paint();
        ZEnable = true;
        ZWriteEnable = false;
        CullMode = None;
        FogEnable = false;
        AlphaBlendEnable = true;
        SrcBlend = SrcAlpha;
        DestBlend = InvSrcAlpha;
    }
}
