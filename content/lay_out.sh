#!/usr/bin/env bash
# lay_out.sh MADE GAME: copies the content to where it is played. Settings, key bindings and profiles belong to
# the player from the first time on, deleted ones too.
set -eu
shopt -s extglob
players='Keys.ini|Profiles|Settings.ini'
mkdir -p "$2"
cp -r "$1"/!($players) "$2"
[ -e "$2/Settings.ini" ] || [ -e "$2/Profiles" ] || touch "$2/begun" # stays when it is broken off
[ ! -e "$2/begun" ] || cp -r "$1"/@($players) "$2"
rm -f "$2/begun"
