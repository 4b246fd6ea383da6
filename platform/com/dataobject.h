// An object's data in several formats, so that a receiver can ask for a copy in one that it knows.
#pragma once

#include <string>

#include "com/unknown.h"

class ISequentialStream : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0x0C733A30, 0x2A1C, 0x11CE, {0xAD, 0xE5, 0x00, 0xAA, 0x00, 0x44, 0x77, 0x3D}};

    virtual HRESULT Read(void* bytes, std::uint32_t count, std::uint32_t* done) = 0;
    virtual HRESULT Write(const void* bytes, std::uint32_t count, std::uint32_t* done) = 0;

  protected:
    ~ISequentialStream() = default;
};

// How data are handed over; streams are the only way here.
inline constexpr std::uint32_t TYMED_NULL = 0, TYMED_ISTREAM = 4;
inline constexpr std::uint32_t DVASPECT_CONTENT = 1;
inline constexpr std::uint16_t CF_TEXT = 1, CF_BITMAP = 2, CF_DIB = 8, CF_UNICODETEXT = 13;

struct FORMATETC {
    std::uint16_t cfFormat;
    void* ptd;
    std::uint32_t dwAspect;
    std::int32_t lindex;
    std::uint32_t tymed;
};
static_assert(sizeof(FORMATETC) == 32);

// The receiver releases the stream.
struct STGMEDIUM {
    std::uint32_t tymed;
    ISequentialStream* pstm;
    IUnknown* pUnkForRelease;
};
static_assert(sizeof(STGMEDIUM) == 24);

class IDataObject : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id = com::classic_id(0x10E);

    virtual HRESULT GetData(const FORMATETC* format, STGMEDIUM* data) = 0;
    virtual HRESULT GetDataHere(const FORMATETC* format, STGMEDIUM* data) = 0;
    virtual HRESULT QueryGetData(const FORMATETC* format) = 0;
    virtual HRESULT GetCanonicalFormatEtc(const FORMATETC* format, FORMATETC* same) = 0;
    virtual HRESULT SetData(const FORMATETC* format, STGMEDIUM* data, std::int32_t release) = 0;
    virtual HRESULT EnumFormatEtc(std::uint32_t direction, IUnknown** formats) = 0;
    virtual HRESULT DAdvise(const FORMATETC* format, std::uint32_t flags, IUnknown* sink,
                            std::uint32_t* number) = 0;
    virtual HRESULT DUnadvise(std::uint32_t number) = 0;
    virtual HRESULT EnumDAdvise(IUnknown** connections) = 0;

  protected:
    ~IDataObject() = default;
};

namespace com {

// Makes a stream of the bytes, to be read once from the start.
reference<ISequentialStream> stream_of(std::string bytes);
std::string read_all(ISequentialStream& stream);

}  // namespace com
