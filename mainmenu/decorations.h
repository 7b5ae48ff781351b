#pragma once

class MenuBuilder;

// The texts and waves that move behind all pages.
void AddMenuDecorations(MenuBuilder& build);
