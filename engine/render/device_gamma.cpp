/*
 * Keeps a brightness table in the layer and turns it into the device's gamma ramp. Setting the
 * table or the exponent shows nothing until DevApplyGamma runs.
 */
#include "engine/render/device_layer.h"

#include <algorithm>
#include <cmath>

void ResetGammaTable() {
    GammaTable& table = layer.gamma;
    for (int i = 0; i < 256; ++i)
        table.red[i] = table.green[i] = table.blue[i] = static_cast<float>(i) * (1.0f / 255);
    table.exponent = 1;
}

void DevSetGammaTable(const GammaTable& table) {
    const float exponent = layer.gamma.exponent;
    layer.gamma = table;
    layer.gamma.exponent = exponent;
}

void DevGetGammaTable(GammaTable& out) { out = layer.gamma; }

void DevSetGammaExponent(float exponent) { layer.gamma.exponent = exponent; }

void DevApplyGamma() {
    D3DGAMMARAMP ramp;
    for (int i = 0; i < 256; ++i) {
        // An entry of 0.5 with exponent 2 gives 16384. An entry of 1 gives 65536, one more than a
        // WORD holds, hence the limit below.
        const double value = std::pow(layer.gamma.red[i], layer.gamma.exponent) * 65536.0;
        // A power that is no number turns black.
        ramp.red[i] = ramp.green[i] = ramp.blue[i] =
            value > 0 ? static_cast<WORD>(std::min(value, 65535.0)) : WORD{0};
    }
    layer.device->SetGammaRamp(0, 1, &ramp);
}

void DevRestoreGamma() { layer.device->SetGammaRamp(0, 1, &layer.gammaBefore); }
