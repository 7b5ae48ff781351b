// What a draw through the graphics device costs, beside the same draw given straight to OpenGL: a frame of
// 3,000 tiny triangles, each with another texture, place and blending. Counts the processor time of the
// drawing thread; pixels hardly matter. Mesa draws nothing at all with GALLIUM_NOOP=1, which leaves the cost
// of the calls alone.

#include "platform/graphics.h"
#include "platform/graphics/held.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <epoxy/gl.h>
#include <functional>
#include <vector>

using graphics::Held;

namespace {

// Neighbouring draws never share a texture: draw 15 takes the last of the 16 and draw 16 starts
// again at the first.
constexpr int draws = 3000, frames = 60, textureCount = 16;

// The layout is described twice more and has to agree with both: the FVF flags in MeasureDevice,
// and the attribute offsets 0, 12 and 16 in MeasureOpenGl. Three floats take 12 bytes, the colour
// 4 and the coordinates 8, which makes a stride of 24.
struct Vertex {
    float x, y, z;
    D3DCOLOR colour;
    float u, v;
};
constexpr Vertex triangle[3] = {
    {0, 0.01f, 0.5f, 0xFFFFFFFF, 0, 0}, {0.01f, 0, 0.5f, 0xFFFFFFFF, 1, 0}, {0, 0, 0.5f, 0xFFFFFFFF, 0, 1}};

// Moves the triangle within -1 to 1 on both axes and leaves its depth at 0.5, so no camera or
// projection is needed to keep it in view. Both measurements call this for each draw, so its sines
// cost the same on both sides.
D3DMATRIX Place(int draw, int frame) {
    D3DMATRIX matrix;
    D3DXMatrixIdentity(&matrix);
    matrix._41 = std::sin(float(draw + frame));
    matrix._42 = std::cos(float(draw * 3 + frame));
    return matrix;
}

Held<IDirect3DDevice9> MakeDevice() {
    auto direct3d = Held<IDirect3D9>::Adopt(Direct3DCreate9(D3D_SDK_VERSION));
    D3DPRESENT_PARAMETERS parameters{};
    parameters.BackBufferWidth = parameters.BackBufferHeight = 256;
    parameters.Windowed = 1;
    parameters.EnableAutoDepthStencil = 1;
    parameters.AutoDepthStencilFormat = D3DFMT_D24S8;
    // Stays null when no device can be made. The result of the call is not looked at; both callers
    // test the returned holder instead and report 0 milliseconds.
    IDirect3DDevice9* device = nullptr;
    direct3d->CreateDevice(0, D3DDEVTYPE_HAL, nullptr, 0, &parameters, &device);
    return Held<IDirect3DDevice9>::Adopt(device);
}

// Milliseconds of the calling thread for the quickest frame: the one that nothing else disturbed.
double Measure(const std::function<void(int)>& drawFrame) {
    std::vector<double> times;
    for (int frame = 0; frame < frames; ++frame) {
        timespec start, end;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &start);
        drawFrame(frame);
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &end);
        // The two parts are subtracted apart, and the nanoseconds may well come out negative: from
        // 1 s 900,000,000 ns to 2 s 100,000,000 ns gives 1000 - 800 = 200 ms.
        times.push_back(double(end.tv_sec - start.tv_sec) * 1e3 + double(end.tv_nsec - start.tv_nsec) * 1e-6);
    }
    return *std::min_element(times.begin(), times.end());
}

double MeasureDevice() {
    const auto device = MakeDevice();
    if (!device)
        return 0;
    IDirect3DVertexBuffer9* buffer = nullptr;
    device->CreateVertexBuffer(sizeof triangle, 0, 0, D3DPOOL_MANAGED, &buffer, nullptr);
    void* memory = nullptr;
    // An offset and a size of 0 lock the whole buffer.
    buffer->Lock(0, 0, &memory, 0);
    std::memcpy(memory, triangle, sizeof triangle);
    buffer->Unlock();
    std::vector<IDirect3DTexture9*> textures(textureCount);
    for (IDirect3DTexture9*& texture : textures)
        device->CreateTexture(4, 4, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &texture, nullptr);

    // The vertices have no normals, so lighting is off and their own colour is used. Without
    // culling, the order of the corners does not matter.
    device->SetRenderState(D3DRS_LIGHTING, 0);
    device->SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
    // The factors are set once; the loop merely switches blending on and off.
    device->SetRenderState(D3DRS_SRCBLEND, D3DBLEND_SRCALPHA);
    device->SetRenderState(D3DRS_DESTBLEND, D3DBLEND_INVSRCALPHA);
    const double time = Measure([&](int frame) {
        device->BeginScene();
        device->Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, 0, 1, 0);
        for (int i = 0; i < draws; ++i) {
            const D3DMATRIX world = Place(i, frame);
            device->SetTransform(D3DTS_WORLD, &world);
            device->SetTexture(0, textures[i % textureCount]);
            // Even draws are solid and write depth, odd ones are blended and do not: for i = 2 the
            // two values are 0 and 1, for i = 3 they are 1 and 0.
            device->SetRenderState(D3DRS_ALPHABLENDENABLE, i & 1);
            device->SetRenderState(D3DRS_ZWRITEENABLE, ~i & 1);
            // Format and stream are the same for each draw and are set again all the same, so the
            // figure includes what the device spends on repeated settings. The OpenGL side binds
            // its vertex array once, before the frames.
            device->SetFVF(D3DFVF_XYZ | D3DFVF_DIFFUSE | D3DFVF_TEX1);
            device->SetStreamSource(0, buffer, 0, sizeof(Vertex));
            device->DrawPrimitive(D3DPT_TRIANGLELIST, 0, 1);
        }
        device->EndScene();
    });
    // These are plain pointers, so they are released by hand, while the device that made them is
    // still held.
    for (IDirect3DTexture9* texture : textures)
        texture->Release();
    buffer->Release();
    return time;
}

