/*
 * Implements the kinds of nodes that arrange others: groups, switches, references, lights and bone
 * palettes. Draw sets up state on the device layer, draws what is below and takes pushed state
 * back in reverse order, so each push needs its pop on every path. Switches and references also
 * redirect hit tests, to the selected child or to the target. A disabled node does none of this.
 */
#include "engine/render/nodes.h"

#include "engine/render/device.h"

#include <algorithm>

namespace {

// The matrix ends in the parent's space; the inverse of the local matrix leads it on into the
// node's own.
void MultiplyByInverse(N5mMatrix& matrix, const N5mMatrix& local) {
    if (local == N5mMatrix()) // most parts of a model stand where it stands
        return;
    N5mMatrix inverse;
    matrix.MultiplySelf(N5mMatrix::Inverse(inverse, local));
}

} // namespace

// ---- Group

N5tGrop::N5tGrop(const N5String& name, const N5mVector& centre, float radius)
    : N5tNode(NodeKind("GROP"), name, centre, radius) {}

void N5tGrop::Draw(DWORD flags, DrawExtra extra) {
    if (!enabled)
        return;
    // Pushed before the test, because IsInView reads the world matrix and a group's sphere is in
    // its own space. The pop stands outside the condition, so a culled group leaves the stack
    // balanced too.
    DevPushWorldMatrix(local, 1);
    if (IsInView(flags))
        DrawChildren(flags, extra);
    DevPopWorldMatrix();
}

bool N5tGrop::ToLocalSpace(N5mMatrix& matrix) const {
    MultiplyByInverse(matrix, local);
    return true;
}

// Works from the bottom up: groups among the children are updated first, while other children
// count with the sphere they have.
void N5tGrop::UpdateBounds() {
    struct Sphere {
        N5mVector centre;
        float radius;
    };
    std::vector<Sphere> spheres;
    N5mVector sum;
    for (N5tNode* child = firstChild; child; child = child->next) {
        Sphere sphere{child->centre, child->radius};
        if (auto* group = dynamic_cast<N5tGrop*>(child)) { // whose sphere is in its own space
            group->UpdateBounds();
            const auto& [x, y, z, t] = group->local;
            group->centre.TransformPoint(sphere.centre, group->local);
            // Under uneven scaling the longest axis counts: a radius of 2 with axes of length 1, 2
            // and 3 gives 6.
            sphere.radius = group->radius * std::max({x.Length(), y.Length(), z.Length()});
        }
        spheres.push_back(sphere);
        sum += sphere.centre;
    }
    // Without children there is nothing to average, and the old sphere stays.
    if (spheres.empty())
        return;
    // The centre is the mean of the centres, and the radius reaches the far side of the farthest
    // sphere. Two spheres of radius 1 at x = 0 and x = 10 give centre 5 and radius 6.
    centre = sum * (1 / static_cast<float>(spheres.size()));
    radius = 0;
    for (const Sphere& sphere : spheres)
        radius = std::max(radius, (sphere.centre - centre).Length() + sphere.radius);
}

// ---- Switch

N5tSwitch::N5tSwitch(const N5String& name, const N5mVector& centre, float radius)
    : N5tNode(NodeKind("SWCH"), name, centre, radius) {}

// Children count from 1. Zero, a negative number or one beyond the last child selects nothing:
// with two children, 2 gives the second and 3 gives null.
N5tNode* N5tSwitch::Selected() const {
    N5tNode* child = selection > 0 ? firstChild : nullptr;
    for (int i = 1; child && i < selection; ++i)
        child = child->next;
    return child;
}

void N5tSwitch::Draw(DWORD flags, DrawExtra extra) {
    if (N5tNode* child = enabled ? Selected() : nullptr)
        child->Draw(flags, extra);
}

N5tNode* N5tSwitch::IntersectSegment(const N5mVector& p0, const N5mVector& p1, N5mVector& hitPoint,
                                     N5mVector& hitNormal, const N5mMatrix& toParent) {
    // Children that are not selected can't be hit. A switch has no matrix of its own, so toParent
    // holds for its child unchanged.
    N5tNode* child = enabled ? Selected() : nullptr;
    return child ? child->IntersectSegment(p0, p1, hitPoint, hitNormal, toParent) : nullptr;
}

N5tNode* N5tSwitch::IntersectSweptSphere(const N5mVector& p0, const N5mVector& p1, float sphereRadius,
                                         N5mVector& hitPoint, N5mVector& hitNormal,
                                         const N5mMatrix& toParent) {
    N5tNode* child = enabled ? Selected() : nullptr;
    return child ? child->IntersectSweptSphere(p0, p1, sphereRadius, hitPoint, hitNormal, toParent) : nullptr;
}

