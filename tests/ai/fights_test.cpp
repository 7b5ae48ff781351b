/*
 * Lets computer pilots fight, guard, follow and crowd each other, and checks the outcome with
 * bounds and not with exact values. A test adds ships with orders written as script text, steps
 * the battlefield for some seconds and looks at positions, damage, tasks and posted events. The
 * function given to Fight runs before each step, so it both measures and steers, and it ends the
 * fight by returning true. Where luck matters, a test seeds the random numbers, repeats the fight
 * and judges a sum or the middle result. Events are never cleared within a test, so counts are
 * compared with earlier ones.
 */
#include "ai/discrete_attack.h"
#include "objects/asteroid_surfaces.h"
#include "objects/location.h"
#include "objects/physics/turning_ground.h"
#include "ships/ship_systems.h"
#include "tests/ai/fights.h"
#include "weaponry/weapons.h"

#include <map>
#include <span>

namespace {

// All that there is to stand on.
struct LonelyRock : TarnLocation, AsteroidSurfaces {
    // The place has no planet, and its list of asteroids is empty too. The rock shows itself only
    // through SurfaceDistance, as a ball of 400 metres.
    float Radius() const override { return 0; }
    float SurfaceDistance(const TVector<double>& position, Collidable** surface) override {
        if (surface)
            *surface = &rock;
        return static_cast<float>((position - rock.centre).Length() - 400);
    }
    const AsteroidSurfaces* GetAsteroids() const override { return this; }
    int GetAsteroidCount() const override { return 0; }
    bool FindAsteroid(int, Asteroid&) const override { return false; }
    bool TraceAsteroid(int, const TVector<double>&, const TVector<double>&, TVector<double>&) const override {
        return false;
    }
    struct Rock : Collidable, TurningGround {
        // Nothing ever hits the rock, so the tests judge by the distance from its centre and not
        // by a crash.
        bool TestSegment(const TVector<double>&, const TVector<double>&, RayHit&, CollisionKinds) override {
            return false;
        }
        // Only the middle is filled in; the rest of the turn stays as the caller made it.
        bool FindTurn(const TVector<double>&, double, Turn& turn) override {
            turn.middle = centre;
            return true;
        }
        TVector<double> centre = Battlefield::At(0, 0, 0);
    } rock;
};

// A planet's ground, far below or near to where Battlefield::At begins.
struct Plain : TarnLocation {
    // Battlefield::At begins 10,000,000 metres above the planet's middle, so 120 metres below it
    // gives ground at 9,999,880.
    explicit Plain(double below)
        : ground(Battlefield::At(0, 0, 0).y - below) {}
    // In kilometres, while the ground is kept in metres.
    float Radius() const override { return static_cast<float>(ground / 1000); }
    float SurfaceDistance(const TVector<double>& position, Collidable** surface) override {
        if (surface)
            *surface = nullptr;
        return static_cast<float>(position.Length() - ground);
    }
    const double ground;
};

} // namespace

// The world's script may give a ship any name for its model.
TEST_F(Fights, AreHarmlessWithAGunInsteadOfAShip) {
    Ship& victim = field->Add("Ship Kestrel", "Victim", Friend, Battlefield::At(0, 0, 900));
    // The record is made by hand because Add reads the type's record as a dmShipInfo, which suits
    // ships only.
    auto record = std::make_unique<dmShip>();
    record->Name = "Stilet";
    record->Hostility = Enemy;
    record->Model = "Stilet";
    record->typeRecord = field->world.FindEquipment("Stilet");
    record->ApplyTypeRecord();
    Ship& gun = field->Enter(static_cast<dmShip&>(*field->place.AddObject(std::move(record))),
                             Battlefield::At(0, 0, 0));
    Order(gun, "'DiscreteAttack', {'Target' => 'Victim'}");
    Order(victim, "'DiscreteAttack', {'Target' => 'Stilet'}");
    field->Fight(20);
    EXPECT_FALSE(victim.IsExploded());
}

