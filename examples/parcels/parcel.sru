// A parcel and what it costs. Other programs use it, too: docs/servedclasses.md shows how.
global type parcel from nonvisualobject
    string receiver
    privatewrite decimal{2} weight
end type

public subroutine put_in (decimal{2} kilos)
    if kilos <= 0 then throw create runtimeerror
    weight += kilos
end subroutine

public function decimal price (string country)
    if country = "Atlantis" then
        runtimeerror problem
        problem = create runtimeerror
        problem.text = "No parcels go to " + country
        throw problem
    end if
    return 4.5 + weight * 0.8
end function
