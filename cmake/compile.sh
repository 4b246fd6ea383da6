#!/bin/sh
# Compiles with the flags of a build with tests, so that both find the same objects in the cache. When that fails,
# compiles again without errors for warnings: users who only run programs may have a newer compiler.
"$@" 2>/dev/null || exec "$@" -Wno-error
