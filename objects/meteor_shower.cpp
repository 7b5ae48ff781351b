/*
 * Writes the meteor settings of a mission as script assignments and reads them back from a script
 * table. Default settings write nothing at all.
 */
#include "objects/meteor_shower.h"

#include "engine/script/storage.h"
#include "world/read_values.h"

void MeteorShower::Write(Storage& storage) const {
    if (*this == MeteorShower())
        return;
    // Nine significant digits are enough to bring a float back exactly.
    const auto write = [&](const char* name, float value) {
        storage.Printf("scenario.meteors.%s = %.9g;\n", name, static_cast<double>(value));
    };
    write("density", density);
    write("speed", speed);
    write("damage", damage);
    write("maserDamage", maserDamage);
    storage.Printf("scenario.meteors.direction = vector(%.9g,%.9g,%.9g);\n", static_cast<double>(direction.x),
                   static_cast<double>(direction.y), static_cast<double>(direction.z));
}

void MeteorShower::Read(const N5cHandle& table) {
    // Goes through SetDensity, because the table may hold anything: 1.7 becomes 1.
    if (float read = 0; ReadOptional(table, "density", read))
        SetDensity(read);
    ReadOptional(table, "speed", speed);
    ReadOptional(table, "direction", direction);
    ReadOptional(table, "damage", damage);
    ReadOptional(table, "maserDamage", maserDamage);
}
