// The component's half of a call.
#pragma once

#include "../binding/exceptions.h"
#include "../binding/nullflags.h"
#include "distrib/marshalerhalf.h"
#include "members.h"
#include "objmgr/crossing.h"
#include "objmgr/declaredshapes.h"

struct ot_refpak;

namespace appserver {

class component;
class component_session;
class value_reader;
class value_writer;

// Used only by the thread that has the component's session. `outcome` and `reply` can still be sent when the
// session serves the next call.
class OV_INTERFACE hosted_call : public distrib::answering_half {
  public:
    hosted_call(component_session& objects, OB_IREMOTE_REFERENCE* target, const member& called,
                const component& its_component);
    ~hosted_call();

    // `told_shapes` has the caller's declarations, if they came with the call.
    [[nodiscard]] bool read(orb::stream& from, std::string_view told_shapes);
    // Whether the call must not run, since it could not be answered. `outcome` tells why.
    bool is_refused() const { return is_refused_; }
    void run();

    orb::outcome outcome;
    recording reply;

    ob_status writeReply(value_record* result, std::uint32_t free_result) override;
    ob_status writeError(const rt_error_record* error) override;
    ob_status writeException(OB_OBJECT* exception) override;

  private:
    // A variable for an argument by reference.
    struct reference {
        std::size_t argument;
        objmgr::declared_place place;
        value_record variable{};
        ot_refpak* packet = nullptr;
    };

    // Returns an error text when the caller declares one of these enumeration items otherwise, or nothing.
    std::u16string find_other(const objmgr::carried_items& items) const;
    [[nodiscard]] bool read_routine(const ob_called_routine& routine, orb::stream& from);
    [[nodiscard]] bool read_field(orb::stream& from);
    [[nodiscard]] bool read_reference(value_reader& reader, std::size_t number,
                                      const objmgr::declared_place& place, bool comes);
    void read_nulls(orb::stream& from);
    [[nodiscard]] bool write(value_record* result);
    [[nodiscard]] bool write_values(value_writer& writer, value_record* result);
    void refuse(const std::u16string& why);
    void answer(const distrib::failure& why);

    component_session& objects_;
    const member called_;
    const component& component_;
    objmgr::declared_place result_place_{nullptr, type_void};
    std::vector<reference> references_;
    std::optional<null_flags> nulls_;
    std::string told_shapes_;
    bool is_refused_ = false;
    bool has_told_why_ = false;  // the caller knows that the result can't be sent
};

}  // namespace appserver
