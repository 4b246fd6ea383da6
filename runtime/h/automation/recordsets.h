// Sets of records of components, and the tabular results that parts of the system hand to each other.
#pragma once

#include "com/dispatch.h"
#include "objmgr/objects.h"
#include "objmgr/slots.h"
#include "resultset.h"

namespace automation {

// Reads a set of records, which moves meanwhile. Without one it is a result without columns.
slots::counted<IOV_ResultSet> result_of(com::reference<IDispatch> records);
// A new set with a copy of the rows, at its first record. Null when they can't be read.
com::reference<IDispatch> records_of(IOV_ResultSet& result);

// The set that result_of has been given; for any other result a new one.
com::reference<IDispatch> records_behind(IOV_ResultSet& result);

// Of an automation object that stands for a set of records. None when it is not connected.
slots::counted<IOV_ResultSet> result_in(COB_THIS* session, OB_OBJECT* object);
// What components get for an adoresultset or a resultset; none for other objects.
com::reference<IDispatch> records_in(COB_THIS* session, OB_OBJECT* object);

}  // namespace automation
