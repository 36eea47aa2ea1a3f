#!/usr/bin/env bash
# installed.sh BUILD "COMPILER FLAGS" [RUNNER]: installs the library, and builds and runs C programs against it.
set -euo pipefail
build=$1 compile=$2 runner=${3:-}
prefix=$(mktemp -d)
trap 'rm -r "$prefix"' EXIT

cmake --install "$build" --prefix "$prefix"
mkdir -p "$prefix/bin"

# run SOURCE [FLAG...]
run() {
  $compile -std=c99 -pedantic -Wall -Wextra -Werror "${@:2}" -I"$prefix/include" "$(dirname "$0")/$1" \
    -L"$prefix/lib" -ltessel -o "$prefix/bin/program.exe"
  LD_LIBRARY_PATH=$prefix/lib $runner "$prefix/bin/program.exe"
}

run ../../examples/thumbnail.c | grep 'status 0: .* 100'
[[ ! -f $prefix/bin/tessel.dll ]] || run convention.c -mrtd -O2 -fomit-frame-pointer
