#pragma once

#include "engine/core/matrix.h"
#include "platform/types.h"

#include <limits>
#include <memory>
#include <optional>

// What effects must know of the game that shows them. The game provides one; without it effects stand where
// they are told, and nobody hears them.
class EffectScene {
public:
    virtual ~EffectScene() = default;

    static EffectScene* Get();
    static void Set(std::unique_ptr<EffectScene> scene);

    // Where the player is. The scene around him is drawn in his own directions, with him in its middle.
    struct Viewer {
        TVector<double> position; // metres
        N5mMatrix turn;           // from the world's directions to his
        N5mVector velocity;       // metres per second, in the world
        bool looksOut = false;    // through the windows of his ship

        N5mVector ToScene(const TVector<double>& place) const {
            N5mVector out;
            return (place - position).ToFloat().TransformDirection(out, turn);
        }
    };
    virtual std::optional<Viewer> GetViewer() const = 0;
    static std::optional<Viewer> FindViewer() { return Get() ? Get()->GetViewer() : std::nullopt; }
    virtual void ShakeView(const TVector<double>& position, float radius) = 0;

    virtual bool IsInAir(const TVector<double>& position) const = 0;
    // Metres above the ground; infinite where there is none.
    virtual float GetHeight(const TVector<double>& /*position*/) const {
        return std::numeric_limits<float>::infinity();
    }

    // The smoke over land, which many share. Places are in the world; the colour's top byte is how long it
    // stays.
    virtual void HoldSmoke() = 0;
    virtual void ReleaseSmoke() = 0;
    virtual void AddSmoke(const N5mVector& place, DWORD colour, float size) = 0;
};

// How a sound at a place is heard by somebody elsewhere.
struct HeardSound {
    float volume, pan; // 0 to 1; -1 left, 1 right
};
HeardSound HearSound(const N5mVector& fromListener, float minDistance, float maxDistance);
