// Names parts of what its ancestor has.
global type order from frame
end type

public function string shown ()
    spot.y = ok.count
    return ok.text + area.street.text + String(area.street.hint + spot.y)
end function

type ok from frame`ok within order
    long count = 5
end type
