#!/bin/sh
# Compiles as the tests' builds do, so that these take the same objects from the cache. What then fails is compiled again
# with warnings that are no errors: people who only run programs may have a newer compiler.
"$@" 2>/dev/null || exec "$@" -Wno-error
