// Opcodes of embedded SQL. Each reads its operands from the top down and passes them to its statement. They
// stay on the stack meanwhile, so that their objects, values and packets last while event scripts run.
#include "objmgr/activities.h"
#include "operands.h"
#include "sql/embeddedsql.h"
#include "sql/transactions.h"

namespace {

using namespace engine;

// The operands of one instruction, and its place in the activity trace.
class statement {
  public:
    // The word at ip is the opcode itself; the trace gets it at entry and again at exit.
    statement(COB_THIS* session, const std::uint16_t* ip) : session_(session), code_(*ip) {
        tell(moment::entry);
    }
    // Runs after the opcode's return expression has been evaluated, so the operands are still on
    // the stack while the statement works. It drops exactly as many as were read. An opcode
    // therefore has to read each of its operands, even one whose value turns out to be null.
    ~statement() {
        tell(moment::exit);
        drop(session_, taken_);
    }
    // A copy would drop the same operands a second time and tell a second exit.
    statement(const statement&) = delete;
    statement& operator=(const statement&) = delete;

    // Depth 1 is the topmost operand, and each call goes one deeper. The reference leads into the
    // stack itself, not to a copy, which dbupdateblob relies on.
    const value_record& value() { return operand(session_, ++taken_).value; }
    // An operand that is null or holds no object gives a null pointer, but still counts as taken.
    OB_OBJECT* object() {
        const value_record& next = value();
        return holds_object(next) && !next.is_null() ? next.pointer<OB_OBJECT>() : nullptr;
    }
    const char16_t* text() {
        const value_record& next = value();
        return next.is_null() ? nullptr : static_cast<const char16_t*>(ot_get_valptr(session_, &next));
    }
    // Returns the next operands in the order in which they were pushed.
    std::vector<value_record> list(std::uint32_t count) {
        // The last operand pushed is met first, so the vector is filled from its end. With a count
        // of 3, the topmost goes to values[2], the next to values[1] and the deepest to values[0].
        // A count of 0 takes nothing.
        std::vector<value_record> values(count);
        while (count--) values[count] = value();
        return values;
    }
    // Returns null unless the operand is a single cursor or procedure declaration with data. The
    // result points into this object: it lasts as long as the statement, and another call would
    // overwrite it.
    const sql::record* declaration() {
        const value_record& next = value();
        bool is_one = (next.type == type_cursor || next.type == type_dbproc) && next.bits && !next.is_array();
        const void* data = is_one ? ot_get_valptr(session_, &next) : nullptr;
        if (!data) return nullptr;
        // The copy lets the group be filled in without writing to the declaration that the operand
        // refers to.
        std::memcpy(&declaration_, data, sizeof declaration_);
        // A declaration that is a constant gets the group that is current now; one from another
        // kind of storage keeps the group it has.
        if (next.kind() == storage_kind::constant) declaration_.group = session_->current_group;
        return &declaration_;
    }

  private:
    void tell(moment when) const { tell_activity(session_, activity::sql, when, code_); }

    COB_THIS* session_;
    // taken_ is both the depth of the operand read last and the number that the destructor drops.
    std::uint32_t code_, taken_ = 0;
    sql::record declaration_;
};

// Statements that take the same operands share a function.
std::int32_t on_transaction(COB_THIS* session, const std::uint16_t* ip, decltype(rtdb_start) run) {
    statement operands(session, ip);
    return run(session, operands.object());
}

// Expects the transaction on top and the inputs below it.
std::int32_t change(COB_THIS* session, const std::uint16_t* ip, decltype(rtdb_insert) run) {
    statement operands(session, ip);
    // Read in a statement of its own, because the order in which the arguments of a call are
    // evaluated isn't fixed. Only one argument of the call below may still take operands. The
    // vector made there lives until run has returned.
    OB_OBJECT* transaction = operands.object();
    return run(session, wide(ip + 1), ip[3], operands.list(ip[3]).data(), transaction);
}

std::int32_t select(COB_THIS* session, const std::uint16_t* ip, decltype(rtdb_select) run) {
    statement operands(session, ip);
    OB_OBJECT* transaction = operands.object();
    // The declarators are initialised from left to right, which keeps the stack order. With ip[3]
    // = 2 and ip[4] = 1, the transaction is operand 1, the inputs are operands 2 and 3, and the
    // target is operand 4.
    std::vector<value_record> inputs = operands.list(ip[3]), into = operands.list(ip[4]);
    return run(session, wide(ip + 1), ip[3], ip[4], inputs.data(), into.data(), transaction);
}

// Here the inputs lie on top, above the transaction and the declaration, and their count is the
// first operand word. With 2 inputs, the transaction is operand 3 and the declaration operand 4.
std::int32_t open(COB_THIS* session, const std::uint16_t* ip, decltype(rtdb_open) run) {
    statement operands(session, ip);
    std::vector<value_record> inputs = operands.list(ip[1]);
    OB_OBJECT* transaction = operands.object();
    return run(session, ip[1], inputs.data(), transaction, operands.declaration());
}

// The list lies deepest, below the object and the declaration, so it can be taken within the call.
std::int32_t with_list(COB_THIS* session, const std::uint16_t* ip, decltype(rtdb_fetch) run) {
    statement operands(session, ip);
    OB_OBJECT* object = operands.object();
    const sql::record* declaration = operands.declaration();
    return run(session, wide(ip + 1), ip[3], operands.list(ip[3]).data(), object, declaration);
}

// The declaration lies between the two objects: the first object read is the topmost, the second
// the deepest.
std::int32_t with_descriptor(COB_THIS* session, const std::uint16_t* ip, decltype(rtdb_fetchwithdesc) run) {
    statement operands(session, ip);
    OB_OBJECT* staging_area = operands.object();
    const sql::record* declaration = operands.declaration();
    return run(session, wide(ip + 1), staging_area, operands.object(), declaration);
}

}  // namespace

