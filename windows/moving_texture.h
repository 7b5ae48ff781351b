#pragma once

#include "engine/gui/texture_window.h"
#include "platform/clock.h"

// A window whose texture moves while it is drawn, for the skins that begin with "MainMenu". They get the
// matrix "MatAnimation": the identity, but for one element of its second row, which they add to v.
template <class Window>
class MovingTexture final : public Window {
public:
    using Shift = std::function<float(double seconds)>;

    // The skins look at the third or at the fourth element.
    template <class... Arguments>
    MovingTexture(const char* skin, int element, Shift shift, Arguments&&... arguments)
        : Window(std::forward<Arguments>(arguments)...)
        , element(element)
        , shift(std::move(shift)) {
        this->SetSkin(skin);
    }

    int ApplyMaterial() override {
        const int result = Window::ApplyMaterial();
        if (N5xEffect* skin = this->GetSkinEffect()) {
            D3DMATRIX animation = {};
            for (int i = 0; i < 4; ++i)
                animation.m[i][i] = 1;
            animation.m[1][element - 1] = shift(TickCount() * 0.001);
            skin->SetMatrix("MatAnimation", animation);
        }
        return result;
    }

private:
    const int element;
    const Shift shift;
};

// What lies behind the point.
inline float Fraction(double value) { return static_cast<float>(value - std::trunc(value)); }
