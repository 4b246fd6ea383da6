// The statements of embedded SQL, but for those that connect and end transactions (transactions.h).
//
// A statement tells its outcome in the status fields of its transaction object, and answers 1. Runtime errors
// are a null object and a staging area that was never prepared; then the answer is that of rt_error.
//
// `record` refers to the statement's record in the current group's pool, where the engine has checked it.
// Inputs are values, and the entries of an INTO list carry reference packets. Both stay the caller's, who
// sees to it that no event script can change or free them meanwhile. `object` is the staging area of a
// dynamic declaration, and the transaction of another.
#pragma once

#include "objmgr/objects.h"
#include "sql/sqlrecord.h"

OV_EXPORT std::int32_t rtdb_insert(COB_THIS* session, std::uint32_t record, std::uint32_t input_count,
                                   const value_record* inputs, OB_OBJECT* transaction);
OV_EXPORT std::int32_t rtdb_update(COB_THIS* session, std::uint32_t record, std::uint32_t input_count,
                                   const value_record* inputs, OB_OBJECT* transaction);
OV_EXPORT std::int32_t rtdb_delete(COB_THIS* session, std::uint32_t record, std::uint32_t input_count,
                                   const value_record* inputs, OB_OBJECT* transaction);
OV_EXPORT std::int32_t rtdb_select(COB_THIS* session, std::uint32_t record, std::uint32_t input_count,
                                   std::uint32_t into_count, const value_record* inputs,
                                   const value_record* into, OB_OBJECT* transaction);
OV_EXPORT std::int32_t rtdb_selectblob(COB_THIS* session, std::uint32_t record, std::uint32_t input_count,
                                       std::uint32_t into_count, const value_record* inputs,
                                       const value_record* into, OB_OBJECT* transaction);
OV_EXPORT std::int32_t rtdb_updateblob(COB_THIS* session, std::uint32_t record, std::uint32_t input_count,
                                       const value_record* inputs, OB_OBJECT* transaction,
                                       const value_record* blob);

// Texts that are made while the program runs. They may be null.
OV_EXPORT std::int32_t rtdb_executeimmed(COB_THIS* session, const char16_t* text, OB_OBJECT* transaction);
OV_EXPORT std::int32_t rtdb_prepare(COB_THIS* session, OB_OBJECT* staging_area, const char16_t* text,
                                    OB_OBJECT* transaction);
OV_EXPORT std::int32_t rtdb_executedyn(COB_THIS* session, std::uint32_t record, std::uint32_t input_count,
                                       const value_record* inputs, OB_OBJECT* staging_area);
OV_EXPORT std::int32_t rtdb_describe(COB_THIS* session, OB_OBJECT* staging_area, OB_OBJECT* description_area);

// Cursors and procedures. A declaration tells its group.
OV_EXPORT std::int32_t rtdb_open(COB_THIS* session, std::uint32_t input_count, const value_record* inputs,
                                 OB_OBJECT* transaction, const sql::record* declaration);
OV_EXPORT std::int32_t rtdb_execute(COB_THIS* session, std::uint32_t input_count, const value_record* inputs,
                                    OB_OBJECT* transaction, const sql::record* declaration);
OV_EXPORT std::int32_t rtdb_opendyn(COB_THIS* session, std::uint32_t record, std::uint32_t input_count,
                                    const value_record* inputs, OB_OBJECT* staging_area,
                                    const sql::record* declaration);
OV_EXPORT std::int32_t rtdb_execdynproc(COB_THIS* session, std::uint32_t record, std::uint32_t input_count,
                                        const value_record* inputs, OB_OBJECT* staging_area,
                                        const sql::record* declaration);
OV_EXPORT std::int32_t rtdb_opendynwithdesc(COB_THIS* session, std::uint32_t record, OB_OBJECT* staging_area,
                                            OB_OBJECT* description_area, const sql::record* declaration);
OV_EXPORT std::int32_t rtdb_execdynwithdesc(COB_THIS* session, std::uint32_t record, OB_OBJECT* staging_area,
                                            OB_OBJECT* description_area, const sql::record* declaration);
OV_EXPORT std::int32_t rtdb_fetch(COB_THIS* session, std::uint32_t record, std::uint32_t into_count,
                                  const value_record* into, OB_OBJECT* object,
                                  const sql::record* declaration);
OV_EXPORT std::int32_t rtdb_fetchwithdesc(COB_THIS* session, std::uint32_t record, OB_OBJECT* staging_area,
                                          OB_OBJECT* description_area, const sql::record* declaration);
OV_EXPORT std::int32_t rtdb_close(COB_THIS* session, OB_OBJECT* object, const sql::record* declaration);
OV_EXPORT std::int32_t rtdb_updatewithcurs(COB_THIS* session, std::uint32_t record, std::uint32_t input_count,
                                           const value_record* inputs, OB_OBJECT* object,
                                           const sql::record* declaration);
OV_EXPORT std::int32_t rtdb_deletewithcurs(COB_THIS* session, std::uint32_t record, std::uint32_t input_count,
                                           const value_record* inputs, OB_OBJECT* object,
                                           const sql::record* declaration);