// Luck may help him once.
TEST_F(Fights, TheBestPilotBeatsABeginner) {
    for (const char* type : {"Ship Kestrel", "Ship Goshawk"}) {
        int beaten = 0;
        for (std::uint32_t seed = 1; seed <= 5; ++seed) {
            SeedRandom(seed);
            // Duel is below 0 when the first ship is lost, here the one of level 0. A draw or a
            // fight without a loser gives 0 and doesn't count for the better pilot.
            beaten += field->Duel(type, 0, 3, 300) < 0;
        }
        EXPECT_GE(beaten, 4) << type;
    }
}

// A player who pays more for a fighter must feel it, also when an enemy of the story flies one.
TEST_F(Fights, TakeMoreShotsAgainstADearerFighter) {
    field->game.clock.fixedStep = 0.05f;
    const auto countDamage = [&](const char* type) {
        Ship& one = field->Add("Ship Kestrel", "One", Friend, field->At(0, 0, 0));
        Ship& other = field->Add(type, "Other", Enemy, field->At(0, 0, 2500), "", 0);
        // The attacker can't be lost, so the fight goes on until the other explodes or 300 seconds
        // are over.
        one.GetShipRecord()->GodsMode = 1;
        field->Turn(other);
        Order(one, "'DiscreteAttack', {'Target' => 'Other'}");
        Order(other, "'DiscreteAttack', {'Target' => 'One'}");
        // The events of earlier fights are still in the list; the sum below starts behind them.
        const std::size_t before = field->game.vm->PostedEvents().size();
        field->Fight(300, [&] { return other.IsExploded(); });
        double damage = 0;
        for (const N5cHandle& event : std::span(field->game.vm->PostedEvents()).subspan(before))
            if (event.Member("type").GetString() == "ShipHit")
                damage += event.Member("damage").GetNumber();
        field->Remove(one);
        field->Remove(other);
        return damage;
    };
    double cheaper = 0;
    for (const char* type : {"Ship Scorpion", "Ship Kestrel", "Ship Goshawk"}) {
        double damage = 0;
        for (std::uint32_t seed = 1; seed <= 10; ++seed) {
            SeedRandom(seed);
            damage += countDamage(type);
        }
        // The types stand from cheap to dear, and each must take over a fifth more than the one
        // before: after 1000 for the first, the second needs more than 1200. The first is compared
        // with 0 and needs only some damage.
        EXPECT_GT(damage, 1.2 * cheaper) << type;
        cheaper = damage;
    }
}

// Though all look out for each other, as scripts' orders tell them to.
TEST_F(Fights, ThreeGoodPilotsBeatFiveBadOnes) {
    const char *const friends = "{'Friend 0', 'Friend 1', 'Friend 2'}",
                      *const enemies = "{'Enemy 0', 'Enemy 1', 'Enemy 2', 'Enemy 3', 'Enemy 4'}";
    field->game.clock.fixedStep = 0.07f;
    std::vector<double> times; // luck can make one fight long, or lose it
    for (std::uint32_t seed = 1; seed <= 5; ++seed) {
        SeedRandom(seed);
        std::vector<Ship*> ships;
        // Ships 0 to 2 are the friends and 3 to 7 the enemies, so ship 3 is called 'Enemy 0'. The
        // same split returns in the orders and in isWon.
        for (int i = 0; i < 8; ++i) {
            const bool isFriend = i < 3;
            const std::string name =
                isFriend ? "Friend " + std::to_string(i) : "Enemy " + std::to_string(i - 3);
            ships.push_back(&field->Add(isFriend ? "Ship Kestrel" : "Ship Scorpion", name.c_str(),
                                        isFriend ? Friend : Enemy, field->At(200 * i, 0, isFriend ? 0 : 5500),
                                        "", isFriend ? 3 : 1));
            if (!isFriend)
                field->Turn(*ships.back());
        }
        // A loop of its own, so that all eight ships are there before an order names them.
        for (int i = 0; i < 8; ++i)
            Order(*ships[static_cast<std::size_t>(i)],
                  std::string("'AvoidCollision', {}, 'DiscreteAttack', {'Target' => ") +
                      (i < 3 ? enemies : friends) + "}");
        const auto isWon = [&] {
            return std::all_of(ships.begin() + 3, ships.end(), std::mem_fn(&Ship::IsExploded));
        };
        // A fight that isn't won runs to the end and counts as about 200 seconds, which sorts it
        // behind the quick ones.
        times.push_back(field->Fight(200, isWon));
        for (Ship* ship : ships)
            field->Remove(*ship);
    }
    std::ranges::sort(times);
    // The third of five sorted times: three fights must be won within 150 seconds, and two may go
    // wrong.
    EXPECT_LT(times[2], 150) << "seconds, half of the fights";
}