// ---- References

N5tReference::N5tReference(std::uint32_t kind, const N5String& name, const N5mVector& centre, float radius)
    : N5tNode(kind, name, centre, radius) {}

// Runs ask on the target, or returns an empty answer (null for a hit test) when there is nothing
// to ask.
template <class Ask>
auto N5tReference::AskTarget(Ask ask) {
    using Answer = decltype(ask(*target));
    // The target may contain this very reference, as when a call names a group above it. While
    // busy is set, the second visit ends here instead of recursing without end.
    if (!enabled || !target || busy)
        return Answer();
    busy = true;
    // The destructor clears the flag after the answer is made, and also when ask throws.
    const struct Visit {
        bool& busy;
        ~Visit() { busy = false; }
    } visit{busy};
    return ask(*target);
}

void N5tReference::Draw(DWORD flags, DrawExtra extra) {
    AskTarget([&](N5tNode& node) {
        // Push and pop both stand inside the lambda, so a skipped target leaves the stack
        // untouched.
        DevPushWorldMatrix(local, 1);
        node.Draw(flags, extra);
        DevPopWorldMatrix();
    });
}

bool N5tReference::ToLocalSpace(N5mMatrix& matrix) const {
    MultiplyByInverse(matrix, local);
    return true;
}

N5tNode* N5tReference::IntersectSegment(const N5mVector& p0, const N5mVector& p1, N5mVector& hitPoint,
                                        N5mVector& hitNormal, const N5mMatrix& toParent) {
    return AskTarget(
        [&](N5tNode& node) { return node.IntersectSegment(p0, p1, hitPoint, hitNormal, toParent); });
}

N5tNode* N5tReference::IntersectSweptSphere(const N5mVector& p0, const N5mVector& p1, float sphereRadius,
                                            N5mVector& hitPoint, N5mVector& hitNormal,
                                            const N5mMatrix& toParent) {
    return AskTarget([&](N5tNode& node) {
        return node.IntersectSweptSphere(p0, p1, sphereRadius, hitPoint, hitNormal, toParent);
    });
}

N5tCall::N5tCall(const N5String& name, const N5mVector& centre, float radius, const N5String& targetName)
    : N5tReference(NodeKind("CALL"), name, centre, radius)
    , targetName(targetName) {}

N5tRefc::N5tRefc(const N5String& name, const N5mVector& centre, float radius, const N5String& fileName,
                 const N5String& nodeName, N5tNode* target)
    : N5tReference(NodeKind("REFC"), name, centre, radius)
    , fileName(fileName)
    , nodeName(nodeName) {
    // The member belongs to the base class, so it can't be set in the initialiser list, and the
    // parameter hides its name.
    this->target = target;
}

// ---- Light

N5tLight::N5tLight(const N5String& name, const N5mVector& centre, float radius, const D3DLIGHT9& light)
    : N5tNode(NodeKind("LGHT"), name, centre, radius)
    , light(light) {}

void N5tLight::Draw(DWORD flags, DrawExtra extra) {
    if (!enabled)
        return;
    // The light shines on what hangs below this node. Push and pop both read the switch, which
    // therefore must not change while the children draw.
    if (on)
        DevPushLight(light);
    DrawChildren(flags, extra);
    if (on)
        DevPopLight();
}

// ---- Palette of bones

N5tAnimation::N5tAnimation(const N5String& name, const N5mVector& centre, float radius,
                           const N5mMatrix& local, std::vector<N5mMatrix> palette)
    : N5tNode(NodeKind("GANI"), name, centre, radius)
    , local(local)
    , palette(std::move(palette)) {}

void N5tAnimation::Draw(DWORD flags, DrawExtra extra) {
    if (!enabled)
        return;
    constexpr UINT firstConstant = 20;
    for (std::size_t i = 0; i < palette.size(); ++i) {
        const auto& [x, y, z, t] = palette[i];
        // Each row gathers one column of the matrix with the translation last, so a dot product
        // with (x, y, z, 1) gives one coordinate. The fourth column is left out.
        const float columns[3][4] = {{x.x, y.x, z.x, t.x}, {x.y, y.y, z.y, t.y}, {x.z, y.z, z.z, t.z}};
        // Three constants a matrix: matrix 0 fills 20 to 22, matrix 2 fills 26 to 28. They must be
        // set before the children draw, and another palette drawn later overwrites them.
        DevSetVertexShaderConstants(firstConstant + 3 * static_cast<UINT>(i), columns[0], 3);
    }
    DevPushWorldMatrix(local, 1);
    DrawChildren(flags, extra);
    DevPopWorldMatrix();
}
