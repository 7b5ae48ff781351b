#pragma once

#include "effects/depth_cover.h"
#include "engine/gui/strip.h"
#include "engine/render/node_pose.h"
#include "engine/render/render_targets.h"
#include "player/screen_view.h"

#include <array>
#include <cmath>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class N5tNode;
class N5tScene;
class ShipTarn;

// Where an instrument lies in the picture of all: its middle and its size are parts of that, from the left
// upper corner.
struct CabinPlace {
    float x = 0, y = 0, width = 0, height = 0;
    bool Has(float atX, float atY) const {
        return std::abs(atX - x) < width / 2 && std::abs(atY - y) < height / 2;
    }
};

// How much of an axis a vector is.
inline float GetPart(const N5mVector& of, const N5mVector& axis) {
    return of.DotWith(axis) / axis.LengthSquared();
}

// What the pilot sees of his own ship from inside. The model's origin is between his eyes. Whatever shows a
// picture has a node for its place: node_stand.h.
class CabinaBase {
public:
    virtual ~CabinaBase();
    CabinaBase(const CabinaBase&) = delete;
    CabinaBase& operator=(const CabinaBase&) = delete;

    virtual void Update(float time, float strain); // it trembles, and what hangs there swings
    void Draw();                                   // in the ship's frame
    void Cover();                                  // only its depths, where it hides what is outside

    void AddScene(const N5String& model); // that a mission puts there
    void ClearScenes();

    struct ScreenSpot {
        float x, y, width; // its middle; parts of the screen
    };
    std::optional<ScreenSpot> FindOnScreen(const char* node) const; // nothing without the node
    virtual bool ShowsRadar() const { return false; }
    // Where the screens between these sides begin; parts of the screen.
    virtual float FindTop(float /*left*/, float /*right*/) const { return 1; }
    virtual IDirect3DTexture9* GetCursor() const {
        return nullptr;
    } // of the mouse that steers; null: the usual

    // ---- The mouse, while it points

    virtual bool ShowsMenu() const { return false; } // then no windows lie over the picture
    virtual bool ShowsCaller() const { return false; }
    virtual float GetCallerBottom() const { return 0; } // of his picture, a part of the screen
    virtual bool Press() { return false; }              // true when there was something to press
    virtual void LetGo() {}
    virtual bool Scroll(int /*rows*/) { return false; }

protected:
    CabinaBase(ShipTarn& ship, const std::string& model);

    ScreenView GetView() const; // of what stands in the cockpit
    const N5tScene& GetModel() const { return *scene; }
    N5tNode* FindNode(const char* name) const;
    // To draw instruments into: as large as they are on the screen, in parts of it, so that their texts are
    // sharp.
    static RenderTargetSet* MakePicture(float width, float height);
    struct Face { // that shows a part of a picture
        N5mMatrix stand;
        CabinPlace part;
    };
    static void Fill(N5wStrip& strip, const std::vector<Face>& faces);
    void DrawPicture(const N5mMatrix& place, const N5wStrip& faces, IDirect3DTexture9& picture) const;
    virtual void DrawModel(DWORD flags, DrawExtra extra);
    virtual void DrawInstruments() = 0;

    ShipTarn& ship;

private:
    // Hangs on a cord: its angles about three axes in radians, and how fast they change.
    struct Ornament {
        const char *name, *otherName;
        float pull, damping, stiffness; // of the cord as a pendulum
        float twist, twistDamping, twistStiffness;
        N5tNode* node = nullptr;
        float angles[3] = {}, speeds[3] = {};
        void Swing(float x, float y, float time);
    };

    N5mMatrix GetPlace() const; // in the ship

    const std::unique_ptr<N5tScene> scene;
    std::vector<std::unique_ptr<N5tScene>> added;
    std::array<Ornament, 2> ornaments{{{"Shnur+Elka", "Elka", 200, 0.2f, 100, 100, 0.01f, 0.1f},
                                       {"Shnur+Cherep", "Cherep", 150, 0.4f, 200, 150, 0.05f, 0.05f}}};
    N5mMatrix shake;
    const DepthCover cover;
    const EffectHolder effect;
};