// He comes in, breaks off and comes back, and never touches his target.
TEST_F(Fights, APassFollowsTheOther) {
    Ship& target = field->Add("Ship Mule", "Mule", Friend, field->At(0, 0, 3000));
    Ship& pilot = field->Add("Ship Scorpion", "Pilot", Enemy, field->At(0, 0, 0),
                             "'DiscreteAttack', {'Target' => 'Mule'}", 1);
    target.GetShipRecord()->GodsMode = 1; // else it wouldn't last
    int passes = 0;
    bool isNear = false;
    double nearest = 10000;
    field->Fight(400, [&] {
        // Measured from the target's hull, as its radius is taken off the distance between the
        // middles.
        const double away = GetDistance(pilot, target) - static_cast<double>(target.GetRadius());
        nearest = std::min(nearest, away);
        // A pass counts when he comes within 350 metres and wasn't near before, so this must stand
        // before isNear is renewed. He stays near until he is 900 metres away: 340, 600, 340 is
        // one pass, while 340, 950, 340 is two.
        passes += !isNear && away < 350;
        isNear = away < (isNear ? 900 : 350);
        return false;
    });
    EXPECT_GE(passes, 3);
    EXPECT_GT(nearest, 5);
    // The target has no orders to shoot, so damage to the pilot would come from touching
    // something.
    EXPECT_EQ(pilot.GetDamageRatio(), 0);
    EXPECT_GT(CountEvents("ShipHit"), 10);
}

// One stays where he is and turns round, the other keeps beside his friend.
TEST_F(Fights, GuardsFaceTheirTargetsAndStayWithTheirFriends) {
    // The path's end is 90 kilometres off. At 80 metres per second the two rounds of 60 seconds
    // cover less than 10, so the ship is still under way when its speed is checked.
    Ship& mule = field->Add("Ship Mule", "Mule", Friend, field->At(0, 0, 0),
                            "'FlyPath', {'Points' => {vector(0, 10000000, 90000)}, 'SpeedLimit' => 80}");
    Ship& escort = field->Add("Ship Kestrel", "Escort", Friend, field->At(900, 0, -2000),
                              "'Defend', {'Protected' => 'Mule'}");
    Ship& intruder = field->Add("Ship Mule", "Intruder", Enemy, field->At(9000, 0, -1200));
    Ship& tower = field->Add("Ship Kestrel", "Tower", Friend, field->At(9000, 0, 0),
                             "'PassiveAttack', {'Target' => 'Intruder'}");
    // Guarding must work with long and with short steps. The ships aren't put back between the
    // rounds; the second goes on where the first ended.
    for (const int fps : {20, 200}) {
        field->game.clock.fixedStep = 1.0f / static_cast<float>(fps);
        // Time for the escort to catch up from 2000 metres behind; only the 20 seconds after it
        // are measured.
        field->Fight(40);
        double farthest = 0;
        field->Fight(20, [&] {
            farthest = std::max(farthest, GetDistance(escort, mule));
            return false;
        });
        EXPECT_LT(farthest, 450) << fps;
        EXPECT_GT(mule.GetSpeed(), 50);
    }
    // The target is behind the tower, towards negative z. When the tower's back points along
    // positive z, its nose points at the target; at the start this value is -1.
    EXPECT_GT(ToWorld(tower.GetOrientation(), {0, 0, -1}).z, 0.9f);
    EXPECT_GT(intruder.GetDamageRatio() + CountEvents("ShipHit"), 5);
}

