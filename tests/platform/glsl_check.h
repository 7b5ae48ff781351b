#pragma once

#include "platform/shaders.h"

#include <glslang/Public/ResourceLimits.h>
#include <glslang/Public/ShaderLang.h>

#include <string>

// What a GLSL compiler says against a translated stage; empty when it takes it.
inline std::string GlslFaults(const ShaderCode& code) {
    static const bool started = glslang::InitializeProcess();
    (void)started;
    const bool vertex = code.stage == ShaderCode::Stage::Vertex;
    std::string text = "#version 450 core\n";
    const std::string way = vertex ? "out" : "in";
    text += "layout(location = 0) " + way + " vec4 diffuse;\nlayout(location = 1) " + way +
            " vec4 specular;\nlayout(location = 2) " + way + " float fogDepth;\nlayout(location = 3) " + way +
            " vec4 texcoord[8];\n";
    if (vertex) {
        text += "layout(std140, binding = 0) uniform VertexConstants { vec4 c[256]; };\n"
                "void FinishVertex(vec4 position) { gl_Position = position; }\n"
                "void SetPointSize(float size) { gl_PointSize = size; }\n" +
                code.vertex.text;
    } else {
        text += "layout(std140, binding = 1) uniform PixelConstants { vec4 c[224]; };\n"
                "layout(location = 0) out vec4 target;\nvoid FinishPixel(vec4 colour) { target = colour; }\n";
        for (int i = 0; i < 16 && !code.pixel.declaresSamplers; ++i)
            if (code.pixel.samplers & (1u << i)) {
                const std::string n = std::to_string(i);
                text += "layout(binding = " + n + ") uniform sampler2D s" + n + ";\nvec4 Sample" + n +
                        "(vec4 at) { return texture(s" + n + ", at.xy); }\n";
            }
        text += code.pixel.text;
    }
    glslang::TShader shader(vertex ? EShLangVertex : EShLangFragment);
    const char* source = text.c_str();
    shader.setStrings(&source, 1);
    shader.setEnvInput(glslang::EShSourceGlsl, vertex ? EShLangVertex : EShLangFragment,
                       glslang::EShClientOpenGL, 100);
    shader.setEnvClient(glslang::EShClientOpenGL, glslang::EShTargetOpenGL_450);
    if (shader.parse(GetDefaultResources(), 450, false, EShMsgDefault))
        return "";
    return std::string(shader.getInfoLog()) + text;
}
