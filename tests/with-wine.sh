#!/usr/bin/env bash
# with-wine.sh COMMAND...: runs a command during which `wine` is ready, with its state in build/wine.
set -euo pipefail

# Wine starts 32-bit programs of its own. Where the kernel refuses them, a namespace that ends with the command hands
# them to the emulator. Wine takes a minute to start there unless its address space is halved, and cannot deliver
# exceptions: a test that GoogleTest reports as failed or skipped ends its program.
if ! /lib/ld-linux.so.2 --version &>/dev/null; then
  [[ -v QEMU_RESERVED_VA ]] || QEMU_RESERVED_VA=0x7fff0000 exec unshare --map-root-user --mount "$0" "$@"
  elf32='\x7fELF\x01\x01\x01\x00\x00\x00\x00\x00\x00\x00\x00\x00\x02\x00\x03\x00'
  mask='\xff\xff\xff\xff\xff\xfe\xfe\x00\xff\xff\xff\xff\xff\xff\xff\xff\xfe\xff\xff\xff'
  mount -t binfmt_misc none /proc/sys/fs/binfmt_misc
  echo ":i386:M::$elf32:$mask:$(command -v qemu-i386):" >/proc/sys/fs/binfmt_misc/register
  export G_SLICE=always-malloc  # else the emulator may hang when a program with threads forks
  ulimit -c 0
fi

# Console programs need nothing but Wine's libraries. Its boot would start services with threads, which the emulator
# crashes or hangs now and then. Without a boot, a server's programs must run one at a time: a second would wait for it
# forever. So there are four servers, and tests/CMakeLists.txt deals the tests out to them.
export WINEARCH=win32 WINEDEBUG=-all WINEDLLOVERRIDES='wineboot.exe,conhost.exe,winedbg.exe='
prefixes=$(realpath -m "$(dirname "$0")/../build/wine")
trap 'for WINEPREFIX in "$prefixes"/[0-3]; do wineserver --kill || true; done' EXIT
for server in {0..3}; do
  export WINEPREFIX=$prefixes/$server
  mkdir -p "$WINEPREFIX"/{dosdevices,drive_c/windows}
  ln -sfn /usr/lib/i386-linux-gnu/wine/i386-windows "$WINEPREFIX/drive_c/windows/system32"
  ln -sfn ../drive_c "$WINEPREFIX/dosdevices/c:"
  ln -sfn / "$WINEPREFIX/dosdevices/z:"
  wineserver --persistent &>"$WINEPREFIX.log"
done
"$@"