// Also one without orders, as a player's ship is: who it is shows when he hits.
TEST_F(Fights, EscortsNoticeWhoShootsAtTheirFriend) {
    Ship& mule = field->Add("Ship Mule", "Mule", Enemy, field->At(0, 0, 0));
    Ship& escort = field->Add("Ship Kestrel", "Escort", Enemy, field->At(200, 0, 0),
                              "'Defend', {'Protected' => 'Mule'}");
    Ship& player = field->Add("Ship Kestrel", "Player", Friend, field->At(0, 0, -900));
    // The cast counts on 'Defend' being the escort's first task and a kind of DiscreteAttack;
    // without a task there is nothing to ask.
    const auto getTarget = [&] {
        return static_cast<const DiscreteAttack&>(*escort.GetAI().GetTask(0)).GetTarget();
    };
    field->Fight(3);
    // Being of another side and near isn't enough: nobody has fired yet.
    EXPECT_EQ(getTarget(), nullptr);
    const auto provoke = [&] {
        // The trigger is pulled before each step until the escort has chosen a target, for at most
        // 10 seconds.
        field->Fight(10, [&] {
            player.GetWeapons().Fire(ShotTarget(&mule), Weapon::Primary);
            return getTarget() != nullptr;
        });
        EXPECT_EQ(getTarget(), &player);
        player.GetWeapons().StopAll();
    };
    provoke();
    field->Fight(30);
    EXPECT_EQ(getTarget(), nullptr) << "he has gone on in peace";

    for (const Side side : {Neutral, Enemy}) { // a script makes peace, also while they were saved
        // The round before may have left the player on another side, so he becomes an opponent
        // again and returns to his place behind the mule before he shoots.
        player.GetDescription()->Hostility = Friend;
        player.SetPosition(field->At(0, 0, -900));
        player.SetOrientation({});
        provoke();
        // In the second round the escort's tasks are written to his record and made anew, and the
        // peace must reach the new ones as well.
        if (side == Enemy) {
            escort.GetAI().SaveTasks();
            escort.GetAI().LoadTasks();
        }
        player.GetDescription()->Hostility = side;
        // One second is enough here, while a shooter who merely falls silent was given 30 above.
        field->Fight(1);
        EXPECT_EQ(getTarget(), nullptr) << side;
    }
}

TEST_F(Fights, EscortsForgiveStrayShotsOfTheirOwnSide) {
    Ship& mule = field->Add("Ship Mule", "Mule", Neutral, field->At(0, 0, 0));
    Ship& escort = field->Add("Ship Kestrel", "Escort", Friend, field->At(200, 0, 0),
                              "'Defend', {'Protected' => 'Mule'}");
    Ship& clumsy = field->Add("Ship Kestrel", "Clumsy", Friend, field->At(0, 0, -900));
    field->Fight(10, [&] {
        clumsy.GetWeapons().Fire(ShotTarget(&mule), Weapon::Primary);
        return CountEvents("ShipHit") > 0;
    });
    // Gives the escort time to react to the hit; asked at once, he might not have noticed it yet.
    field->Fight(1);
    // Without a hit the missing target would prove nothing.
    EXPECT_GT(CountEvents("ShipHit"), 0);
    EXPECT_EQ(static_cast<const DiscreteAttack&>(*escort.GetAI().GetTask(0)).GetTarget(), nullptr);
}

