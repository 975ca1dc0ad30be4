// For the server of Wine 8, on Linux. When a pipe is closed while the end of a read or write is still on its way, the server
// looks once more into memory that it has freed, and crashes if that is in use again. So small pieces are freed later.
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
