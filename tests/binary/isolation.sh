#!/usr/bin/env bash
# isolation.sh NM VARIANT ARCHIVE...: all that a variant defines for the linker must bear the variant's name. Of an
# inline function that several define, the linker keeps one copy, which may hold instructions of a later processor.
set -euo pipefail
nm=$1 variant=$2

defined=$("$nm" --defined-only --extern-only --demangle "${@:3}" | sed -nE 's/^[0-9a-f]+ [TWi] //p')
grep -q "tessel::$variant::" <<<"$defined"
if shared=$(grep -vE "tessel::$variant::|6tessel${#variant}$variant|^__x86\.get_pc_thunk\." <<<"$defined"); then
  printf 'The variant %s may share these functions with others:\n%s\n' "$variant" "$shared"
  exit 1
fi
