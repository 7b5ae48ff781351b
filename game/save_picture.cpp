#include "game/save_picture.h"

#include "engine/render/device.h"
#include "engine/script/compiler.h"
#include "engine/script/exception.h"
#include "engine/script/values.h"
#include "engine/script/vm.h"

#include <cstring>

namespace {

constexpr unsigned PictureBlock = 2;
constexpr const char* Variable = "ScreenShot";

// Three words, then the rows from the lowest to the highest: as they lie in textures too.
constexpr std::uint32_t Header[] = {0, SavePictureSize, SavePictureSize};
constexpr std::size_t RowBytes = SavePictureSize * 4;

// The bytes behind the header; empty when there is no picture.
N5String ReadPicture(const std::string& file) {
    N5cVM& vm = *N5cVM::Instance();
    N5cHandle globals = vm.GetGlobalTable();
    try {
        if (!IsCompiledScriptFile(file))
            return {};
        vm.RunFile(file, PictureBlock);
    } catch (const N5cException&) {
        // The player has seen why. What the script left still goes.
    }
    if (!globals.HasMember(Variable))
        return {};
    N5String picture = globals.Member(Variable).GetString();
    globals->RemoveMember(*N5cHandle::New<N5cString>(Variable));
    const bool whole = picture.Length() == sizeof(Header) + SavePictureSize * RowBytes &&
                       std::memcmp(picture.CharPtr(), Header, sizeof(Header)) == 0;
    return whole ? picture : N5String();
}

} // namespace

bool GetSaveScreenshot(const std::string& file, IDirect3DTexture9* texture) {
    const N5String picture = ReadPicture(file);
    void* bits = nullptr;
    UINT pitch = 0;
    if (picture.IsEmpty() || DevLockTexture(texture, 0, bits, pitch) != 0)
        return false;
    for (UINT row = 0; row < SavePictureSize; ++row)
        std::memcpy(static_cast<char*>(bits) + row * pitch,
                    picture.CharPtr() + sizeof(Header) + row * RowBytes, RowBytes);
    DevUnlockTexture(texture, 0);
    return true;
}