// However he flies who doesn't fight back.
TEST_F(Fights, ThreeRaidersAreADanger) {
    field->game.clock.fixedStep = 0.05f;
    struct {
        // At 0.5 radians per second, 100 metres per second make a circle of 200 metres radius and
        // 200 one of 400.
        float speed, turn; // metres and radians per second
    } const ways[] = {{40, 0}, {200, 0}, {100, 0.5f}, {200, 0.5f}};
    for (const auto& way : ways) {
        std::vector<double> times;
        for (std::uint32_t seed = 1; seed <= 3; ++seed) {
            SeedRandom(seed);
            Ship& target = field->Add("Ship Kestrel", "Target", Friend, field->At(0, 0, 0));
            std::vector<Ship*> raiders;
            for (int i = 0; i < 3; ++i) {
                raiders.push_back(
                    &field->Add("Ship Scorpion", ("Raider " + std::to_string(i)).c_str(), Enemy,
                                field->At(400 * i - 400, 100 * i, 2500),
                                "'AvoidCollision', {}, 'DiscreteAttack', {'Target' => 'Target'}", 1));
                field->Turn(*raiders.back());
            }
            float heading = 0;
            times.push_back(field->Fight(200, [&] {
                // With steps of 0.05 seconds, a turn of 0.5 adds 0.025 radians each time. The
                // velocity is set along the new heading, so the target flies where it looks.
                heading += way.turn * field->game.clock.fixedStep;
                target.SetOrientation(N5mQuaternion().SetAxisAngle({0, 1, 0}, heading));
                target.SetVelocity(ToWorld(target.GetOrientation(), {0, 0, way.speed}));
                return target.IsExploded();
            }));
            field->Remove(target);
            for (Ship* raider : raiders)
                field->Remove(*raider);
        }
        std::ranges::sort(times);
        // The middle of three sorted times, so one of the fights may last longer or fail.
        EXPECT_LT(times[1], 80) << way.speed << " m/s, " << way.turn;
    }
}

TEST_F(Fights, WhoeverStandsStillIsHitMoreThanWhoeverFlies) {
    field->game.clock.fixedStep = 0.05f;
    const auto countHits = [&](float speed) {
        const int before = CountEvents("ShipHit");
        // Both speeds get the same eight seeds, so they begin with the same luck.
        for (std::uint32_t seed = 1; seed <= 8; ++seed) {
            SeedRandom(seed);
            Ship& target = field->Add("Ship Kestrel", "Target", Friend, field->At(0, 0, 0));
            // The target must last the full 100 seconds; if it were shot down early, fewer hits
            // would be counted for the easier one.
            target.GetShipRecord()->GodsMode = 1;
            Ship& raider = field->Add("Ship Scorpion", "Raider", Enemy, field->At(400, 100, 2500),
                                      "'DiscreteAttack', {'Target' => 'Target'}", 1);
            field->Turn(raider);
            field->Fight(100, [&] {
                // Set again before each step, so that nothing else can change the speed for long.
                target.SetVelocity({0, 0, speed});
                return false;
            });
            field->Remove(target);
            field->Remove(raider);
        }
        return CountEvents("ShipHit") - before;
    };
    EXPECT_GT(countHits(0), countHits(150));
}

// He who must turn after his target goes on flying.
TEST_F(Fights, NobodyHangsStill) {
    // The target is 330 metres behind a pilot who looks ahead, so he has to turn right round.
    field->Add("Ship Mule", "Target", Friend, field->At(0, 0, -330));
    Ship& pilot = field->Add("Ship Pelican", "Pilot", Enemy, field->At(0, 0, 0),
                             "'DiscreteAttack', {'Target' => 'Target'}", 0);
    field->Fight(2.5);
    EXPECT_GT(pilot.GetSpeed(), 20);
}

