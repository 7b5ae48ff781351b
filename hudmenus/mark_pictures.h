#pragma once

#include "engine/render/texture_holder.h"
#include "player/marks.h"

#include <array>
#include <cstdint>

// By what they are for. Those of sides stand in the order of dmLocationObject::Hostility.
enum class MarkPicture : std::size_t {
    NeutralArrow,
    FriendArrow,
    EnemyArrow,
    NeutralCorner,
    FriendCorner,
    EnemyCorner,
    AimingCross,
    CheckPointMark,
    CheckPointArrow,
    PartCorner,
    LeaderArrow,
    LeaderCorner,
    CannotFire,
    LockBar,
    Count,
};

class MarkPictures {
public:
    MarkPictures();
    IDirect3DTexture9* operator[](MarkPicture picture) const {
        return pictures[static_cast<std::size_t>(picture)].get();
    }

    static MarkPicture GetArrow(const Mark& mark);  // towards it
    static MarkPicture GetCorner(const Mark& mark); // of its frame
    static DWORD GetColour(const Mark& mark);       // of what is written beside it
    static constexpr DWORD Red = DevMakeColor(255, 80, 64, 255);

private:
    std::array<TextureHolder, static_cast<std::size_t>(MarkPicture::Count)> pictures;
};

constexpr DWORD WithAlpha(DWORD colour, std::uint8_t alpha) {
    return (colour & 0xFFFFFF) | DWORD(alpha) << 24;
}
constexpr DWORD White(std::uint8_t alpha) { return WithAlpha(0xFFFFFF, alpha); }
