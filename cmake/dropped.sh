#!/usr/bin/env bash
# dropped.sh: reports results that are ignored without a reason. `(void)call()` needs a comment on its line, or before
# it without a blank line in between. `.release()` needs none, since something else owns the result already.
set -euo pipefail
git ls-files '*.cpp' '*.h' | grep -v '^tests/\|^bench/' | xargs awk '
    FNR == 1 || /^ *$/ { has_reason = 0 }
    /\/\// { has_reason = 1 }
    /(^|[^a-zA-Z0-9_>*])\(void\)[a-zA-Z_][a-zA-Z0-9_:.>-]*\(/ && !/\.release\(\);/ && !has_reason {
        print FILENAME ":" FNR ": why is this dropped?" $0
        failed = 1
    }
    END { exit failed }'
