/*
 * Finds out which graphics adapter is present and whether its name contains a given text.
 * DevGetAdapterId asks Direct3D once and keeps the two ids in the shared layer, DevFindAdapterName
 * looks such a pair up in a fixed table, and DevAdapterNameContains joins the two. The names come
 * from the table and not from the driver, so an adapter that is not listed has no name here.
 */
#include "engine/render/device_layer.h"

#include <cstring>

namespace {

struct KnownAdapter {
    DWORD vendorId, deviceId;
    const char* name;
};

// The search goes from the top and the first match wins, so a pair should stand here once. The
// rows are not sorted, for example 416 comes before 336, which rules out a binary search.
// Different devices may share a name, as 810 and 815 do.
constexpr KnownAdapter KnownAdapters[] = {
    {4318, 32, "RIVA TNT"},
    {4318, 40, "RIVA TNT2/TNT2 Pro"},
    {4318, 41, "RIVA TNT2 Ultra"},
    {4318, 44, "Vanta/Vanta LT"},
    {4318, 45, "RIVA TNT2 Model 64/Model 64 Pro"},
    {4318, 160, "Aladdin TNT2"},
    {4318, 256, "GeForce 256"},
    {4318, 257, "GeForce DDR"},
    {4318, 259, "Quadro"},
    {4318, 272, "GeForce2 MX/MX 400"},
    {4318, 273, "GeForce2 MX 100/200"},
    {4318, 275, "Quadro2 MXR/EX/Go"},
    {4318, 416, "GeForce2 Integrated GPU"},
    {4318, 336, "GeForce2 GTS/GeForce2 Pro"},
    {4318, 337, "GeForce2 Ti"},
    {4318, 338, "GeForce2 Ultra"},
    {4318, 339, "Quadro2 Pro"},
    {4318, 368, "GeForce4 MX 460"},
    {4318, 369, "GeForce4 MX 440"},
    {4318, 370, "GeForce4 MX 420"},
    {4318, 371, "GeForce4 MX 440-SE"},
    {4318, 376, "Quadro4 550 XGL"},
    {4318, 378, "Quadro NVS"},
    {4318, 385, "GeForce4 MX 440 with AGP8X"},
    {4318, 386, "GeForce4 MX 440SE with AGP8X"},
    {4318, 387, "GeForce4 MX 420 with AGP8X"},
    {4318, 392, "Quadro4 580 XGL"},
    {4318, 394, "Quadro NVS with AGP8X"},
    {4318, 395, "Quadro4 380 XGL"},
    {4318, 496, "GeForce4 MX Integrated GPU"},
    {4318, 512, "GeForce3"},
    {4318, 513, "GeForce3 Ti 200"},
    {4318, 514, "GeForce3 Ti 500"},
    {4318, 515, "Quadro DCC"},
    {4318, 592, "GeForce4 Ti 4600"},
    {4318, 593, "GeForce4 Ti 4400"},
    {4318, 594, "NV25"},
    {4318, 595, "GeForce4 Ti 4200"},
    {4318, 600, "Quadro4 900 XGL"},
    {4318, 601, "Quadro4 750 XGL"},
    {4318, 603, "Quadro4 700 XGL"},
    {4318, 640, "GeForce4 Ti 4800"},
    {4318, 641, "GeForce4 Ti 4200 with AGP8X"},
    {4318, 642, "GeForce4 Ti 4800 SE"},
    {4318, 648, "Quadro4 980 XGL"},
    {4318, 649, "Quadro4 780 XGL"},
    {4318, 769, "GeForce FX 5800 Ultra"},
    {4318, 770, "GeForce FX 5800"},
    {4318, 776, "Quadro FX 2000"},
    {4318, 777, "Quadro FX 1000"},
    {4318, 778, "ICE FX 2000"},
    {4318, 785, "GeForce FX 5600 Ultra"},
    {4318, 786, "GeForce FX 5600"},
    {4318, 787, "NV31"},
    {4318, 788, "GeForce FX 5600SE"},
    {4318, 801, "GeForce FX 5200 Ultra"},
    {4318, 802, "GeForce FX 5200"},
    {4318, 803, "GeForce FX 5200SE"},
    {4318, 810, "NV34GL"},
    {4318, 811, "Quadro FX 500"},
    {4318, 815, "NV34GL"},
    {4318, 816, "GeForce FX 5900 Ultra"},
    {4318, 817, "GeForce FX 5900"},
    {4318, 818, "NV35"},
    {4318, 274, "GeForce2 Go"},
    {4318, 372, "GeForce4 440 Go"},
    {4318, 373, "GeForce4 420 Go"},
    {4318, 374, "GeForce4 420 Go 32M"},
    {4318, 375, "GeForce4 460 Go"},
    {4318, 377, "GeForce4 440 Go 64M"},
    {4318, 381, "GeForce4 410 Go 16M"},
    {4318, 380, "Quadro4 500 GoGL"},
    {4318, 390, "GeForce4 448 Go"},
    {4318, 391, "GeForce4 488 Go"},
    {4318, 646, "GeForce4 4200 Go"},
    {4318, 652, "Quadro4 700 GoGL"},
    {4318, 790, "NV31M"},
    {4318, 791, "NV31M Pro"},
    {4318, 794, "GeForce FX Go5600"},
    {4318, 795, "GeForce FX Go5650"},
    {4318, 796, "Quadro FX Go700"},
    {4318, 797, "NV31GLM"},
    {4318, 798, "NV31GLM Pro"},
    {4318, 799, "NV31GLM Pro"},
    {4318, 804, "GeForce FX Go5200"},
    {4318, 805, "GeForce FX Go5250"},
    {4318, 808, "GeForce FX Go5200 32M/64M"},
    {4318, 813, "GeForce FX Go5100"},
    {4098, 18790, "RADEON9000PRO"},
};

} // namespace

