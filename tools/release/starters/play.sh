#!/bin/sh
# Unpacks the game once into the player's own folder for such things, then plays.
set -e
archive="${0%/*}/../Resources/game.tar.gz"
if [ "$(uname)" = Darwin ]; then
  cache="$HOME/Library/Caches"
  bring() { cat "$archive"; }
else
  cache="${XDG_CACHE_HOME:-$HOME/.cache}"
  # It lies behind this script, in the same file.
  bring() { tail -c +@START@ "$0"; }
fi
home="$cache/cvo-zuvuvu/@RELEASE@"
if [ ! -d "$home" ]; then
  mkdir -p "${home%/*}"
  fresh=$(mktemp -d "${home%/*}/unpacking.XXXXXX")
  trap 'rm -rf "$fresh"' EXIT
  bring | tar xzf - -C "$fresh"
  # A second start may have been quicker; what is damaged has no last file.
  [ -f "$fresh/licence.txt" ] && [ ! -d "$home" ] && mv "$fresh" "$home"
  trap - EXIT
fi
CORVEL_UNPACKED="$home"
export CORVEL_UNPACKED
exec "$home/node" "$home/app/main.mjs" "$@"
exit
