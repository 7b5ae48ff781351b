#pragma once

class IDirect3DTexture9;

// The way between two star systems.
class TubeEffect {
public:
    virtual ~TubeEffect() = default;

    virtual void Update() = 0;
    virtual void Draw() = 0;
    virtual IDirect3DTexture9* GetDistortion() = 0;
    virtual void UpdateScreenEffect() = 0; // hands its distortion to the screen effect
};
