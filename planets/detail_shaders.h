#pragma once

#include "engine/render/shader_pair.h"

#include <limits>

// The shaders of what is seen from space and from near by. From a height on the pixel shader is used without
// its lines that end in "near": nothing is left there of what they show. Those that end in "map" are for
// bodies with a picture of the whole globe, those that end in "tile" for others.
class DetailShaders {
public:
    static constexpr double Never = std::numeric_limits<double>::infinity();

    DetailShaders() = default;
    DetailShaders(const char* vertexPath, const char* pixelPath, const D3DVERTEXELEMENT9* layout,
                  double afarFrom, bool hasMap)
        : near(afarFrom > 0 ? ShaderPair::FromFiles(vertexPath, pixelPath, layout, hasMap ? "tile" : "map")
                            : ShaderPair())
        , afar(afarFrom < Never
                   ? ShaderPair::FromFiles(vertexPath, pixelPath, layout, hasMap ? "near tile" : "near map")
                   : ShaderPair())
        , afarFrom(afarFrom) {}

    explicit operator bool() const { return near || afar; }
    void Bind(double height) const { (height >= afarFrom ? afar : near).Bind(); }

private:
    ShaderPair near, afar;
    double afarFrom = Never;
};
