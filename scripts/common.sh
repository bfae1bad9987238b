# What the scripts of the top folder share. They source it, and go on in the top folder.
set -euo pipefail
cd "$(dirname "${BASH_SOURCE[0]}")/.."

as_root() {
    if [ "$(id -u)" -eq 0 ]; then "$@"; else sudo "$@"; fi
}

# Installs those of the given packages that are missing. Elsewhere than on Debian they have to be there.
need() {
    local package missing=()
    command -v dpkg-query >/dev/null || return 0
    for package in "$@"; do
        if [[ $(dpkg-query -W -f '${db:Status-Status}' "$package" 2>/dev/null) != installed* ]]; then
            missing+=("$package")
        fi
    done
    if [ ${#missing[@]} -ne 0 ]; then
        echo "Installing ${missing[*]}"
        as_root apt-get update -qq
        as_root env DEBIAN_FRONTEND=noninteractive apt-get install -qq --no-install-recommends "${missing[@]}"
    fi
}

# build PRESET [TARGET ...]
build() {
    echo "Building ($1)"
    cmake --preset "$1" -G Ninja >/dev/null
    cmake --build --preset "$1" ${2:+--target "${@:2}"}
}

need binutils cmake g++ googletest libsqlite3-dev libtinyxml2-dev ninja-build pkg-config
