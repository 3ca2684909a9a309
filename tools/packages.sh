# Sourced by ./play and ./check: installs the Debian packages that are missing. Asks no network when all
# are there.
BUILD_PACKAGES="clang-22 lld-22 libclang-rt-22-dev cmake ninja-build ccache pkg-config python3
  libsdl2-dev libgles-dev libegl-dev libgl1-mesa-dri libfreetype-dev libharfbuzz-dev libfontconfig-dev
  libpng-dev libjpeg62-turbo-dev libwebp-dev
  libssl-dev libzip-dev zlib1g-dev libzstd-dev libenet-dev libcurl4-openssl-dev libsqlite3-dev
  libusrsctp-dev
  fonts-roboto-unhinted fonts-dejavu-core fonts-noto-color-emoji"
WEB_PACKAGES="emscripten node-acorn binaryen llvm-22 libc++-22-dev-wasm32 libc++abi-22-dev-wasm32 dpkg-dev webp
  libharfbuzz-bin"
CHECK_PACKAGES="clang-format-22 clang-tidy-22 libgtest-dev libgmock-dev libbenchmark-dev nlohmann-json3-dev"

install_missing() {
  local missing=() package
  for package in "$@"; do
    dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q "ok installed" || missing+=("$package")
  done
  [ ${#missing[@]} -eq 0 ] && return
  echo "Installing: ${missing[*]}"
  local root=()
  if [ "$(id -u)" -ne 0 ]; then
    root=(sudo)
    command -v sudo >/dev/null || { echo "Without sudo, please install them as root." >&2; return 1; }
  fi
  "${root[@]}" apt-get update -q
  # A machine that has just started may be updating itself.
  "${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -q --no-install-recommends \
    -o DPkg::Lock::Timeout=600 "${missing[@]}"
}
