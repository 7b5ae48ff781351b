/*
 * Draws a short film for each report and writes it as one tga picture. MakeNews paints 16 frames,
 * each on a canvas of its own, and copies them into a sheet of 4 by 4. PaintFrame gets the frame
 * only as a part from 0 to just below 1, and whatever moves does so in a way that the last frame
 * leads back into the first.
 */
#include "content/make/lettering.h"
#include "content/make/steps.h"

#include <cmath>

// What the screens in bars show after each mission that was won. Missions/News.n5c chooses among them.

namespace {

// The name becomes the name of the file. A ticker ends in its separator because it is repeated end
// to end.
constexpr struct Report {
    const char *name, *headlines[2], *ticker;
} Reports[] = {
    {"news", {"FREIGHTERS OVERDUE", "HARBOUR: STAY CALM"}, "ORE 90  +++  WEATHER IN SPACE: NONE  +++  "},
    {"news_scorpion",
     {"SCORPION SHOT DOWN", "PILOT: UNKNOWN"},
     "FREIGHTERS ON TIME  +++  ICE IS NOT  +++  SKYRNFALL: NOT A HOLIDAY HERE  +++  "},
    {"news_ice", {"FREE PORT HAS ICE", "FORTY GUESTS SING"}, "WE ASKED THEM TO STOP  +++  ORE 92  +++  "},
    {"news_patience",
     {"PATIENCE IS THROUGH", "FIVE RAIDERS ARE NOT"},
     "ENGINES 40 UP  +++  LUCK UNCHANGED  +++  "},
    {"news_rig",
     {"LONELY RIG HUMS AGAIN", "THIEVES: NO COMMENT"},
     "ORE 85, AND FALLING  +++  MIND YOUR HEAD  +++  "},
    {"news_woods",
     {"WOODS ARE WEEDED", "FIVE GUNS, ONE OAK"},
     "LANDING IS FREE AGAIN  +++  SO ARE SQUIRRELS  +++  "},
    {"news_duel",
     {"SIX CAME, NONE LEFT", "CAPTAIN LOST A DUEL"},
     "HARBOUR STILL STANDS  +++  DRINKS ON MARA  +++  "},
    {"news_list",
     {"RAIDERS WERE OURS", "UNPAID FOR 3 YEARS"},
     "LIST FOUND ON A DESK  +++  DESK DENIES ALL  +++  "},
    {"news_obstinate",
     {"OBSTINATE DESTROYED", "NOBODY ASKED WHOSE"},
     "REWARD: 6000  +++  EMBER DOES NOT ANSWER  +++  "},
    {"news_ember",
     {"EMBER HAS BURST", "ITS BAR GOT OUT"},
     "TONIGHT: SUNSET, ALL NIGHT  +++  BRING A GLASS  +++  "}};

constexpr int Side = 4, Width = 256, Height = 128; // frames, and pixels of each

// The ring of the harbour turns, the ticker runs.
void PaintFrame(Canvas& picture, const std::string& font, const Report& report, float part) {
    // Made in the first call and kept, so a different font in a later call would change nothing.
    // MakeNews passes the same one each time.
    static const Lettering title(font, 13), headline(font, 21), small(font, 15);
    const Colour hull{0.6f, 0.75f, 0.85f, 1}, red{0.5f, 0.08f, 0.05f, 1};
    picture.Fill(BoxRegion(-1, -1, Width + 1, Height + 1),
                 Gradient(0, {0.03f, 0.1f, 0.2f, 1}, Height, {0.01f, 0.03f, 0.07f, 1}));
    picture.Fill(Edge(CircleRegion(20, 19, 13), 3), hull);
    for (int spoke = 0; spoke < 4; ++spoke) {
        // The spokes turn by a quarter in the whole film. As there are four alike, the picture at
        // part 1 would be the one at part 0.
        const float angle = 1.5708f * (part + static_cast<float>(spoke));
        // With a length of 11 they end inside the ring, which covers 10 to 13 from the middle, so
        // no gap shows.
        picture.Fill(LineRegion(20, 19, 20 + 11 * std::cos(angle), 19 + 11 * std::sin(angle), 2), hull);
    }
    title.Write(picture, 42, 24, "TERNA NEWS", {0.9f, 1, 1, 1}, 2);
    // Lit in frames 0 to 9 of 16, since 9 / 16 is 0.56 and 10 / 16 is 0.63: it blinks once in a
    // film.
    if (part < 0.6f)
        picture.Fill(CircleRegion(238, 18, 6), Colour{1, 0.25f, 0.2f, 1});
    headline.Write(picture, 10, 60, report.headlines[0], {1, 0.78f, 0.4f, 1});
    headline.Write(picture, 10, 88, report.headlines[1], {0.6f, 0.85f, 0.95f, 1});
    picture.Fill(BoxRegion(-1, 102, Width + 1, Height + 1), red);
    // Writing on a canvas of one pixel just measures how long the text is.
    Canvas unseen(1, 1);
    const float length = small.Write(unseen, 0, 0, report.ticker, {1, 1, 1, 1}, 1);
    // Moves left by exactly one length in a film, which joins end and start. With a length of 300
    // at part 0.5 the copies stand at -150 and 150. The length must be above 0, or this would not
    // end.
    for (float x = -length * part; x < Width; x += length)
        small.Write(picture, x, 121, report.ticker, {1, 1, 1, 1}, 1);
}

} // namespace

void MakeNews(const Path& content, const Path& game) {
    const std::string font = FindFontFile(content, "Fonts/MainMenu.fnt");
    for (const Report& report : Reports) {
        Canvas film(Side * Width, Side * Height);
        for (int frame = 0; frame < Side * Side; ++frame) {
            // Whatever is drawn beyond the edge of this canvas is lost here and cannot run into
            // the neighbouring frame on the sheet.
            Canvas picture(Width, Height);
            PaintFrame(picture, font, report, static_cast<float>(frame) / (Side * Side));
            // Frames go from left to right, then down: frame 6 is column 2, row 1, and starts at
            // 512, 128.
            for (int y = 0; y < Height; ++y)
                for (int x = 0; x < Width; ++x)
                    film.At(frame % Side * Width + x, frame / Side * Height + y) = picture.At(x, y);
        }
        WriteBytes(game / "Resources" / "Rooms" / (std::string(report.name) + ".tga"), film.TgaFile());
    }
}
