/*
 * Base for tests that draw a GUI: Render draws one scene on a cleared target and reads it back.
 */
#pragma once

#include "engine/gui/system.h"
#include "tests/support/drawing.h"

#include <memory>

// A GUI on a small screen.
class Screen : public Drawing {
protected:
    using Drawing::Drawing;

    void TearDown() override {
        system.reset();
        font.Unload();
        Drawing::TearDown();
    }

    Picture Render() {
        DevClear(ClearTarget, 0);
        DevBeginScene();
        system->Render();
        DevEndScene();
        return Read();
    }

    N5fFont font;
    // Null until a test sets it, which Render relies on.
    std::unique_ptr<N5wSystem> system;
};