OPCODE(dbstart) { return on_transaction(session, ip, rtdb_start); }
OPCODE(dbcommit) { return on_transaction(session, ip, rtdb_commit); }
OPCODE(dbrollback) { return on_transaction(session, ip, rtdb_rollback); }
OPCODE(dbstop) { return on_transaction(session, ip, rtdb_stop); }
OPCODE(dbinsert) { return change(session, ip, rtdb_insert); }
OPCODE(dbupdate) { return change(session, ip, rtdb_update); }
OPCODE(dbdelete) { return change(session, ip, rtdb_delete); }
OPCODE(dbselect) { return select(session, ip, rtdb_select); }
OPCODE(dbselectblob) { return select(session, ip, rtdb_selectblob); }
OPCODE(dbopen) { return open(session, ip, rtdb_open); }
OPCODE(dbexecute) { return open(session, ip, rtdb_execute); }
OPCODE(dbfetch) { return with_list(session, ip, rtdb_fetch); }
OPCODE(dbopendyn) { return with_list(session, ip, rtdb_opendyn); }
OPCODE(dbexecdynproc) { return with_list(session, ip, rtdb_execdynproc); }
OPCODE(dbupdatewithcurs) { return with_list(session, ip, rtdb_updatewithcurs); }
OPCODE(dbdeletewithcurs) { return with_list(session, ip, rtdb_deletewithcurs); }
OPCODE(dbopendynwithdesc) { return with_descriptor(session, ip, rtdb_opendynwithdesc); }
OPCODE(dbexecdynwithdesc) { return with_descriptor(session, ip, rtdb_execdynwithdesc); }
OPCODE(dbfetchwithdesc) { return with_descriptor(session, ip, rtdb_fetchwithdesc); }

OPCODE(dbclose) {
    statement operands(session, ip);
    OB_OBJECT* object = operands.object();
    return rtdb_close(session, object, operands.declaration());
}

OPCODE(dbupdateblob) {
    statement operands(session, ip);
    OB_OBJECT* transaction = operands.object();
    std::vector<value_record> inputs = operands.list(ip[3]);
    // Passes the address of the stack's own record for the deepest operand. It stays valid because
    // operands are dropped only after the call.
    return rtdb_updateblob(session, wide(ip + 1), ip[3], inputs.data(), transaction, &operands.value());
}

OPCODE(dbexecuteimmed) {
    statement operands(session, ip);
    OB_OBJECT* transaction = operands.object();
    return rtdb_executeimmed(session, operands.text(), transaction);
}

OPCODE(dbprepare) {
    statement operands(session, ip);
    OB_OBJECT* transaction = operands.object();
    const char16_t* text = operands.text();
    // The text was read before this call because it lies between the transaction and the object
    // that is prepared.
    return rtdb_prepare(session, operands.object(), text, transaction);
}

OPCODE(dbexecutedyn) {
    statement operands(session, ip);
    // Unlike in change(), the inputs are on top here and the object is below them.
    std::vector<value_record> inputs = operands.list(ip[3]);
    return rtdb_executedyn(session, wide(ip + 1), ip[3], inputs.data(), operands.object());
}

OPCODE(dbdescribe) {
    statement operands(session, ip);
    OB_OBJECT* description_area = operands.object();
    return rtdb_describe(session, operands.object(), description_area);
}
