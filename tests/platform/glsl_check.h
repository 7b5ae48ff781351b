/*
 * Joins a translated stage to its prelude and lets glslang parse the whole for OpenGL 4.5, so the
 * text can be judged without a context.
 */
#pragma once

#include "platform/graphics/prelude.h"
#include "platform/shaders.h"

#include <glslang/Public/ResourceLimits.h>
#include <glslang/Public/ShaderLang.h>

#include <string>

// What a GLSL compiler says against a translated stage; empty when it takes it.
inline std::string GlslFaults(const ShaderCode& code) {
    // A static local runs this once per process, before the first shader is made, however often
    // the function is called.
    static const bool started = glslang::InitializeProcess();
    (void)started;
    const bool vertex = code.stage == ShaderCode::Stage::Vertex;
    const std::string text = vertex ? graphics::VertexPrelude({}) + code.vertex.text
                                    : graphics::PixelPrelude({}, code.pixel) + code.pixel.text;
    glslang::TShader shader(vertex ? EShLangVertex : EShLangFragment);
    const char* source = text.c_str();
    shader.setStrings(&source, 1);
    shader.setEnvInput(glslang::EShSourceGlsl, vertex ? EShLangVertex : EShLangFragment,
                       glslang::EShClientOpenGL, 100);
    shader.setEnvClient(glslang::EShClientOpenGL, glslang::EShTargetOpenGL_450);
    if (shader.parse(GetDefaultResources(), 450, false, EShMsgDefault))
        return "";
    // The source follows the log, so that places named in the messages can be looked up in it.
    return std::string(shader.getInfoLog()) + text;
}