// Does what the device's fixed pipeline does with its default texture stage: the vertex colour
// times the texture. Attributes, matrix and sampler have their numbers written in the shader text,
// so the caller uses 0, 1 and 2 without asking for locations.
GLuint MakeProgram() {
    const char* vertexText = "#version 450 core\n"
                             "layout(location = 0) in vec3 position; layout(location = 1) in vec4 colour;\n"
                             "layout(location = 2) in vec2 place; layout(location = 0) uniform mat4 matrix;\n"
                             "out vec4 diffuse; out vec2 coordinate;\n"
                             "void main() { gl_Position = matrix * vec4(position, 1.0); diffuse = colour; "
                             "coordinate = place; }\n";
    const char* pixelText = "#version 450 core\nin vec4 diffuse; in vec2 coordinate; out vec4 colour;\n"
                            "layout(binding = 0) uniform sampler2D picture;\n"
                            "void main() { colour = diffuse * texture(picture, coordinate); }\n";
    const GLuint program = glCreateProgram();
    for (const auto& [kind, text] :
         {std::pair{GL_VERTEX_SHADER, vertexText}, {GL_FRAGMENT_SHADER, pixelText}}) {
        const GLuint shader = glCreateShader(GLenum(kind));
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
    }
    glLinkProgram(program);
    return program;
}

// The device only lends its context, which is here as long as its scene is open.
double MeasureOpenGl() {
    const auto device = MakeDevice();
    if (!device)
        return 0;
    device->BeginScene();
    device->Clear(0, nullptr, D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, 0, 1, 0); // binds its framebuffer
    const GLuint program = MakeProgram();
    GLuint buffer, vertices, textures[textureCount];
    glCreateBuffers(1, &buffer);
    glNamedBufferData(buffer, sizeof triangle, triangle, GL_STATIC_DRAW);
    glCreateVertexArrays(1, &vertices);
    glBindVertexArray(vertices);
    // glVertexAttribPointer records the buffer bound at the time of the call, so this has to come
    // before the three calls below.
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    glVertexAttribPointer(0, 3, GL_FLOAT, false, sizeof(Vertex), nullptr);
    // A D3DCOLOR is 0xAARRGGBB, which lies in memory as blue, green, red, alpha on a little-endian
    // processor. GL_BGRA puts the channels right, and OpenGL accepts it for bytes only when they
    // are normalised.
    glVertexAttribPointer(1, GL_BGRA, GL_UNSIGNED_BYTE, true, sizeof(Vertex), reinterpret_cast<void*>(12));
    glVertexAttribPointer(2, 2, GL_FLOAT, false, sizeof(Vertex), reinterpret_cast<void*>(16));
    for (GLuint i = 0; i < 3; ++i)
        glEnableVertexAttribArray(i);
    glCreateTextures(GL_TEXTURE_2D, textureCount, textures);
    // Fixed storage of a single level makes a texture complete, although the default filter asks
    // for smaller levels.
    for (GLuint texture : textures)
        glTextureStorage2D(texture, 1, GL_RGBA8, 4, 4);
    glUseProgram(program);
    glEnable(GL_DEPTH_TEST);
    // As Direct3D has it by default. The triangles share one depth, so with GL_LESS a later one
    // would lose wherever it meets an earlier one that wrote depth.
    glDepthFunc(GL_LEQUAL);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    const double time = Measure([&](int frame) {
        // glClear obeys the depth mask, and the last draw of a frame, number 2999, leaves it off.
        // Without this line the depth buffer would not be cleared from the second frame on.
        glDepthMask(true);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        for (int i = 0; i < draws; ++i) {
            const D3DMATRIX world = Place(i, frame);
            // No transposing: Direct3D keeps the shift in the last row, OpenGL in the last column,
            // and both end up in the elements 12 to 14 of the memory.
            glUniformMatrix4fv(0, 1, false, &world.m[0][0]);
            glBindTexture(GL_TEXTURE_2D, textures[i % textureCount]);
            if (i & 1)
                glEnable(GL_BLEND);
            else
                glDisable(GL_BLEND);
            glDepthMask(~i & 1);
            glDrawArrays(GL_TRIANGLES, 0, 3);
        }
        // Hands over what the driver has gathered within the timed span, but does not wait for the
        // drawing.
        glFlush();
    });
    device->EndScene();
    return time;
}

} // namespace

int main() {
    // One after the other, each with a device of its own that is gone before the next is made.
    const double straight = MeasureOpenGl(), device = MeasureDevice();
    if (straight <= 0 || device <= 0) {
        std::puts("no graphics device");
        return 1;
    }
    std::printf("%d draws: OpenGL %.2f ms, device %.2f ms, %.2f times as much\n", draws, straight, device,
                device / straight);
}
