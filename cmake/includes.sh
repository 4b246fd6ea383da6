#!/usr/bin/env bash
# includes.sh: reports sources of the runtime that include a header of another subsystem. Allowed are headers in h/
# whose folder is not above that of the source (order.txt), and higher ones for a function that may be called from below
# (upwards.txt).
set -euo pipefail
cd runtime
# Takes the names without their namespace, since declarations stand within it.
listed=$(sed -e '/^#/d' -e 's/.*:://' upwards.txt)
{
    find . -name '*.h' -printf 'header %P\n'
    grep -v -e '^#' -e '^$' order.txt | sed 's/^/order /'
    grep -rowFH "$listed" --include='*.cpp' --include='*.h' . | sed 's/^/names /'
    grep -roHE '^#include "[^"]+"' --include='*.cpp' --include='*.h' .
} | awk '
    # Returns the path without "folder/.." in it.
    function plain(path) { while (sub(/[^\/.][^\/]*\/\.\.\//, "", path)); return path }
    function subsystem(path) { sub(/\/.*/, "", path); return path }
    # Returns the height of the innermost folder that has one. Files directly in runtime/ are above all folders.
    function height_of(path) {
        sub(/^h\//, "", path)
        while (sub(/\/?[^\/]*$/, "", path) && path != "") if (path in height) return height[path]
        return highest + 1
    }
    function may_call(source, header, each) {
        for (each in listed) if ((source, each) in names && (header, each) in names) return 1
        return 0
    }
    $1 == "header" { known[$2] = 1; next }
    $1 == "order" { ++highest; for (i = 2; i <= NF; ++i) height[$i] = highest; next }
    $1 == "names" { split(substr($2, 3), part, ":"); names[part[1], part[2]] = listed[part[2]] = 1; next }
    {
        split($0, part, /:#include "|"/)
        source = substr(part[1], 3)
        folder = source
        sub(/[^\/]*$/, "", folder)
        found = plain(folder part[2])
        if (!(found in known)) found = "objmgr/" part[2]
        if (!(found in known) && ("h/" part[2]) in known) found = "h/" part[2]
        if (!(found in known)) next
        if (found ~ /^h\//) {
            if (height_of(found) <= height_of(source) || may_call(source, found)) next
            print "runtime/" source " includes " found ", which is above it"
        } else {
            if (subsystem(found) == subsystem(source)) next
            print "runtime/" source " includes " found
        }
        failed = 1
    }
    END { exit failed }'
