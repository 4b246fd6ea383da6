// The form in which tabular results are sent, in IDL:
//
//     module TabularResults {
//         typedef sequence<octet> Bytes;
//         struct Moment { double day; double part; };
//         struct Column {
//             unsigned long flags;                      // 0x80: whole numbers without a sign
//             unsigned long length, precision;
//             string name, label;
//             long type;                                // that of SQL, as JDBC numbers them
//             sequence<octet> bits, tinies;             // one of these has the rows, the others are empty
//             sequence<Bytes> decimals, binaries;
//             sequence<string> texts;
//             sequence<long> longs;
//             sequence<short> shorts;
//             sequence<double> doubles;
//             sequence<float> floats;
//             sequence<double> days, parts;
//             sequence<Moment> moments;
//             sequence<octet> nulls;                    // 0 or missing for a row that is not null
//         };
//         struct ResultSet { unsigned long rows; sequence<Column> columns; };
//     };
#pragma once

#include "objmgr/slots.h"
#include "recording.h"
#include "resultset.h"

namespace appserver {

// Writes null as a result without columns. Returns false when a value can't be read or sent.
[[nodiscard]] bool write_result(recording& to, IOV_ResultSet* result);
// Returns null after a failure, which the stream's status tells.
slots::counted<IOV_ResultSet> read_result(orb::stream& from);

}  // namespace appserver
