#!/usr/bin/env bash
# installed.sh BUILD "COMPILER FLAGS" [RUNNER]: installs the library, and builds and runs a C program against it.
set -euo pipefail
build=$1 compile=$2 runner=${3:-}
prefix=$(mktemp -d)
trap 'rm -r "$prefix"' EXIT

cmake --install "$build" --prefix "$prefix"
mkdir -p "$prefix/bin"
$compile -std=c99 -pedantic -Wall -Wextra -Werror -I"$prefix/include" "$(dirname "$0")/../../examples/thumbnail.c" \
  -L"$prefix/lib" -ltessel -o "$prefix/bin/thumbnail.exe"
LD_LIBRARY_PATH=$prefix/lib $runner "$prefix/bin/thumbnail.exe" | grep 'status 0: .* 100'
