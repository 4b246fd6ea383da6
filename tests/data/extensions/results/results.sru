global type results from nonvisualobject
end type

public function resultset through_a_gridlet (resultset given)
    datastore rows
    resultset again
    rows = create datastore
    if rows.CreateGTFromRS(given) = 1 then rows.GenerateResultSet_RS(again)
    return again
end function
