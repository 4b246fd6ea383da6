global type heir from base
end type

public function long ask_by_name ()
    return this.dynamic for_heirs()
end function

public function long pry ()
    return this.dynamic for_nobody()
end function
