#!/usr/bin/env bash
# dropped.sh: tells statuses that are dropped without a reason. `(void)call()` has a comment on its line, or before it
# without a blank line in between. What is released passes over to somebody else and needs none.
set -euo pipefail
git ls-files '*.cpp' '*.h' | grep -v '^tests/\|^bench/' | xargs awk '
    FNR == 1 || /^ *$/ { has_reason = 0 }
    /\/\// { has_reason = 1 }
    /(^|[^a-zA-Z0-9_>*])\(void\)[a-zA-Z_][a-zA-Z0-9_:.>-]*\(/ && !/\.release\(\);/ && !has_reason {
        print FILENAME ":" FNR ": why is this dropped?" $0
        failed = 1
    }
    END { exit failed }'
