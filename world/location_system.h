#pragma once

#include "engine/core/text.h"
#include "engine/core/vector.h"
#include "engine/core/weak.h"
#include "world/record_list.h"

class dmLocation;
class dmLocationObject;
class dmPlanet;
class dmWorld;

// A star and the locations round it.
class dmLocationSystem : public WeakTarget {
public:
    explicit dmLocationSystem(dmWorld* world);
    dmLocationSystem(const dmLocationSystem&) = delete;
    dmLocationSystem& operator=(const dmLocationSystem&) = delete;
    virtual ~dmLocationSystem();

    dmLocation* AddLocation(std::unique_ptr<dmLocation> location);

    // By their exact names; null when there is none.
    dmLocation* FindLocation(std::string_view name) const;
    dmPlanet* FindPlanet(std::string_view name) const;
    dmLocationObject* FindObject(std::string_view name) const;

    dmWorld* const world;
    RecordList<dmLocation> locations;
    int RenderSpecialStar = 0;
    N5String Name;
    N5String Text;
    N5String ResourcePath;
    N5String SunINIFile;
    N5String StarsINIFile;
    N5String SpecialStarName;
    N5mVector SunDirection;
    std::uint32_t SunDiffuse = 0; // red in the lowest byte, then green, blue and 255
    std::uint32_t SunAmbient = 0;
};
