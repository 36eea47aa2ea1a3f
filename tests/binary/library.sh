#!/usr/bin/env bash
# library.sh NM OBJDUMP LIBRARY HEADER: the library exports what the header declares and nothing else, needs only the
# system's C runtime, and has lost the code that no export reaches.
set -euo pipefail
nm=$1 objdump=$2 library=$3 header=$4

fail() {
  printf '%s\n' "$@"
  exit 1
}

if [[ $library == *.dll ]]; then
  exported=$("$objdump" -p "$library" | sed -nE '/Name Pointer\] Table/,/^$/ s/^\s*\[ *[0-9]+\] //p')
else
  exported=$("$nm" --dynamic --defined-only --just-symbols "$library")
fi
declared=$(grep -oP 'TESSEL_API Status TESSEL_CALL\s+\K\w+' "$header" | sort)
diff <(echo "$declared") <(sort <<<"$exported") || fail 'The header (<) and the library (>) differ in these functions.'

needed=$("$objdump" -p "$library" | sed -nE 's/^\s*(DLL Name:|NEEDED) +//p')
if others=$(grep -vxE 'KERNEL32\.dll|msvcrt\.dll|lib[cm]\.so\.6' <<<"$needed"); then
  fail 'The library needs these others:' "$others"
fi

# The symbols are there to be seen, but not those of routines that only share an object file with what is reached.
code=$("$nm" --defined-only --demangle "$library")
grep -q 'tessel::avx2::Filter_16s_C1R' <<<"$code" || fail 'The library has no symbols.'
if unreached=$(grep -E 'ControlFloatingPoint|AllocateWords|fillByteRows<12|ResizeEngine|VectorSqrt' <<<"$code"); then
  fail 'The library holds code that no export should reach:' "$unreached"
fi
