/*
 * Loads the pictures for marks and chooses picture and colour for a given mark. The choice goes by
 * the mark's sort first, then by whether it leads, and last by its side. Pictures of sides are
 * found by adding the side to the neutral one, so the order of the enum, of the file names and of
 * the colours must agree.
 */
#include "hudmenus/mark_pictures.h"

#include "engine/render/texture_loading.h"

#include <iterator>
#include <string>

namespace {

// In the order of MarkPicture. The assertion below checks the number of names but not their order.
constexpr const char* MarkPictureFiles[] = {
    "nav_yellow", "nav_green",      "nav_red",    "gab_yellow", "gab_green",  "gab_red",       "krest",
    "checkPoint", "checkPoint_nav", "gab_orange", "nav_purple", "gab_purple", "cs_cannotfire", "lock_bar"};
static_assert(std::size(MarkPictureFiles) == static_cast<std::size_t>(MarkPicture::Count));

// Side 2 added to NeutralCorner, which is 3, gives 5, EnemyCorner. The side must be 0 to 2, or the
// result is a picture of something else.
MarkPicture OfSide(MarkPicture neutral, int side) {
    return static_cast<MarkPicture>(static_cast<std::size_t>(neutral) + static_cast<std::size_t>(side));
}

} // namespace

MarkPictures::MarkPictures() {
    const DeviceScope scope("Hud");
    for (std::size_t i = 0; i < pictures.size(); ++i)
        pictures[i].reset(LoadTextureFile(
            ("Resources\\HudElements\\" + std::string(MarkPictureFiles[i]) + ".tga").c_str()));
}

MarkPicture MarkPictures::GetArrow(const Mark& mark) {
    using enum MarkPicture;
    return mark.sort == Mark::CheckPoint ? CheckPointArrow
           : mark.leads                  ? LeaderArrow
                                         : OfSide(NeutralArrow, mark.side);
}

MarkPicture MarkPictures::GetCorner(const Mark& mark) {
    using enum MarkPicture;
    return mark.sort == Mark::StationPart ? PartCorner
           : mark.leads                   ? LeaderCorner
                                          : OfSide(NeutralCorner, mark.side);
}

DWORD MarkPictures::GetColour(const Mark& mark) {
    // Indexed by side, like the pictures: neutral, friend, enemy.
    constexpr DWORD sides[] = {DevMakeColor(255, 255, 0, 255), DevMakeColor(90, 255, 70, 255), Red},
                    checkPoint = DevMakeColor(0, 255, 255, 255), leader = DevMakeColor(127, 127, 255, 255);
    return mark.sort == Mark::CheckPoint || mark.sort == Mark::StationPart ? checkPoint
           : mark.leads                                                    ? leader
                                                                           : sides[mark.side];
}
