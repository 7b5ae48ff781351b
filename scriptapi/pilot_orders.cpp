/*
 * Turns the arguments of a script's order into a task for a ship. MakePilotTask looks the name up
 * in Orders, and the entry found gives the task's name in the record and, where there is one, a
 * function that fills the table through Parameters. Argument 0 is the name, so an order's own
 * arguments begin at 1. Compose goes back into MakePilotTask for its parts, so orders can be
 * nested.
 */
#include "scriptapi/pilot_orders.h"

#include "engine/script/table.h"
#include "scriptapi/race_value.h"
#include "scriptapi/world_object.h"
#include "world/race.h"

#include <cmath>

namespace {

// Fills the table that the task will read. Argument 0 is the task's name.
class Parameters {
public:
    Parameters(N5cList& list, const char* task)
        : arguments(list)
        , task(task)
        , table(N5cHandle::New<N5cTable>()) {}

    bool Has(std::uint32_t index) const { return arguments.Has(index); }
    bool IsObject(std::uint32_t index) const { return arguments.At(index).As<ObjectMetatable>(); }
    bool IsVector(std::uint32_t index) const { return arguments.Vector(index); }
    bool IsText(std::uint32_t index) const { return arguments.At(index).As<N5cString>(); }
    N5cHandle At(std::uint32_t index) const { return arguments.At(index); }
    double GetNumber(std::uint32_t index) const { return arguments.Number(index); }
    N5String GetText(std::uint32_t index) const { return arguments.Text(index); }

    template <class Value>
    void Set(const char* key, const Value& value) {
        table.Member(key).Set(value);
    }
    // The table gets the object's name, not a pointer, so the task doesn't hold on to the object
    // itself.
    void Object(const char* key, std::uint32_t index) { Set(key, NeedObject(arguments, index, task).Name); }
    void Ship(const char* key, std::uint32_t index) { Set(key, NeedShip(arguments, index, task).Name); }
    void Vector(const char* key, std::uint32_t index) {
        Set(key, N5cHandle::New<N5cVector>(arguments.NeedVector(index, task)));
    }
    void Number(const char* key, std::uint32_t index) { Set(key, arguments.Number(index)); }
    void Text(const char* key, std::uint32_t index) { Set(key, arguments.Text(index)); }
    // Passes the script's value on as it is, without checking its type. Use it where several types
    // are allowed.
    void Itself(const char* key, std::uint32_t index) { Set(key, arguments.At(index)); }

    // The names of those of a table that still exist, or of the only one.
    void Objects(const char* key, std::uint32_t index) {
        N5cHandle names = N5cHandle::New<N5cTable>();
        const N5cHandle objects = arguments.At(index);
        // Entries that are no longer objects are skipped: of three ships with one gone, two names
        // remain.
        for (std::uint32_t i = 0; i < objects.Count(); ++i)
            if (const dmLocationObject* object = AsWorldObject(objects.ValueAt(i)))
                names.As<N5cTable>()->Append(*N5cHandle::New<N5cString>(object->Name));
        // Tells a single object from an empty table. A table whose objects have all gone gives an
        // empty list, while a lone value that yields no object is left to NeedObject to refuse.
        if (names.Count() == 0 && !objects.As<N5cTable>())
            names.As<N5cTable>()->Append(*N5cHandle::New<N5cString>(NeedObject(arguments, index, task).Name));
        Set(key, names);
    }

