// What a dropped result has left in its operand slot is no operand of a later expression.
global type dropped_results from nonvisualobject
    counted held
end type

private function counted made (string name)
    held = create counted
    return held
end function

public function long ended_objects ()  // => long 1
    counted counter = create counted
    long before = counter.ended_ones()
    made("one")
    take_three(1, 0, counter.ended_ones() - before)
    held = null
    return counter.ended_ones() - before
end function
