#!/usr/bin/env bash
# moment.sh PROGRAM GAME: starts a measurement in a copy of the game's folder, in the current one, and ends it
# after some seconds. Fails when it ends by itself with an error.
set -u
rm -rf game
cp -rs "$2" game && cd game || exit 1
timeout --signal=KILL 8 "$1" # a window would take a milder one for the player's wish to close it
status=$?
[ $status -eq 0 ] || [ $status -eq 137 ]
