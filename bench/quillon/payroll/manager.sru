global type manager from employee
end type

public function double pay (long month)
    if month = 12 then return super::pay(month) + 1000
    return super::pay(month)
end function
