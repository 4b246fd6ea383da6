# Shared by `run` and `test`: installs what a bare Debian 12 or 13 lacks, and builds.
cd "$(dirname "${BASH_SOURCE[0]}")/.."

packages=(
    g++
    lld
    cmake
    ninja-build
    ccache
    libicu-dev
    libsqlite3-dev
    unixodbc-dev
    libsqliteodbc
    libffi-dev
    libxml2-dev
    libcurl4-openssl-dev
    libssl-dev
    libgsf-1-dev
    libgmime-3.0-dev
    xdg-utils
    ca-certificates
    nlohmann-json3-dev
    libarchive-dev
    zlib1g-dev
    pkg-config
    libcairo2-dev
    libpango1.0-dev
    libfreetype-dev
    libfontconfig-dev
    libgdk-pixbuf-2.0-dev
    libemf2svg-dev
    libcups2-dev
    libxcb1-dev
    libxcb-shm0-dev
    libxcb-randr0-dev
    libxcb-render0-dev
    libxcb-xfixes0-dev
    libxcb-cursor-dev
    libxcb-xkb-dev
    libxcb-composite0-dev
    libxcb-damage0-dev
    libxcb-xtest0-dev
    libxkbcommon-x11-dev
    libxcb-imdkit-dev
    libxcb-xinput-dev
    libsystemd-dev
    libomniorb4-dev
    libsm-dev
    libtesseract-dev
    libgxps-dev
    mono-mcs
    libmonosgen-2.0-1
    mono-runtime
    libmono-system-core4.0-cil
    fonts-liberation2
    fonts-dejavu-core
)

# install_missing [PACKAGE ...]: installs what is missing of the packages above and of these.
install_missing() {
    local installed missing=()
    installed=$(dpkg-query -W -f='${Package} ${Status} ' "${packages[@]}" "$@" 2>/dev/null) || true
    for package in "${packages[@]}" "$@"; do
        [[ " $installed" == *" $package install ok installed "* ]] || missing+=("$package")
    done
    [ ${#missing[@]} -eq 0 ] && return
    local root=()
    if [ "$(id -u)" -ne 0 ]; then
        command -v sudo >/dev/null || { echo "Run this once as root, which installs: ${missing[*]}" >&2; exit 1; }
        root=(sudo)
    fi
    echo "installing: ${missing[*]}"
    "${root[@]}" apt-get update -qq
    "${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null
}

# ccache takes paths as relative to the folder above all work trees, so that a second tree compiles nothing again.
export CCACHE_BASEDIR="${CCACHE_BASEDIR:-$(dirname "$PWD")}"
export CCACHE_NOHASHDIR=1
export CCACHE_INODECACHE=1  # or each object takes a second to read the precompiled header
export CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime

tests=ON  # `run` turns them off

# build KIND [TARGET ...]: configures build/KIND when needed and builds it. OV_JOBS limits the compilers at work.
build() (
    set -euo pipefail
    # The user's language changes the compiler's messages, and ccache would keep separate objects for each language.
    unset LC_ALL LC_CTYPE LC_MESSAGES
    export LANG=C.UTF-8
    local kind=$1 compilers=(-DCMAKE_C_COMPILER=gcc -DCMAKE_CXX_COMPILER=g++)
    shift
    case $kind in asan | tsan) compilers=(-DCMAKE_C_COMPILER=clang -DCMAKE_CXX_COMPILER=clang++) ;; esac
    if [ ! -f "build/$kind/build.ninja" ] || { [ $tests = ON ] && grep -q OV_TESTS:BOOL=OFF "build/$kind/CMakeCache.txt"; }; then
        # This check comes before CMake stores OV_TESTS=ON in its cache, or `run` would fail from then on, too.
        [ $tests = OFF ] || g++ -E -x c++ -include gtest/gtest.h /dev/null >/dev/null 2>&1 ||
            { echo "The tests need further packages, which ./test quick installs" >&2; exit 1; }
        # If old precompiled headers are there, the new ones differ, and ccache finds no object that uses them.
        [ ! -d "build/$kind" ] || find "build/$kind" -name '*.gch' -delete
        cmake -S . -B "build/$kind" -G Ninja -DOV_KIND="$kind" -DOV_TESTS=$tests "${compilers[@]}" >"build.$kind.log" 2>&1 ||
            { cat "build.$kind.log"; exit 1; }
        rm -f "build.$kind.log"
    fi
    local ninja=(ninja -C "build/$kind" -j"${OV_JOBS:-$(nproc)}" --quiet)
    if [ -t 2 ]; then
        # On a terminal this shows the progress, and nothing when there is nothing to do. A dry run (-n) can tell that
        # only with a build file that has no rule to remake itself, so again.ninja includes build.ninja.
        "${ninja[@]}" build.ninja | sed '/^ninja: no work to do/d'
        ninja=(ninja -C "build/$kind" -j"${OV_JOBS:-$(nproc)}" -f again.ninja)
        echo 'include build.ninja' >"build/$kind/again.ninja"
        "${ninja[@]}" -n "$@" | grep -q '^ninja: no work to do' || "${ninja[@]}" "$@" >&2
    else
        "${ninja[@]}" "$@" | sed '/^ninja: no work to do/d'
    fi
)