TEST_F(Fights, EndWithTheLastEnemy) {
    field->Add("Ship Scorpion", "First", Enemy, field->At(300, 0, 1500));
    field->Add("Ship Scorpion", "Second", Enemy, field->At(-300, 0, 1500));
    Ship& pilot = field->Add("Ship Kestrel", "Pilot", Friend, field->At(0, 0, 0));
    Order(pilot, "'DiscreteAttack', {'Target' => {'First', 'Second'}}");
    // The task must end by itself: a result of about 200 would mean that he was still at it.
    const double time = field->Fight(200, [&] { return pilot.GetAI().GetTaskCount() == 0; });
    EXPECT_LT(time, 200);
    // One 'Attack' for the order, though it names two targets. The next order finds only wrecks
    // and adds one more.
    EXPECT_EQ(CountEvents("Attack"), 1);
    Order(pilot, "'DiscreteAttack', {'MultipleTargets' => 1}");
    field->Fight(2);
    EXPECT_EQ(CountEvents("Attack"), 2) << "without an enemy there is nothing to do";
}

TEST_F(Fights, EndWhenAScriptMakesPeace) {
    Ship& enemy = field->Add("Ship Mule", "Mule", Enemy, field->At(0, 0, 1500));
    enemy.GetShipRecord()->GodsMode = 1;
    Ship& pilot = field->Add("Ship Kestrel", "Pilot", Friend, field->At(0, 0, 0),
                             "'DiscreteAttack', {'MultipleTargets' => 1}");
    const auto countHits = [this](double seconds) {
        const int before = CountEvents("ShipHit");
        field->Fight(seconds);
        return CountEvents("ShipHit") - before;
    };
    EXPECT_GT(countHits(20), 0);
    // With 'MultipleTargets' he picks his targets by their side, so a change in the record must
    // end the attack.
    enemy.GetDescription()->Hostility = Friend;
    field->Fight(3); // shots in the air
    EXPECT_EQ(countHits(20), 0);
    EXPECT_EQ(pilot.GetAI().GetTaskCount(), 0);
    // A target given by name is attacked whatever its side, even a friend.
    Order(pilot, "'DiscreteAttack', {'Target' => 'Mule'}");
    EXPECT_GT(countHits(20), 0) << "as he was told";
}

// What is written is read again, whether the others live, wait or are gone.
TEST_F(Fights, TasksComeBackFromTheirRecords) {
    field->Add("Ship Mule", "Mule", Friend, field->At(0, 0, 5000));
    Ship& pilot = field->Add("Ship Kestrel", "Pilot", Friend, field->At(0, 0, 0));
    const std::string orders[] = {
        "'DiscreteAttack', {'Target' => {'Mule', 'Pilot'}, 'System' => 'Engines'}",
        "'DiscreteAttack', {'MultipleTargets' => 1}",
        "'Defend', {'Protected' => 'Mule', 'Displacement' => 2}",
        "'RocketAttack', {'Emmitor' => 'Mule'}",
        "'PassiveAttack', {'Target' => 'Mule', 'MissAngle' => 2}",
    };
    dmShip& record = *pilot.GetShipRecord();
    // Saves the tasks to the ship's record and gives the first as text, its type and then its
    // parameters, so that two states can be compared as strings.
    const auto write = [&] {
        pilot.GetAI().SaveTasks();
        Storage storage;
        StoreScriptValue(*field->game.vm, record.AI[0].Parameters.Get(), storage);
        return std::string(record.AI[0].Type.View()) + " " + storage.Text();
    };
    for (const std::string& order : orders) {
        Order(pilot, order);
        const std::string first = write();
        pilot.GetAI().LoadTasks();
        // The first text came from the task as ordered, this one from the task made out of the
        // record; a value lost on the way would show as a difference.
        EXPECT_EQ(write(), first);
        // The task that was read back must also run without trouble.
        field->Fight(0.5);
    }
}

