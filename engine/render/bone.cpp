/*
 * Turns the poses of bones into the palettes of skins: PrepareBindPose stores the matrices of the
 * rest position, which UpdatePose then combines with the present poses.
 */
#include "engine/render/bone.h"

namespace {

template <class Work>
void ForEachChild(const N5skBone& bone, Work work) {
    for (N5tNode* child = bone.firstChild; child; child = child->next)
        work(static_cast<N5skBone&>(*child)); // bones have no other children
}

} // namespace

void N5skBone::PrepareBindPose() {
    N5mMatrix::Inverse(inverseBind, local);
    // The parent's inverse must be there already, so the walk starts at a root. It stands first
    // because a bone's model matrix is local * parent.
    if (parent)
        inverseBind = static_cast<N5skBone*>(parent)->inverseBind * inverseBind;
    for (DrivenSkin& driven : skins) {
        if (!driven.skin)
            continue;
        const N5mMatrix toModel = ComputeNodeWorldTransform(driven.skin);
        driven.meshBind = toModel * inverseBind;
        N5mMatrix::Inverse(driven.meshBindInverse, toModel);
    }
    ForEachChild(*this, [](N5skBone& child) { child.PrepareBindPose(); });
}

void N5skBone::UpdatePose(const N5mMatrix& parentMatrix) {
    const N5mMatrix matrix = pose * parentMatrix;
    // From the skin into the bone at rest, out with the bone as it is now, and back into the skin.
    // In the rest pose these cancel out.
    for (const DrivenSkin& driven : skins)
        if (driven.skin)
            driven.skin->palette[static_cast<std::size_t>(driven.paletteIndex)] =
                driven.meshBind * matrix * driven.meshBindInverse;
    ForEachChild(*this, [&](N5skBone& child) { child.UpdatePose(matrix); });
}
