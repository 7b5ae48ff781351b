#include "game/running_game.h"
#include "mission/mission.h"
#include "mission/placement.h"
#include "scriptapi/scenario_functions.h"
#include "scriptapi/world_object.h"
#include "stations/ball_game.h"
#include "world/ball.h"
#include "world/position.h"
#include "world/world.h"

// Ships play ball where a script builds a field for them.

namespace {

GameField* FindField(const CallArguments& arguments, const char* function) {
    return dynamic_cast<GameField*>(FindObjectByDescription(NeedObject(arguments, 0, function)));
}

N5cHandle EnterField(Mission& mission, dmLocation& location, std::unique_ptr<dmLocationObject> record) {
    dmLocationObject& object = *location.AddObject(std::move(record));
    object.ApplyTypeRecord();
    mission.objects.Create(object);
    return N5cHandle::New<ObjectMetatable>(&object);
}

} // namespace

// A name, which may be missing; latitude and longitude in degrees with a height; the size; the part of its
// width that the goals have; a location.
N5cHandle CreateFootball(Mission& mission, const CallArguments& arguments) {
    constexpr char function[] = "scenario.createFootball";
    const std::uint32_t first = arguments.Vector(0) ? 0 : 1;
    const TVector<double>& place = arguments.NeedVector(first, function);
    dmLocation& location = arguments.Has(first + 3) ? NeedLocation(mission, arguments, first + 3, function)
                                                    : NeedPlayerLocation(mission);
    auto field = std::make_unique<dmFootballField>();
    field->Dimensions = arguments.NeedVector(first + 1, function).ToFloat();
    field->GateWidth = arguments.Float(first + 2);
    field->Name = first == 1 ? arguments.Text(0) : mission.game.world->MakeUniqueName("object");
    mission.game.world->AddUsedName(field->Name.View());
    field->Model = "models\\FoolballField\\ygol_01.N5T";
    field->GateModel = "models\\FoolballField\\vorotina_01.N5T";
    field->Latitude = place.x * RadiansPerDegree;
    field->Longitude = place.y * RadiansPerDegree - location.GetGroundTurn();
    field->Altitude = place.z;
    field->Orientation = TurnIntoFrame(
        {}, HorizonFrame(SphericalPosition{field->Latitude, field->Longitude, 1}.ToPoint().ToFloat()));
    field->OnGround = 1;
    return EnterField(mission, location, std::move(field));
}

N5cHandle CanStartFootball(Mission&, const CallArguments& arguments) {
    return ScriptNumber(FindField(arguments, "scenario.canStartFootball") != nullptr);
}

// The field; the seconds that the ball rests after a goal, and what it loses of its speed in one.
N5cHandle StartFootball(Mission& mission, const CallArguments& arguments) {
    const GameField* const field = FindField(arguments, "scenario.startFootball");
    if (!field)
        return {};
    constexpr float usual = 0.7f;
    auto ball = std::make_unique<dmBall>();
    ball->Model = "models\\FootballBall\\Ball_01.N5T";
    ball->Name = mission.game.world->MakeUniqueName("ball");
    ball->Interval = arguments.Float(1, usual);
    ball->Inertia = arguments.Float(2, usual);
    ball->Field = field->GetDescription()->Name;
    SetCentrePosition(*ball, field->GetCentre());
    return EnterField(mission, *field->GetDescription()->location, std::move(ball));
}
