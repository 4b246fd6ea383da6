// The statements of embedded SQL, except for those that connect and end transactions (transactions.h).
//
// A statement writes its outcome to the status fields of its transaction object, and returns 1. Only a null
// object and a staging area that was never prepared are runtime errors; then it returns what rt_error
// returns.
//
// `record` refers to the statement's record in the current group's pool, which the engine has checked. Inputs
// are values, and the entries of an INTO list carry reference packets. The caller owns both, and makes sure
// that no event script can change or free them meanwhile. `object` is the staging area of a dynamic
// declaration, or else the transaction object.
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

// Statements whose text is made while the program runs. The text may be null.
OV_EXPORT std::int32_t rtdb_executeimmed(COB_THIS* session, const char16_t* text, OB_OBJECT* transaction);
OV_EXPORT std::int32_t rtdb_prepare(COB_THIS* session, OB_OBJECT* staging_area, const char16_t* text,
                                    OB_OBJECT* transaction);
OV_EXPORT std::int32_t rtdb_executedyn(COB_THIS* session, std::uint32_t record, std::uint32_t input_count,
                                       const value_record* inputs, OB_OBJECT* staging_area);
OV_EXPORT std::int32_t rtdb_describe(COB_THIS* session, OB_OBJECT* staging_area, OB_OBJECT* description_area);

// Cursors and procedures. The declaration names its own group.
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
