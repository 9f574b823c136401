// See Win/HeadersBegin.h. Names that the headers define as macros, and that are the client's as well, are free again.
#undef wchar_t
#undef __LONG32
#define __LONG32 long

#undef DEFAULT_QUALITY
#undef DELETE
#undef DrawText
#undef ERROR
#undef FAR
#undef FindWindow
#undef GetObject
#undef IGNORE
#undef IN
#undef LoadIcon
#undef LoadImage
#undef NEAR
#undef OPTIONAL
#undef OUT
#undef RGB
#undef TEXT
#undef far
#undef max
#undef min
#undef near
#undef small