// Where it is crowded, they run into each other, and get away again.
TEST_F(Fights, NobodyGetsStuckInAnother) {
    field->game.clock.fixedStep = 0.05f;
    // From -500 to 500 metres, so all points lie in one square at the height where the ships
    // start.
    const auto aside = [] { return std::to_string(RandomFraction() * 1000 - 500); };
    const auto flySomewhere = [&] {
        return "'Fly', {'Point' => vector(" + aside() + ", 10000000, " + aside() + "), 'Radius' => 80}";
    };
    std::vector<Ship*> ships;
    for (int i = 0; i < 14; ++i) {
        ships.push_back(&field->Add(i % 4 ? "Ship Kestrel" : "Ship Mule", std::to_string(i).c_str(), Friend,
                                    field->At(60 * i - 400, 0, i % 3 * 70), flySomewhere()));
        // Collisions mustn't thin out the crowd during the two minutes.
        ships.back()->GetShipRecord()->GodsMode = 1;
    }
    std::map<std::pair<Ship*, Ship*>, double> together; // seconds
    double longest = 0;
    field->Fight(120, [&] {
        for (Ship* one : ships) {
            // Whoever has arrived gets a new point at once, which keeps all of them moving through
            // the square.
            if (one->GetAI().GetTaskCount() == 0)
                Order(*one, flySomewhere());
            for (Ship* other : ships) {
                double& time = together[{one, other}];
                // Comparing the pointers counts each pair once. Touching means closer than 0.7 of
                // both radii together: 21 metres for radii of 20 and 10.
                const bool touches =
                    one < other && GetDistance(*one, *other) < 0.7 * (one->GetRadius() + other->GetRadius());
                // The 0.05 is the fixed step set above and must change with it. A single step
                // apart starts the count again, so only unbroken contact adds up.
                time = touches ? time + 0.05 : 0;
                longest = std::max(longest, time);
            }
        }
        return false;
    });
    EXPECT_LT(longest, 10);
    // Had nobody ever touched, the limit above would be met without testing anything.
    EXPECT_GT(longest, 0) << "it was crowded";
}

// The ground may be on any side of him.
TEST_F(Fights, NobodyIsLiftedIntoAnAsteroid) {
    field->game.starSystem = std::make_unique<LonelyRock>();
    field->Add("Ship Mule", "Mule", Friend, field->At(0, 0, -6000));
    // 440 metres from the centre is 40 above the rock. All pilots look along z, so the rock is
    // ahead of the first, behind the second and beside the third.
    for (const TVector<double>& side : {TVector<double>{0, 0, -1}, {0, 0, 1}, {1, 0, 0}}) {
        Ship& pilot = field->Add("Ship Scorpion", "Pilot", Enemy, field->At(0, 0, 0) + side * 440,
                                 "'DiscreteAttack', {'Target' => 'Mule'}", 1);
        field->Fight(2);
        // After two seconds he must have doubled his height, from 40 metres to more than 80.
        EXPECT_GT((pilot.GetPosition() - field->At(0, 0, 0)).Length(), 480) << side.x << side.z;
        field->Remove(pilot);
    }
    // His target doesn't exist, so he has nowhere to fly while the rock is just ahead of him.
    Ship& early = field->Add("Ship Scorpion", "Early", Enemy, field->At(0, 0, -440),
                             "'DiscreteAttack', {'Target' => 'Not there yet'}", 1);
    field->Fight(2);
    EXPECT_FALSE(early.IsExploded());
}

TEST_F(Fights, NobodyFollowsIntoAnAsteroid) {
    field->game.starSystem = std::make_unique<LonelyRock>();
    // The friend hangs only 50 metres above the rock, so keeping close to him would lead the pilot
    // into it.
    field->Add("Ship Mule", "Mule", Friend, field->At(0, 0, -450));
    for (const char* const task : {"'Follow', {'Target' => 'Mule'}", "'Defend', {'Protected' => 'Mule'}"}) {
        Ship& pilot = field->Add("Ship Kestrel", "Pilot", Friend, field->At(0, 0, -2500), task);
        double nearest = 1e9;
        field->Fight(60, [&] {
            nearest = std::min(nearest, (pilot.GetPosition() - field->At(0, 0, 0)).Length());
            return false;
        });
        // 600 metres from the centre leaves 200 above the surface at the closest moment of the
        // flight.
        EXPECT_GT(nearest, 600) << task;
        field->Remove(pilot);
    }
}

