#!/bin/sh
# Unpacks the game once into the player's own data folder, then plays.
archive="${0%/*}/../Resources/game.tar.gz"
if [ "$(uname)" = Darwin ]; then
  data="$HOME/Library/Application Support"
  bring() { cat "$archive"; }
else
  data="${XDG_DATA_HOME:-$HOME/.local/share}"
  # The archive follows this script in the same file.
  bring() { tail -c +@START@ "$0"; }
fi
home="$data/cvo-zuvuvu/@RELEASE@"

# Shows why the game does not start. A player who opened it by double click sees no terminal.
fail() {
  echo "$1" >&2
  if [ "$(uname)" = Darwin ]; then
    osascript -e 'on run {why}' -e 'display alert "CVO Zuvuvu" message why as critical' -e 'end run' "$1"
  elif command -v zenity; then
    zenity --error --no-markup --title "CVO Zuvuvu" --text "$1"
  elif command -v kdialog; then
    kdialog --title "CVO Zuvuvu" --error "$1"
  else
    # Usually in memory, so it works with a full disk.
    page="${XDG_RUNTIME_DIR:-/tmp}/cvo-zuvuvu.html"
    printf '<!doctype html><meta charset="utf-8"><title>CVO Zuvuvu</title><h1>%s</h1>' "$1" >"$page"
    xdg-open "$page"
  fi >/dev/null 2>&1
  exit 1
}

# Disk cleaners delete old files one by one, so the number of files is checked at each start.
count() { find "$1" -type f ! -name '.*' ! -name whole | wc -l; }
is_whole() { [ -f "$home/whole" ] && [ "$(cat "$home/whole")" = "$(count "$home")" ]; }

if ! is_whole; then
  mkdir -p "${home%/*}" && fresh=$(mktemp -d "${home%/*}/unpacking.XXXXXX") ||
    fail "CVO Zuvuvu cannot write to the folder ${home%/*}. Is the disk full, or does the folder belong to another user?"
  trap 'rm -rf "$fresh"' EXIT
  # With -m the files are new. Otherwise disk cleaners would take them for very old ones.
  if problem=$(bring | LC_ALL=C tar xmzf - -C "$fresh" 2>&1); then
    count "$fresh" >"$fresh/whole"
  else
    case $problem in
      *"No space"* | *quota*) fail "There is no room to unpack CVO Zuvuvu into the folder ${home%/*}. Free 500 MB there, then start the game again." ;;
      *) fail "CVO Zuvuvu could not be unpacked. Download the file again: it is damaged." ;;
    esac
  fi
  "$fresh/node" --version >/dev/null ||
    fail "This computer does not run programs from the folder ${home%/*}, where CVO Zuvuvu is unpacked."
  # Another start may have been quicker.
  is_whole || { rm -rf "$home" && mv "$fresh" "$home"; } || fail "CVO Zuvuvu cannot replace the folder $home."
  rm -rf "$fresh"
  trap - EXIT
fi
CORVEL_UNPACKED="$home"
# Update checks go through the player's proxy, and trust the certificates of the system.
NODE_USE_ENV_PROXY=1
NODE_USE_SYSTEM_CA=1
export CORVEL_UNPACKED NODE_USE_ENV_PROXY NODE_USE_SYSTEM_CA
if [ "$(uname)" = Darwin ]; then
  # A Mac starts no second copy while this script runs: the game would not come back after its window was closed.
  set -m
  "$home/node" "$home/app/main.mjs" "$@" </dev/null &
  exit
fi
# This kind of copy can update itself.
APPIMAGE="$0"
export APPIMAGE
exec "$home/node" "$home/app/main.mjs" "$@"
exit
