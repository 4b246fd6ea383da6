#!/usr/bin/env bash
# includes.sh: tells sources of the runtime that include a header of another subsystem. Only those in h/ are for all.
set -euo pipefail
cd runtime
{ find . -name '*.h' -printf 'header %P\n'; grep -roHE '^#include "[^"]+"' --include='*.cpp' --include='*.h' .; } | awk '
    # The path without "folder/.." in it.
    function plain(path) { while (sub(/[^\/.][^\/]*\/\.\.\//, "", path)); return path }
    function subsystem(path) { sub(/\/.*/, "", path); return path }
    $1 == "header" { known[$2] = 1; next }
    {
        split($0, part, /:#include "|"/)
        source = substr(part[1], 3)
        folder = source
        sub(/[^\/]*$/, "", folder)
        found = plain(folder part[2])
        if (!(found in known)) found = "objmgr/" part[2]
        if (!(found in known) || subsystem(found) == subsystem(source) || found ~ /^h\//) next
        print "runtime/" source " includes " found
        failed = 1
    }
    END { exit failed }'