TEST_F(Fights, WhoeverFliesLowIsShotDown) {
    field->game.clock.fixedStep = 0.05f;
    // The target hangs 120 metres above the ground, so raiders who dive at it have little room to
    // pull out.
    field->game.starSystem = std::make_unique<Plain>(120);
    const Ship& low = field->Add("Ship Kestrel", "Low", Friend, field->At(0, 0, 0));
    std::vector<Ship*> raiders;
    for (const char* const name : {"Raider 1", "Raider 2"})
        raiders.push_back(&field->Add("Ship Scorpion", name, Enemy,
                                      field->At(raiders.empty() ? -300 : 300, 800, -3000),
                                      "'DiscreteAttack', {'Target' => 'Low'}", 1));
    // Starts above the raiders' first height of about 920 metres, so the first step already
    // replaces it.
    float lowest = 1000;
    field->Fight(150, [&] {
        for (const Ship* raider : raiders)
            lowest = std::min(lowest, raider->altitude);
        return low.IsExploded();
    });
    EXPECT_TRUE(low.IsExploded());
    // Holds for both raiders over the whole fight: a dive must end more than 40 metres above the
    // ground.
    EXPECT_GT(lowest, 40);
}

// Without his autopilot or his engine he is no danger any more, only a target.
TEST_F(Fights, HardlyAnybodyHangsStillBeforeHeIsShotDown) {
    struct Fighter {
        Ship& ship;
        double hangs = 0; // seconds
    };
    field->game.clock.fixedStep = 0.05f;
    // Both are summed over five fights with eight ships each, 40 fighters in all.
    int lost = 0, hung = 0;
    for (std::uint32_t seed = 1; seed <= 5; ++seed) {
        SeedRandom(seed);
        std::vector<Fighter> fighters;
        for (int i = 0; i < 8; ++i) {
            const bool isEnemy = i % 2;
            const char* const type = i == 7 ? "Ship Goshawk" : isEnemy ? "Ship Scorpion" : "Ship Kestrel";
            fighters.push_back({field->Add(type, std::to_string(i).c_str(), isEnemy ? Enemy : Friend,
                                           field->At(100 * i, 0, isEnemy ? 4000 : 0),
                                           "'DiscreteAttack', {'MultipleTargets' => 1}", 2)});
            if (isEnemy)
                field->Turn(fighters.back().ship);
        }
        field->Fight(120, [&] {
            for (Fighter& fighter : fighters) {
                // He needs both systems to fly; losing one is enough to start the count.
                const bool flies = fighter.ship.IsSystemWorking(AutopilotSystem) &&
                                   fighter.ship.IsSystemWorking(PlanetaryEngines);
                const double before = fighter.hangs;
                // A repair or his end sets the time back to 0, so only an unbroken spell can reach
                // the limit.
                fighter.hangs = flies || fighter.ship.IsExploded() ? 0 : before + 0.05;
                // Counts the one step in which the time passes 5 seconds, so a long spell adds 1
                // and not 1 for each step.
                hung += before <= 5 && fighter.hangs > 5;
            }
            return false;
        });
        for (Fighter& fighter : fighters) {
            // Asked before the ship is removed, as the reference mustn't be used afterwards.
            lost += fighter.ship.IsExploded();
            field->Remove(fighter.ship);
        }
    }
    EXPECT_GT(lost, 15);
    // Fewer than one spell for ten lost ships: with 20 lost, one is allowed and two are too many.
    EXPECT_LT(hung * 10, lost) << hung << " of " << lost;
}
