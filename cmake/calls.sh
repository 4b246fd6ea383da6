#!/usr/bin/env bash
# calls.sh BUILD LIST: tells calls upwards, which the linker allows: between the layers of platform/, from there to
# the runtime, and from the runtime's core to its other folders. LIST names the functions that the core may call.
# Inline functions count for the lowest layer that has them.
set -euo pipefail
list=$(realpath "$2") sources=$PWD
cd "$1"

# Objects of sources that have moved or gone stay in the folder.
objects() {
    local object source
    find platform runtime -path '*/runtime.dir/*.o' -o -path 'platform/*.o' | while read -r object; do
        source=${object%.o}
        source=${source/CMakeFiles\/*.dir\//}
        if [ -f "$sources/$source" ] || [ -f "$source" ]; then echo "$object"; fi
    done
}

objects | xargs nm -ApC | awk -v list="$list" '
    BEGIN {
        split("win shr com combus orb dotnet draw ink gui access screenx11 browser embed core runtime", layers)
        for (i in layers) height[layers[i]] = i + 0
        while ((getline line < list) > 0) if (line !~ /^(#|$)/) allowed[line] = 1
    }
    {
        split($1, path, "/")
        layer = path[1] == "platform" ? path[2] : path[4] ~ /^(objmgr|values|engine|sql|sysfunc)$/ ? "core" : "runtime"
        if (!(layer in height)) { print "cmake/calls.sh: no height for " layer; failed = 1; height[layer] = 0 }
        object = $1
        sub(/^.*\.dir\//, "", object)
        sub(/\.cpp\.o:.*$/, "", object)
        match($0, /:[0-9a-f ]* [A-Za-z] /)
        kind = substr($0, RSTART + RLENGTH - 2, 1)
        name = substr($0, RSTART + RLENGTH)
        sub(/(\[abi:[a-z0-9]*\])?\(.*/, "", name)
        if (kind == "U") {
            callers[name, height[layer]] = callers[name, height[layer]] " " object
        } else if (kind ~ /[TWVBDRu]/ && (!(name in home) || height[layer] < home[name])) {
            home[name] = height[layer]
            place[name] = object
        }
    }
    END {
        for (call in callers) {
            split(call, part, SUBSEP)
            name = part[1]
            if (!(name in home) || home[name] <= part[2]) continue
            if (layers[part[2]] == "core" && name in allowed) { used[name] = 1; continue }
            print "call upwards: " name " in " place[name] " from" callers[call]
            failed = 1
        }
        for (name in allowed) if (!(name in used)) { print list ": nobody in the core calls " name " any more"; failed = 1 }
        exit failed
    }'
