/*
 * Draws a mesh node: Draw leaves out nodes that are disabled or out of view, lets a subclass
 * choose its level of detail, draws by callback or by material, and then hands the same flags and
 * extra to the children. Both ways set the buffers once and the declaration again for each pass
 * they draw. Both end in the virtual DrawPrimitives, where plain and indexed meshes differ.
 */
#include "engine/render/mesh.h"

#include "engine/render/effect.h"

N5tObject::N5tObject(std::uint32_t kind, const N5String& name, const N5mVector& centre, float radius,
                     MeshData mesh)
    : N5tNode(kind, name, centre, radius)
    , mesh(std::move(mesh)) {}

N5tObject::N5tObject(const N5String& name, const N5mVector& centre, float radius, MeshData mesh)
    : N5tObject(NodeKind("OBJT"), name, centre, radius, std::move(mesh)) {}

N5tIndexedObject::N5tIndexedObject(const N5String& name, const N5mVector& centre, float radius, MeshData mesh)
    : N5tObject(NodeKind("OBJI"), name, centre, radius, std::move(mesh)) {}

void N5tObject::BindStreams() {
    DevSetVertexStream(mesh.vertices.get(), mesh.stride, mesh.vertexFormat);
    if (mesh.indices)
        DevSetIndexBuffer(mesh.indices.get());
    BindDeclaration();
}

// Effects may bring a declaration of their own: the mesh's comes back before each draw.
void N5tObject::BindDeclaration() {
    if (mesh.declaration)
        DevGetDevice()->SetVertexDeclaration(mesh.declaration.Get());
}

void N5tObject::Draw(DWORD flags, DrawExtra extra) {
    // Returning here skips DrawChildren as well, so a disabled or unseen node hides its whole
    // subtree.
    if (!enabled || !IsInView(flags))
        return;
    // Before any drawing, because a subclass may change the indices or the range that
    // DrawPrimitives uses.
    ChooseLevel();
    if (flags & DrawWithCallback)
        DrawByCallback(extra.callback);
    else
        DrawByMaterial(flags & DrawWithTechnique ? extra.technique : nullptr);
    DrawChildren(flags, extra);
}

void N5tObject::DrawByCallback(const DrawCallback* callback) {
    // Without a callback every code answers 1, so the mesh is drawn in one pass with the state the
    // device already has.
    const auto call = [&](int code, int pass) { return callback ? (*callback)(*this, code, pass) : 1; };
    const int passes = call(0, 0);
    // Without BindStreams, which would take off the vertex shader that the callback has chosen.
    IDirect3DDevice9& device = *DevGetDevice();
    device.SetFVF(DevVertexFormatToFVF(mesh.vertexFormat));
    if (mesh.indices)
        DevSetIndexBuffer(mesh.indices.get());
    device.SetStreamSource(0, mesh.vertices.get(), 0, mesh.stride);
    BindDeclaration();
    for (int pass = 0; pass < passes; ++pass) {
        call(2, pass);
        BindDeclaration();
        DrawPrimitives();
    }
    call(1, 0);
}

void N5tObject::DrawByMaterial(const char* technique) {
    const unsigned passes = mesh.material->Begin(mesh.vertexFormat, technique);
    BindStreams();
    for (unsigned pass = 0; pass < passes; ++pass) {
        // A pass that isn't applied is skipped without leaving the loop, so EndEffect still closes
        // Begin.
        if (!mesh.material->ApplyPass(pass, this))
            continue;
        BindDeclaration();
        DrawPrimitives();
    }
    mesh.material->EndEffect();
}

void N5tObject::DrawPrimitives() { DevDrawPrimitive(mesh.primitiveType, 0, mesh.primitiveCount); }

void N5tIndexedObject::DrawPrimitives() {
    DevDrawIndexed(mesh.primitiveType, 0, mesh.vertexCount, 0, mesh.primitiveCount);
}
