/*
 * Checks objects that are not ships. Guns must aim from the same place before and after their
 * owner has a model. Then each row of a table goes through a whole life: drawn, hit by a line,
 * saved and loaded both whole and damaged, and shot at until it falls or proves that it cannot.
 * Loading replaces the object, so pointers to it are fetched again each time.
 */
#include "engine/script/storage.h"
#include "stations/cruiser.h"
#include "stations/port.h"
#include "tests/stations/site.h"
#include "world/ground_materiel.h"
#include "world/space_mine.h"
#include "world/station.h"
#include "world/tower_info.h"

// They fire from there when nobody has seen it yet.
TEST_F(Site, GunsWithoutAModelStandWhereItHasThem) {
    const auto compare = [&]<class Owner>(Owner& owner) {
        std::vector<N5mMatrix> without;
        for (const auto& tower : owner.GetTowers())
            without.push_back(tower->GetAim());
        // With a model already there, or no towers at all, the comparison below would show
        // nothing.
        EXPECT_FALSE(owner.GetModelNode() || without.empty());
        owner.Instantiate();
        for (std::size_t i = 0; i < without.size(); ++i) {
            const N5mMatrix with = owner.GetTowers()[i]->GetAim();
            for (const auto part : {&N5mMatrix::x, &N5mMatrix::z, &N5mMatrix::t})
                EXPECT_LT((without[i].*part - with.*part).Length(), 0.01f) << i;
        }
    };
    compare(dynamic_cast<Port&>(Put("Free Port")));
    compare(dynamic_cast<Cruiser&>(Put("Resolute")));
}

// Everything that the world holds besides ships: it is made by its name, seen, met, shot at, saved and loaded
// in each state, and shot down when it can be.
TEST_F(Site, EveryKindLivesAndDies) {
    auto tank = std::make_unique<dmGroundMaterielInfo>();
    tank->Armor = 100;
    AddRecord<dmGroundMateriel>("Tank", std::move(tank), "Mine Guard");
    auto mine = std::make_unique<dmSpaceMineInfo>();
    mine->Armor = 100;
    AddRecord<dmSpaceMine>("Lurker", std::move(mine), "Mine Guard");
    // The port is expected to die in the table below.
    dynamic_cast<dmPort&>(*game->world->FindObject("Free Port")).GodsMode = 0; // the story is over

    const struct {
        const char* name;
        N5mVector eye;   // metres, in its own frame
        double angle;    // through which it is seen
        N5mVector touch; // a place of its body, as seen from the eye; {} for one without
        bool dies;
    } kinds[] = {
        {"Harbour", {600, 500, 900}, 1, {0, 0, 1}, false},
        {"Free Port", {-250, -330, 190}, 1, {0, 0, 5}, true},
        {"Terna Gate", {300, -1500, 300}, 1, {430, 0, 0}, false},
        {"Ring Road", {0, -900, 200}, 1.2, {}, false},
        {"Resolute", {700, 350, 650}, 1, {0, 0, 0}, true},
        {"Greenhouse", {900, -1700, 1000}, 1, {0, 0, 300}, false},
        {"Old Mine", {0, -1100, 400}, 1, {0, 0, 0}, false},
        {"Mine Rig", {320, -420, 220}, 0.12, {0, 0, 8}, false},
        {"Mine Guard", {180, -400, 150}, 0.07, {0, 0, 4}, true},
        {"Mine Fence", {-6000, 1500, 1500}, 1, {}, false},
        {"Landing Beacon", {180, -400, 150}, 0.04, {}, false},
        {"The Best", {150, 60, 560}, 0.8, {0, 0, 1}, false},
        {"The Bottle", {150, 60, 560}, 0.8, {0, 0, 1}, false},
        {"Tank", {180, -400, 150}, 0.07, {0, 0, 4}, true},
        {"Lurker", {180, -400, 150}, 0.07, {0, 0, 4}, true},
    };
    Ship& attacker = BringShip("Guard", {0, 0, 7'000'000}, Enemy);
    Weapon& gun = attacker.GetWeapons()[0];
    for (const auto& [name, eye, angle, touch, dies] : kinds) {
        SCOPED_TRACE(name);
        ArtificialObject* object = &Put(name);
        object->Instantiate();
        object->GetDescription()->Hostility = Friend;
        game->playerShip->SetPosition(Beside(*object, eye)); // or its model would go
        Wait(0.2f);
        // Draws the same view with the object or without it and returns the pixels, so that only
        // the object can make a difference.
        const auto look = [&, eye = eye, angle = angle](bool isThere) {
            object->SetVisible(isThere);
            Look("kind " + std::string(name) + (isThere ? ".png" : " gone.png"), *object, eye, touch, angle);
            return Read();
        };
        const Picture with = look(true), without = look(false);
        int changed = 0;
        // Compares one colour channel, bits 8 to 15. For 0x406080 that is 0x60, or 96: against 83
        // the pixel counts as changed, against 84 it does not.
        for (std::size_t i = 0; i < with.pixels.size(); ++i)
            changed += std::abs(int(with.pixels[i] >> 8 & 255) - int(without.pixels[i] >> 8 & 255)) > 12;
        EXPECT_GT(changed, 150) << "it is seen";
        object->SetVisible(true);

        auto* body = dynamic_cast<Collidable*>(object);
        // A touch of {0, 0, 0} looks the same as none. Resolute is solid because it dies, while
        // Old Mine, with the same touch, is not tested as a body.
        const bool isSolid = touch.LengthSquared() > 0 || dies;
        if (isSolid) {
            RayHit hit;
            // Starts as another body, so that the comparison below shows the test has filled it
            // in.
            hit.collidable = &attacker;
            hit.queryKind = RayHit::ShotQuery;
            ASSERT_TRUE(body);
            // The line ends as far behind the touched place as the eye is before it: for Free Port
            // from {-250, -330, 190} through {0, 0, 5} to {250, 330, -180}.
            EXPECT_TRUE(body->TestSegment(Beside(*object, eye), Beside(*object, touch - (eye - touch)), hit,
                                          AllCollisionKinds));
            EXPECT_EQ(hit.collidable, body);
        }
        for (const int shots : {0, 5}) { // whole, and hurt
            if (isSolid)
                Shoot(*body, gun, attacker, Beside(*object, touch), shots);
            // Saved once before the object goes and once after it has been made again from its
            // record. Equal texts mean that loading neither loses nor changes anything.
            Storage saved, again;
            game->world->Save(saved);
            game->RemoveTask(object);
            TakeEvents();
            object = &Put(name);
            object->Instantiate();
            // The old pointer belonged to the removed object.
            body = dynamic_cast<Collidable*>(object);
            EXPECT_EQ(TakeEvents(), "") << "old damage is no news";
            game->world->Save(again);
            EXPECT_TRUE(saved.Text() == again.Text()) << shots;
        }
        // What is not solid gets no shots, and 0 < 0 is false, so it counts as surviving. For the
        // others fewer than 4000 shots used means that they fell.
        const int most = isSolid ? 4000 : 0;
        EXPECT_EQ(body && Shoot(*body, gun, attacker, Beside(*object, touch), most) < most, dies);
        EXPECT_EQ(TakeEvents().find("ObjectDestroyed") != std::string::npos, dies);
        // What was shot down leaves the game by itself.
        if (!dies)
            game->RemoveTask(object);
        Wait(0.3f);
        // The dead are gone from the world too, while the others keep their record although their
        // object was removed.
        EXPECT_EQ(game->world->FindObject(name) == nullptr, dies);
    }
}
