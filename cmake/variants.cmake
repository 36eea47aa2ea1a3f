# The processor variants, in the order of CodeVariant: their flags, and the emulated processor that stands for each.
#
# The compiler must use no instruction that dispatch does not ask for. So the emulated processors lack those that it
# might choose. CMOV alone is taken for granted, as it is by the compiler's own runtime.
set(variants generic sse2 ssse3 ssse3movbe sse41 avx avx2)

set(flags_generic    -march=i686 -mno-sse -mfpmath=387)
set(flags_sse2       -march=pentium4 -mfpmath=sse)
set(flags_ssse3      -march=core2 -mfpmath=sse)
set(flags_ssse3movbe -march=core2 -mmovbe -mfpmath=sse)
set(flags_sse41      -march=core2 -msse4.1 -mfpmath=sse)
set(flags_avx        -march=core2 -mavx -mno-popcnt -mfpmath=sse)
set(flags_avx2       -march=core2 -mavx2 -mfma -mbmi -mbmi2 -mno-popcnt -mfpmath=sse)

set(processor_generic    pentium3)
set(processor_sse2       coreduo)
set(processor_ssse3      core2duo)
set(processor_ssse3movbe n270)
set(processor_sse41      Penryn)
set(processor_avx        SandyBridge,-popcnt)
set(processor_avx2       Haswell,-popcnt,-abm,-movbe)

add_compile_options(
  -Wall -Wextra
  -mtune=generic     # tuned for its own processor, the SSE2 variant copies with slow string moves
  -ffp-contract=off  # sums keep their rounding unless the source fuses them itself
  -fno-math-errno
  -ffunction-sections -fdata-sections)
add_link_options(LINKER:--gc-sections)

if(TESSEL_STAND_IN)
  set(flags_generic -mfpmath=387 -fno-tree-vectorize)
  set(flags_sse2 -march=x86-64)
  if(NOT TESSEL_SANITIZE)
    foreach(n RANGE 8 15)
      list(APPEND scarce_registers -ffixed-xmm${n})
    endforeach()
    # Not r13: the compiler would still use it to realign the stack, but no longer save it.
    list(APPEND scarce_registers -ffixed-rbx -ffixed-r10 -ffixed-r11 -ffixed-r12 -ffixed-r14 -ffixed-r15)
  endif()
else()
  # Callers may align the stack to four bytes only. With the first flag alone, some functions would not realign it.
  add_compile_options(-mstackrealign -mincoming-stack-boundary=2)
  if(NOT TESSEL_SANITIZE)  # whose frames need eight
    set(caller_flags -mpreferred-stack-boundary=2)  # test programs are such callers
  endif()
endif()

# The library needs no compiler runtime. On Windows, unwind tables would also keep code that no export reaches.
set(library_flags -fno-exceptions -fno-rtti -fno-asynchronous-unwind-tables)
if(WIN32)
  add_link_options(-static)
endif()

if(TESSEL_SANITIZE)
  add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=all)
  add_link_options(-fsanitize=address,undefined)
endif()
