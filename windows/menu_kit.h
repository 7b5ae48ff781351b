#pragma once

#include "engine/gui/font.h"
#include "engine/gui/window.h"
#include "engine/render/texture_cache.h"
#include "engine/sound/sound_buffer.h"

// A missing file is a silent sound.
struct MenuSounds {
    N5sSoundBuffer save{Named("Save")};
    N5sSoundBuffer buttonFocus{Named("ButtonOnSetFocus")};
    N5sSoundBuffer buttonPress{Named("ButtonOnPress")};
    N5sSoundBuffer buttonRelease{Named("ButtonOnRelease")};
    N5sSoundBuffer checkBoxFocus{Named("CheckBoxOnSetFocus")};
    N5sSoundBuffer checkBoxPress{Named("CheckBoxOnPress")};
    N5sSoundBuffer checkBoxRelease{Named("CheckBoxOnRelease")};
    N5sSoundBuffer ok{Named("ButtonOK")}; // these three replace buttonRelease
    N5sSoundBuffer reset{Named("ButtonReset")};
    N5sSoundBuffer cancel{Named("ButtonCancel")};
    N5sSoundBuffer radioFocus{Named("RadioOnSetFocus")};
    N5sSoundBuffer radioPress{Named("RadioOnPress")};
    N5sSoundBuffer scrollArrow{Named("ListBoxButtonPress")}; // of lists and sliders
    N5sSoundBuffer scrollThumb{Named("ListBoxScrollPress")};
    N5sSoundBuffer listSelect{Named("ListBoxSelect")};
    N5sSoundBuffer keyCellFocus{Named("RedefineOnFocus")};
    N5sSoundBuffer keyCellPress{Named("RedefineOnPress")};
    N5sSoundBuffer keyBound{Named("RedefineOnSelect")};
    N5sSoundBuffer speechSample{Named("Speech", SOUND_SPEECH)}; // loop while the mouse is over their sliders
    N5sSoundBuffer effectsSample{Named("Effects")};
    N5sSoundBuffer enginesSample{Named("Engines", SOUND_ENGINES)};

private:
    static SoundParameters Named(const char* name, int category = SOUND_EFFECTS) {
        return {std::string("Sound\\MainMenu\\") + name + ".ogg", category, SOUND_POOLED};
    }
};

// The font's version that is drawn for screens of about this height. It is zoomed where none comes near.
bool HasMenuFont(const std::string& name); // in any version
void LoadMenuFont(N5fFont& font, const std::string& name);

// What the pages of a menu share. Lives longer than their windows.
struct MenuKit {
    MenuSounds sounds;
    TextureCache textures;
    N5fFont font, pagerFont;
    N5fFont listFont;          // small, for long lists
    N5wWindow* root = nullptr; // gets the commands of all controls
    float streakSpeed = 0;     // cycles a second

    IDirect3DTexture9* GetTexture(const std::string& name); // null without a name
};
