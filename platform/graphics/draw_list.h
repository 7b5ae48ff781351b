#pragma once

#include "platform/graphics/device_state.h"
#include "platform/shaders.h"

#include <map>
#include <mutex>
#include <set>
#include <string>
#include <vector>

// Drivers make code of their own for each kind of draw: for its stages, and for the blending, the formats and
// the vertices that these meet. That takes up to 200 ms when the kind is drawn for the first time on a
// machine; afterwards they find it on the disk. So "Resources/Draws.txt" lists the kinds that the game has, a
// line for each, and a new machine draws them before the player comes to them.

namespace graphics {

struct Targets;

// Writes each kind that is drawn into the file that TARN_DRAWS names, if it isn't there yet.
class DrawRecorder {
public:
    DrawRecorder();
    bool IsOn() const { return !file.empty(); }
    // samplers: bit i when the pixel stage reads sampler i
    void Record(const DeviceState& state, const Targets& targets, D3DPRIMITIVETYPE type,
                std::uint32_t samplers);

private:
    std::string file;
    std::set<std::string> known;
};

// The listed kinds that this machine hasn't had.
class DrawList {
public:
    explicit DrawList(const std::string& driver); // another one begins anew

    void AddShader(const std::shared_ptr<const ShaderCode>& code); // any thread
    // See platform/draws.h. Afterwards the device's states and targets are others.
    std::size_t DrawNext(IDirect3DDevice9& device);

private:
    struct Kind {
        std::string line;
        std::vector<std::uint64_t> shaders; // hashes of their texts
    };
    bool IsLoaded(const Kind& kind) const;
    void SetShader(IDirect3DDevice9& device, std::uint64_t shader);

    std::vector<Kind> kinds;
    std::mutex mutex; // guards the kinds and the codes
    std::map<std::uint64_t, std::weak_ptr<const ShaderCode>> codes;
    // Kept while there is something to draw: several kinds share them.
    std::map<std::uint64_t, Held<IDirect3DVertexShader9>> vertexShaders;
    std::map<std::uint64_t, Held<IDirect3DPixelShader9>> pixelShaders;
};

} // namespace graphics
