#!/usr/bin/env bash
# calls.sh BUILD LAYERS ORDER LIST: reports calls upwards, which the linker allows: between the layers of platform/,
# from there to the runtime, and between the folders of the runtime. LAYERS has the layers, separated by ";", and the
# file ORDER the folders, both from the lowest up; folders on one line may call each other. Files directly in runtime/
# may call all folders, and be called by all. LIST names the functions that may be called from below.
# An inline function belongs to the lowest layer that has it.
set -euo pipefail
layers=$2 order=$(realpath "$3") list=$(realpath "$4") sources=$PWD
cd "$1"

# Leaves out the objects of deleted sources, which stay in the build folder.
objects() {
    local object source
    find platform runtime -path '*/runtime.dir/*.o' -o -path 'platform/*.o' | while read -r object; do
        source=${object%.o}
        source=${source/CMakeFiles\/*.dir\//}
        if [ -f "$sources/$source" ] || [ -f "$source" ]; then echo "$object"; fi
    done
}

objects | xargs nm -ApC | awk -v layers="$layers" -v order="$order" -v list="$list" '
    # Returns the height of the innermost folder that has one.
    function height_of(folder) {
        while (!(folder in height)) if (!sub(/\/[^\/]*$/, "", folder)) return 0
        return height[folder]
    }
    BEGIN {
        highest = first = split(layers, names, ";")
        for (i in names) height["platform/" names[i]] = i + 0
        while ((getline line < order) > 0) {
            if (line ~ /^(#|$)/) continue
            ++highest
            count = split(line, folders)
            for (i = 1; i <= count; ++i) height["runtime/" folders[i]] = highest
        }
        height["runtime"] = highest + 1
        while ((getline line < list) > 0) if (line !~ /^(#|$)/) allowed[line] = 1
    }
    {
        object = $1
        sub(/\.cpp\.o:.*$/, "", object)
        sub(/CMakeFiles\/.*\.dir\//, "", object)
        if (!(object in heights)) {
            heights[object] = height_of(object)
            folder = object
            sub(/\/[^\/]*$/, "", folder)
            if (!heights[object] || (folder != "runtime" && heights[object] > highest)) {
                print folder " has no line in " order
                failed = 1
            }
        }
        level = heights[object]
        match($0, /:[0-9a-f ]* [A-Za-z] /)
        kind = substr($0, RSTART + RLENGTH - 2, 1)
        name = substr($0, RSTART + RLENGTH)
        sub(/(\[abi:[a-z0-9]*\])?\(.*/, "", name)
        if (kind == "U") {
            callers[name, level] = callers[name, level] " " object
        } else if (kind ~ /[TWVBDRu]/ && (!(name in home) || level < home[name])) {
            home[name] = level
            place[name] = object
        }
    }
    END {
        for (call in callers) {
            split(call, part, SUBSEP)
            name = part[1]
            if (!(name in home) || home[name] <= part[2] + 0 || home[name] > highest) continue
            if (part[2] > first && name in allowed) { used[name] = 1; continue }
            print "call upwards: " name " in " place[name] " from" callers[call]
            failed = 1
        }
        for (name in allowed) if (!(name in used)) { print list ": nobody below calls " name " any more"; failed = 1 }
        exit failed
    }'
