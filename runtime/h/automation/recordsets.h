// Converts record sets of components to tabular results of this system, and back.
#pragma once

#include "com/dispatch.h"
#include "objmgr/objects.h"
#include "objmgr/slots.h"
#include "resultset.h"

namespace automation {

// Makes a result that reads the record set, and so moves the set's current record. Null gives a result
// without columns.
slots::counted<IOV_ResultSet> result_of(com::reference<IDispatch> records);
// Makes a record set with a copy of the rows, at its first record. Null when they can't be read.
com::reference<IDispatch> records_of(IOV_ResultSet& result);

// The record set that result_of was given; for any other result a new one.
com::reference<IDispatch> records_behind(IOV_ResultSet& result);

// The result for an automation object that stands for a record set. Null when it is not connected.
slots::counted<IOV_ResultSet> result_in(COB_THIS* session, OB_OBJECT* object);
// What components get for an adoresultset or a resultset; none for other objects.
com::reference<IDispatch> records_in(COB_THIS* session, OB_OBJECT* object);

}  // namespace automation
