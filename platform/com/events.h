// Events: an object offers a connection point for each interface that it fires events to.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "com/dispatch.h"

class IConnectionPoint;
class IConnectionPointContainer;

struct CONNECTDATA {
    IUnknown* pUnk;
    std::uint32_t dwCookie;
};

class IEnumConnections : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0xB196B287, 0xBAB4, 0x101A, {0xB6, 0x9C, 0x00, 0xAA, 0x00, 0x34, 0x1D, 0x07}};

    virtual HRESULT Next(std::uint32_t count, CONNECTDATA* connections, std::uint32_t* fetched) = 0;
    virtual HRESULT Skip(std::uint32_t count) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IEnumConnections** copy) = 0;

  protected:
    ~IEnumConnections() = default;
};

class IConnectionPoint : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0xB196B286, 0xBAB4, 0x101A, {0xB6, 0x9C, 0x00, 0xAA, 0x00, 0x34, 0x1D, 0x07}};

    virtual HRESULT GetConnectionInterface(IID* interface) = 0;
    virtual HRESULT GetConnectionPointContainer(IConnectionPointContainer** container) = 0;
    // The receiver gets the events until Unadvise gets the number.
    virtual HRESULT Advise(IUnknown* receiver, std::uint32_t* number) = 0;
    virtual HRESULT Unadvise(std::uint32_t number) = 0;
    virtual HRESULT EnumConnections(IEnumConnections** connections) = 0;

  protected:
    ~IConnectionPoint() = default;
};

class IEnumConnectionPoints : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0xB196B285, 0xBAB4, 0x101A, {0xB6, 0x9C, 0x00, 0xAA, 0x00, 0x34, 0x1D, 0x07}};

    virtual HRESULT Next(std::uint32_t count, IConnectionPoint** points, std::uint32_t* fetched) = 0;
    virtual HRESULT Skip(std::uint32_t count) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IEnumConnectionPoints** copy) = 0;

  protected:
    ~IEnumConnectionPoints() = default;
};

class IConnectionPointContainer : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0xB196B284, 0xBAB4, 0x101A, {0xB6, 0x9C, 0x00, 0xAA, 0x00, 0x34, 0x1D, 0x07}};

    virtual HRESULT EnumConnectionPoints(IEnumConnectionPoints** points) = 0;
    virtual HRESULT FindConnectionPoint(const IID& interface, IConnectionPoint** point) = 0;

  protected:
    ~IConnectionPointContainer() = default;
};

namespace com {

class connection_point;

// The points of one object, which answers IConnectionPointContainer with their help.
class connection_points {
  public:
    // Makes a point for each interface. The owner must outlive this object.
    connection_points(IConnectionPointContainer& owner, std::span<const IID> interfaces);
    // Releases all receivers, also those of points that others still reference.
    ~connection_points();
    connection_points(const connection_points&) = delete;
    connection_points& operator=(const connection_points&) = delete;

    HRESULT enumerate(IEnumConnectionPoints** points) const;
    HRESULT find(const IID& interface, IConnectionPoint** point) const;

    // Calls all receivers of the interface by the event's number. Any of them may release the object that
    // fires, so the caller must hold a reference to it.
    void fire(const IID& interface, DISPID event, std::span<const variant> arguments) const;

  private:
    std::vector<reference<connection_point>> points_;
};

}  // namespace com
