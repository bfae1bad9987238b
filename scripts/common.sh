# What ./demo, ./test and .ci/run share. They source it, and go on in the project's top folder.
set -euo pipefail
cd "$(dirname "${BASH_SOURCE[0]}")/.."

# Installs those of the given packages that are missing.
need() {
    local package missing=() as_root=()
    for package in "$@"; do
        if [[ $(dpkg-query -W -f '${db:Status-Status}' "$package" 2>/dev/null) != installed* ]]; then
            missing+=("$package")
        fi
    done
    if [ ${#missing[@]} -eq 0 ]; then
        return
    fi
    echo "Installing ${missing[*]}"
    if [ "$(id -u)" -ne 0 ]; then
        as_root=(sudo)
    fi
    "${as_root[@]}" apt-get update -qq
    "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive \
        apt-get install -qq --no-install-recommends "${missing[@]}"
}

build() {
    local preset=$1
    echo "Building ($preset)"
    cmake --preset "$preset" "${@:2}" >/dev/null
    cmake --build --preset "$preset"
}

need cmake g++ googletest libsqlite3-dev libtinyxml2-dev ninja-build
