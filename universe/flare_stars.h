#pragma once

#include "engine/render/shader_pair.h"
#include "engine/render/static_buffers.h"
#include "universe/light_drawing.h"

#include <string>
#include <vector>

// The lights of the sky, which never change: they lie in buffers of their own.
class FlareStars {
public:
    // Their shaders stand beside the effects, they themselves in a section of their own.
    void Read(const std::string& path, const char* effectSection, const char* starSection,
              const std::vector<FlareEffect>& effects);

    bool IsAnyInPicture(const Register* toScreen) const;

    // The vertex shaders' registers are set. A later test in the same frame finds what is hidden by now.
    void DrawDots(bool isLater) const;
    void DrawSprites(const N5mMatrix& toEye, float brightness) const;

private:
    struct Corner {
        N5mVector direction;
        float unused;
        float x, y, u, v;
    };
    static void AddSprite(std::vector<Corner>& corners, const N5mVector& direction, float size,
                          const FlareEffect& effect);

    std::vector<N5mVector> directions;
    VertexBufferHolder dots, corners;
    ShaderPair clear, accumulate, blend;
};