// Either pointer may be null if the caller does not want that id. On failure neither output is
// written and nothing is remembered, so a later call asks again.
HRESULT DevGetAdapterId(DWORD* vendorId, DWORD* deviceId) {
    if (!layer.knowsAdapter) {
        // The Direct3D object is needed only for the first success; after that the ids are given
        // even without it.
        if (!layer.direct3d)
            return E_FAIL;
        D3DADAPTER_IDENTIFIER9 identifier;
        const HRESULT result = layer.direct3d->GetAdapterIdentifier(D3DADAPTER_DEFAULT, 0, &identifier);
        if (FAILED(result))
            return result;
        layer.vendorId = identifier.VendorId;
        layer.deviceId = identifier.DeviceId;
        // Set after both ids are stored, so that the flag stands for a complete pair.
        layer.knowsAdapter = true;
    }
    if (vendorId)
        *vendorId = layer.vendorId;
    if (deviceId)
        *deviceId = layer.deviceId;
    return S_OK;
}

// Both numbers must match: 4318 with 513 gives "GeForce3 Ti 200", while 4098 with 513 gives null.
// The result points to a constant string that lives as long as the program and must not be freed.
const char* DevFindAdapterName(DWORD vendorId, DWORD deviceId) {
    for (const KnownAdapter& adapter : KnownAdapters)
        if (adapter.vendorId == vendorId && adapter.deviceId == deviceId)
            return adapter.name;
    return nullptr;
}

// The comparison is case-sensitive and finds the text anywhere in the name, so "GeForce4" fits
// "GeForce4 MX 440" and "GeForce4 420 Go" alike, but not "Quadro4 550 XGL". A 0 may also mean that
// the ids could not be read or that the adapter is not listed.
int DevAdapterNameContains(const char* text) {
    DWORD vendorId, deviceId;
    // Both ids hold no value until the call succeeds, so a failure has to return before they are
    // used.
    if (FAILED(DevGetAdapterId(&vendorId, &deviceId)))
        return 0;
    const char* name = DevFindAdapterName(vendorId, deviceId);
    return name && std::strstr(name, text) ? 1 : 0;
}
