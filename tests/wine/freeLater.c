// Workaround for a use-after-free in the server of Wine 8, which crashes if a pipe is closed while a read or write is completing.
// This library frees small blocks later.
enum { COUNT = 65536, SMALL = 1024 };

void __libc_free(void *piece);
unsigned long malloc_usable_size(void *piece);

void free(void *piece) {
  static void *kept[COUNT];
  static unsigned next;
  if (!piece || malloc_usable_size(piece) > SMALL) return __libc_free(piece);
  __libc_free(kept[next]);
  kept[next] = piece;
  next = (next + 1) % COUNT;
}
