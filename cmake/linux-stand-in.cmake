# For machines that cannot run 32-bit programs: the routines as 64-bit code, to be tested and timed at the processor's own
# speed. It is no library. The variants are denied the registers that 32-bit code lacks, as far as calls allow.
set(TESSEL_STAND_IN ON)
