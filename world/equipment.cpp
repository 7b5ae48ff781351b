/*
 * Counts the users of a type's icon so that they share one texture.
 */
#include "world/equipment.h"

#include "engine/render/device.h"
#include "engine/render/texture_loading.h"

dmEquipmentInfo::~dmEquipmentInfo() { DevReleaseTexture(iconTexture); }

IDirect3DTexture9* dmEquipmentInfo::AcquireIcon() {
    if (iconUses++ == 0)
        iconTexture = LoadTextureFile(Icon.CharPtr());
    return iconTexture;
}

void dmEquipmentInfo::ReleaseIcon() {
    // The first test keeps a surplus call from wrapping the unsigned count.
    if (iconUses > 0 && --iconUses == 0)
        DevReleaseTexture(iconTexture);
}
