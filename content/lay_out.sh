#!/usr/bin/env bash
# lay_out.sh MADE GAME: copies the content to where it is played. Settings, key bindings and profiles belong to
# the player from the first time on, deleted ones too.
set -eu
shopt -s extglob
players='Keys.ini|Profiles|Settings.ini'
mkdir -p "$2/begun"
cp -r "$1"/!($players) "$2"
if [ ! -e "$2/Settings.ini" ] && [ ! -e "$2/Profiles" ]; then
  cp -r "$1"/@($players) "$2/begun" # who breaks it off here may play before the next time
  mv "$2/begun"/* "$2"
fi
rm -rf "$2/begun"