    const CallArguments arguments;
    const char* const task;
    const N5cHandle table;
};

// Takes no target, a strategy as text, one object or a table of objects. Without a named target
// the task is marked for several: 'Attack' alone sets MultipleTargets and ends there, and with a
// text that text becomes the Strategy as well.
void Attack(Parameters& to) {
    if (!to.Has(1) || to.IsText(1))
        to.Set("MultipleTargets", 1);
    if (!to.Has(1))
        return;
    if (to.IsText(1))
        to.Itself("Strategy", 1);
    else if (to.IsObject(1))
        to.Object("Target", 1);
    else
        to.Objects("Target", 1);
    if (to.Has(2))
        to.Text("System", 2);
}

// The type of argument 1 decides the form: an object with point and normal, a point with an
// optional radius, or else the number of an asteroid with a point. The test for an object and a
// vector must come before the last form, which reads whatever is left as a number.
void Land(Parameters& to) {
    if (to.IsObject(1)) {
        to.Object("Target", 1);
        to.Vector("Point", 2);
        to.Vector("Normal", 3);
    } else if (to.IsVector(1)) {
        to.Vector("Point", 1);
        if (to.Has(2))
            to.Number("Radius", 2);
    } else {
        to.Number("Asteroid", 1);
        to.Vector("Point", 2);
    }
}

void FlyPath(Parameters& to) {
    constexpr double usualRadius = 300; // metres
    to.Itself("Points", 1);
    // The radius is set in any case, to 300 when it is left out. The later arguments get no key
    // when they are missing.
    to.Set("Radius", to.Has(2) ? to.At(2) : ScriptNumber(usualRadius));
    // The order of these keys is the order of arguments 3 to 6. Argument 5, for example, is read
    // at i = 2 and becomes "Height".
    constexpr const char* others[] = {"Next", "Strict", "Height", "SpeedLimit"};
    for (std::uint32_t i = 0; i < std::size(others); ++i)
        if (to.Has(i + 3))
            to.Itself(others[i], i + 3);
}

// A table such as {'Fly', point} or a list, as the arguments of a call.
N5cHandle ToArguments(const N5cHandle& value) {
    if (value.As<N5cList>())
        return value;
    N5cHandle list = N5cHandle::New<N5cList>();
    // A list is built from its end, because a new node takes the rest as its tail. For {'Fly',
    // point} the node for point is made first at i = 1, then 'Fly' is put before it at i = 0.
    for (std::uint32_t i = value.Count(); i-- > 0;)
        list = N5cHandle::New<N5cList>(value.ValueAt(i).Get(), list.As<N5cList>());
    return list;
}

void Compose(Parameters& to) {
    N5cHandle tasks = N5cHandle::New<N5cTable>();
    for (std::uint32_t i = 1; to.Has(i); ++i) {
        // Each argument is a whole order of its own, as a list or a table. If one of them has an
        // unknown name, the exception ends the whole composite.
        const dmShipTask part = MakePilotTask(*ToArguments(to.At(i)).As<N5cList>());
        N5cHandle entry = N5cHandle::New<N5cTable>();
        entry.Member("Type").Set(part.Type);
        // An order without a function to fill its table has no parameters, and its entry then has
        // no "Table" key.
        if (part.Parameters)
            entry.Member("Table").Set(part.Parameters);
        tasks.As<N5cTable>()->Append(*entry);
    }
    to.Set("Tasks", tasks);
    to.Set("Current", 0);
}

// Joins the name that scripts use with the name in the record; the two differ for "Attack", which
// is stored as "DiscreteAttack". Without a fill function the task gets no table at all.
struct Order {
    const char* name;
    const char* task; // its name in the ship's record
    void (*fill)(Parameters& to) = nullptr;
};

// An empty function isn't the same as none: "Crash" gets an empty table, "Stop" an empty handle.
constexpr Order Orders[] = {
    {"AvoidCollision", "AvoidCollision"},
    {"Leave", "Leave"},
    {"TakeOff", "TakeOff"},
    {"BreakUp", "BreakUp"},
    {"Stop", "Stop"},
    {"Attack", "DiscreteAttack", Attack},
    {"DiscreteAttack", "DiscreteAttack", Attack},
    {"Defend", "Defend",
     [](Parameters& to) {
         to.Object("Protected", 1);
         to.Set("MultipleTargets", 1);
     }},
    {"RocketAttack", "RocketAttack",
     [](Parameters& to) {
         to.Object("Emmitor", 1);
         to.Set("MultipleTargets", 1);
     }},
    {"PassiveAttack", "PassiveAttack",
     [](Parameters& to) {
         to.Object("Target", 1);
         if (to.Has(2))
             to.Number("MissAngle", 2);
     }},
    {"Racing", "Racing",
     [](Parameters& to) {
         // The track may come from a race value, which knows its track's name, or directly as
         // text. AsRace gives null for other values, and then NeedText takes over.
         const dmRace* const race = AsRace(to.At(1));
         to.Set("Track", race ? race->TrackName : to.arguments.NeedText(1, to.task));
         to.Number("Offset", 2);
         to.Number("Position", 3);
         to.Number("Speed", 4);
         to.Number("Looped", 5);
     }},
    {"FlyBy", "FlyBy", [](Parameters& to) { to.Ship("Target", 1); }},
    {"Bombing", "Bombing", [](Parameters& to) { to.Objects("Targets", 1); }},
    {"FlyPath", "FlyPath", FlyPath},
    {"FlyToObject", "FlyToObject",
     [](Parameters& to) {
         to.Object("Target", 1);
         if (to.Has(2))
             to.Number("Radius", 2);
         if (to.Has(3))
             to.Vector("Point", 3);
     }},
    {"Dock", "Dock", [](Parameters& to) { to.Object("Target", 1); }},
    {"LandOnPort", "LandOnPort", [](Parameters& to) { to.Object("Target", 1); }},
    {"Fly", "Fly",
     [](Parameters& to) {
         if (to.IsVector(1))
             to.Vector("Point", 1);
         else
             to.Itself("Point", 1);
         if (to.Has(2))
             to.Number("Radius", 2);
         if (to.Has(3))
             to.Text("Location", 3);
     }},
    {"LandOnObject", "LandOnObject", Land},
    {"Follow", "Follow",
     [](Parameters& to) {
         to.Ship("Target", 1);
         to.Vector("Displacement", 2);
     }},
    {"Football", "Football",
     [](Parameters& to) {
         to.Object("Field", 1);
         // Any number but 0 means team 1. Likewise any role but "defender", an empty one included,
         // becomes 1.
         to.Set("Team", to.GetNumber(2) != 0 ? 1 : 0);
         to.Set("Role", to.GetText(3) == "defender" ? 0 : 1);
     }},
    {"TempShip", "TempShip", [](Parameters&) {}},
    {"Crash", "Crash", [](Parameters&) {}},
    {"Composite", "Composite", Compose},
};

} // namespace

dmShipTask MakePilotTask(N5cList& arguments) {
    const N5String name = CallArguments(arguments).Text(0);
    for (const Order& order : Orders) {
        if (name != order.name)
            continue;
        if (!order.fill)
            return {order.task, {}};
        // The checks get the name that the script wrote, not the one in the record, so a complaint
        // about 'Attack' speaks of "Attack".
        Parameters parameters(arguments, order.name);
        order.fill(parameters);
        return {order.task, parameters.table};
    }
    throw N5cException("constructing Task: undefined task type '" + name + "'");
}
