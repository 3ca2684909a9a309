#!/usr/bin/env bash
# Fetches the sources of the libraries that the game needs in browsers from Debian: web/sources.sh FOLDER. The machine's
# own package lists stay as they are.
set -euo pipefail
mkdir -p "$1"/apt/{lists/partial,parts}
cd "$1"
[ ! -e complete ] || exit 0

lists=(-o Dir::Etc::sourcelist=/dev/null -o "Dir::Etc::sourceparts=$PWD/apt/parts" -o "Dir::State::lists=$PWD/apt/lists"
  -o Dir::Cache::pkgcache= -o Dir::Cache::srcpkgcache= -o APT::Sandbox::User=root
  -o Acquire::http::Timeout=30 -o Acquire::Retries=3)
if [ -e /etc/apt/sources.list.d/debian.sources ]; then
  sed 's/^Types: deb$/Types: deb-src/' /etc/apt/sources.list.d/debian.sources > apt/parts/src.sources
else
  sed -n 's/^deb /deb-src /p' /etc/apt/sources.list > apt/parts/src.list
fi
apt-get -qq "${lists[@]}" update

fetch() {  # the newest version whose files are there: the lists run ahead of some mirrors
  local version
  for version in $(apt-cache "${lists[@]}" showsrc "$1" | sed -n 's/^Version: //p' | sort -Vru); do
    apt-get -qq "${lists[@]}" source "$1=$version" > "$1.log" 2>&1 && return
  done
  tail -30 "$1.log"
  return 1
}
for package in zlib libpng1.6 libjpeg-turbo libwebp freetype harfbuzz libsdl2 libzip libmd; do fetch "$package"; done
touch complete
