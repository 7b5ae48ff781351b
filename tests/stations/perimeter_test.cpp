/*
 * Moves a ship about a fenced area and compares the events posted to scripts, and what Contains
 * says, with where the ship is. The fence notices a move in its Update, so the tests call that
 * after each new position and before they ask. Both tests also remove the fence and make it again
 * from its record, which must bring back its insiders and its orientation.
 */
#include "stations/perimeter.h"

#include "engine/script/storage.h"
#include "tests/stations/site.h"
#include "world/perimeter.h"

// Its own frame has z up, so the corners of the record's square lie at 1200 metres along x and y.
TEST_F(Site, PerimetersTellWhoComesAndGoes) {
    auto* fence = &dynamic_cast<Perimeter&>(Put("Mine Fence"));
    Ship& visitor = BringShip("Guard", Beside(*fence, {5000, 0, 300}), Friend);
    // Puts the ship at a place in the fence's frame and returns what this one move told.
    // TakeEvents hands out events once, so no answer holds those of an earlier move.
    const auto flyTo = [&](const N5mVector& place) {
        visitor.SetPosition(Beside(*fence, place));
        fence->Update();
        return TakeEvents();
    };
    // The answer is dropped: this clears away whatever was posted while the ship was being set up.
    flyTo({5000, 0, 300});
    const struct {
        N5mVector place;
        const char* told;
    } ways[] = {
        {{1300, 0, 300}, ""},
        {{1100, 1100, 300}, "PerimeterEnter "}, // in a corner
        {{0, 0, 300}, ""},
        {{0, 0, 2100}, "PerimeterExit "}, // above it
        {{-1100, 900, 1900}, "PerimeterEnter "},
    };
    for (const auto& [place, told] : ways)
        EXPECT_EQ(flyTo(place), told) << place.x << " " << place.y << " " << place.z;
    EXPECT_TRUE(fence->Contains(visitor));

    ASSERT_EQ(fence->GetBeacons().size(), 8u) << "one between two corners";
    // The height above the ground is checked beacon by beacon, as the ground isn't level: about 10
    // metres, give or take 2.
    for (const N5mVector& beacon : fence->GetBeacons())
        EXPECT_NEAR(game->starSystem->SurfaceDistance(Beside(*fence, beacon), nullptr), 10, 2);
    Look("perimeter.png", *fence, {-6000, 1500, 1500}, {0, 0, 500});

    // Who was inside when the game was saved is no news afterwards.
    Storage saved;
    // Saving writes the insiders into the record. The new fence made from it below therefore knows
    // the visitor, and its first update stays silent.
    game->world->Save(saved);
    EXPECT_EQ(dynamic_cast<dmPerimeter&>(*fence->GetDescription()).Insiders.Count(), 1u);
    game->RemoveTask(fence);
    fence = &dynamic_cast<Perimeter&>(Put("Mine Fence"));
    EXPECT_EQ(flyTo({0, 0, 500}), "");
    EXPECT_TRUE(fence->Contains(visitor));
    EXPECT_EQ(flyTo({0, 3000, 500}), "PerimeterExit ");
}

// With a unit quaternion, or one that turns about Y, X leads to the south and Z to the east.
TEST_F(Site, PerimetersWithAnOrientationStandOnTheirGround) {
    const dmLocationObject& other = *game->world->FindObject("Mine Fence");
    // Lopsided on purpose: it reaches 2400 along X but 600 the other way, so a point 2000 out is
    // inside on one side and outside on the other. A mirrored or unturned fence would fail.
    const N5mVector corners[] = {{-600, 0, -1200}, {2400, 0, -1200}, {2400, 0, 1200}, {-600, 0, 1200}};
    const auto bring = [&](const char* name, const N5mQuaternion& turn) -> Perimeter& {
        auto record = std::make_unique<dmPerimeter>();
        record->Name = name;
        record->Latitude = 0.7;
        record->Longitude = 0.4;
        record->OnGround = 1;
        record->Orientation = turn;
        record->Height = 2000;
        for (const N5mVector& corner : corners)
            record->Points.Add(corner);
        other.location->AddObject(std::move(record));
        return dynamic_cast<Perimeter&>(Put(name));
    };
    const float half = std::sqrt(0.5f);
    const struct {
        const char* name;
        N5mQuaternion turn;
        double south, east; // where it is long
    } rows[] = {{"Fence", {0, 0, 0, 1}, 2000, 0}, {"Turned Fence", {0, half, 0, half}, 0, -2000}};
    // Half a turn's half, 90 degrees about Y, takes X to where -Z was; with Z to the east, the
    // long side then points west, hence -2000.
    Ship& visitor = BringShip("Guard", {1e7, 0, 0}, Friend);
    for (const auto& [name, turn, south, east] : rows) {
        auto* fence = &bring(name, turn);
        for (const char* const when : {"new", "loaded"}) {
            SCOPED_TRACE(testing::Message() << name << ", " << when);
            const TVector<double> place = fence->GetPosition(), up = place * (1 / place.Length());
            // The planet's axis is Y. With up along X, for instance, the products give Z for east
            // and -Y for south.
            const N5mVector toEast = Normalized(Cross(up.ToFloat(), {0, 1, 0})),
                            toSouth = Cross(up.ToFloat(), toEast);
            const auto contains = [&](double part) {
                visitor.SetPosition(place + up * 300 + Widen(toSouth) * (part * south) +
                                    Widen(toEast) * (part * east));
                fence->Update();
                return fence->Contains(visitor);
            };
            EXPECT_TRUE(contains(1));
            EXPECT_FALSE(contains(-1));
            // The second round runs on a fence made from what is saved here, so an orientation
            // lost or turned twice on the way would show.
            fence->SaveState(*fence->GetDescription());
            game->RemoveTask(fence);
            fence = &dynamic_cast<Perimeter&>(Put(name));
        }
        game->RemoveTask(fence);
    }
}
