/*
 * Lets receivers subscribe to an object's events and calls them back through IDispatch.
 * connection_points makes one connection_point for each interface; a caller finds or enumerates
 * the points, and Advise stores a reference to the receiver under a number that Unadvise takes
 * back. To fire, the object names the interface, and the matching point invokes its receivers in
 * the order in which they connected. A point can outlive its object, so the destructor of
 * connection_points cuts it off with leave().
 */
#include "com/events.h"

#include <algorithm>

#include "com/enumeration.h"

namespace com {

// Receivers are called by name. An object that has no IDispatch can't connect.
class connection_point : public object<IConnectionPoint> {
  public:
    connection_point(IConnectionPointContainer& owner, const IID& interface)
        : owner_(&owner), interface_(interface) {}

    HRESULT GetConnectionInterface(IID* interface) override {
        *interface = interface_;
        return S_OK;
    }
    HRESULT GetConnectionPointContainer(IConnectionPointContainer** container) override {
        *container = reference(owner_).release();
        return owner_ ? S_OK : E_UNEXPECTED;
    }
    HRESULT Advise(IUnknown* receiver, std::uint32_t* number) override;
    HRESULT Unadvise(std::uint32_t number) override;
    HRESULT EnumConnections(IEnumConnections** connections) override;

    const IID& interface() const { return interface_; }
    void leave() {
        owner_ = nullptr;
        // The list is emptied before its references go, so a receiver that calls back into the
        // point while being released finds no half-cleared list.
        std::exchange(receivers_, {}).clear();
    }
    void fire(DISPID event, std::span<const variant> arguments) const;

  private:
    struct receiver {
        std::uint32_t number;
        reference<IDispatch> object;
    };
    static CONNECTDATA hand_out(const receiver& each) {
        return {reference(each.object).release(), each.number};
    }

    // Not counted, since the owner holds the points and a counted reference back would keep both
    // alive. leave() sets it to null.
    IConnectionPointContainer* owner_;
    const IID interface_;
    std::vector<receiver> receivers_;
    // Raised before use, so the first connection is number 1 and 0 can stand for a failed Advise.
    std::uint32_t last_number_ = 0;
};

HRESULT connection_point::Advise(IUnknown* receiver, std::uint32_t* number) {
    *number = 0;
    if (!owner_) return CONNECT_E_CANNOTCONNECT;
    void* found = nullptr;
    // The interface of the events, when the receiver has it, is an IDispatch and called by name as well.
    if (!receiver || (FAILED(receiver->QueryInterface(interface_, &found)) &&
                      FAILED(receiver->QueryInterface(IDispatch::id, &found))))
        return CONNECT_E_CANNOTCONNECT;
    // QueryInterface already counted the reference, so taken() adopts it without counting again.
    receivers_.push_back({++last_number_, reference<IDispatch>::taken(static_cast<IDispatch*>(found))});
    *number = last_number_;
    return S_OK;
}

HRESULT connection_point::Unadvise(std::uint32_t number) {
    const auto found = std::ranges::find(receivers_, number, &receiver::number);
    if (found == receivers_.end()) return CONNECT_E_NOCONNECTION;
    // Released when the list is in order again, since the receiver's destructor may run any code.
    const receiver ended = std::move(*found);
    receivers_.erase(found);
    return S_OK;
}

HRESULT connection_point::EnumConnections(IEnumConnections** connections) {
    *connections = make<enumeration<IEnumConnections, CONNECTDATA, receiver, hand_out>>(receivers_).release();
    return S_OK;
}

void connection_point::fire(DISPID event, std::span<const variant> arguments) const {
    // DISPPARAMS holds arguments last to first: (a, b, c) is passed as c, b, a.
    std::vector<variant> reversed(arguments.rbegin(), arguments.rend());
    // Receivers may connect or leave while they are called. The loop runs over a copy, which also
    // keeps them alive, so one that leaves during this round still gets the event and a new one
    // waits for the next.
    for (const receiver& each : std::vector(receivers_)) {
        DISPPARAMS passed{reversed.data(), nullptr, static_cast<std::uint32_t>(reversed.size()), 0};
        // A receiver's failure is of no interest to the object that fires the event.
        (void)each.object->Invoke(event, GUID_NULL, LOCALE_SYSTEM_DEFAULT, DISPATCH_METHOD, &passed, nullptr,
                                  nullptr, nullptr);
    }
}

connection_points::connection_points(IConnectionPointContainer& owner, std::span<const IID> interfaces) {
    for (const IID& each : interfaces) points_.push_back(make<connection_point>(owner, each));
}

connection_points::~connection_points() {
    for (const auto& each : points_) each->leave();
}

namespace {

IConnectionPoint* hand_out_point(const reference<connection_point>& point) {
    return reference(point).release();
}

}  // namespace

HRESULT connection_points::enumerate(IEnumConnectionPoints** points) const {
    using all =
        enumeration<IEnumConnectionPoints, IConnectionPoint*, reference<connection_point>, hand_out_point>;
    *points = make<all>(points_).release();
    return S_OK;
}

HRESULT connection_points::find(const IID& interface, IConnectionPoint** point) const {
    *point = nullptr;
    const auto found =
        std::ranges::find_if(points_, [&](const auto& each) { return each->interface() == interface; });
    if (found == points_.end()) return CONNECT_E_NOCONNECTION;
    *point = hand_out_point(*found);
    return S_OK;
}

void connection_points::fire(const IID& interface, DISPID event, std::span<const variant> arguments) const {
    const auto found =
        std::ranges::find_if(points_, [&](const auto& each) { return each->interface() == interface; });
    // The extra reference keeps the point alive when a receiver releases the firing object and
    // points_ with it.
    if (found != points_.end()) reference(*found)->fire(event, arguments);
}

}  // namespace com
