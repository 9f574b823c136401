// Between this and Win/HeadersEnd.h, headers of the system are read in the client's types: wide text is char16_t, and a
// DWORD is uint32_t.
#undef __LONG32
#define __LONG32 int
#define wchar_t char16_t
