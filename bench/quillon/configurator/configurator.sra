global type configurator from application
end type

public function string finish_name (paint finish)
    case finish
        when paint.white
            return "white"
        when paint.black
            return "black"
        when paint.red
            return "red"
        else
            return "special"
    end case
end function

public function variant_of build (properties wishes, long number)
    variant_of made
    long i
    made.model = wishes.get("model")
    made.price = wishes.get("price")
    if number = 7 then
        made.finish = paint.special
    elseif Mod(number, 3) = 0 then
        made.finish = paint.red
    else
        made.finish = paint.black
    end if
    for i = 1 to Mod(number, 4)
        made.extras[i] = "extra " + String(i)
        made.price += i * 19.90
    end for
    if wishes.get("fast") = true then made.price = made.price * 1.1
    return made
end function

event open
    properties wishes
    variant_of one, best
    long i, with_extras = 0
    decimal{2} sum = 0
    wishes = create properties
    for i = 1 to 50000
        wishes.put("model", "bike " + String(Mod(i, 12)))
        wishes.put("price", 400.50 + Mod(i, 700))
        wishes.put("fast", Mod(i, 5) = 0)
        wishes.put("weight", 12.5e0)
        one = build(wishes, Mod(i, 9))
        sum += one.price
        with_extras += UpperBound(one.extras)
        if one.price > best.price then best = one
    end for
    MessageBox("", best.model + ", " + finish_name(best.finish) + ", " + String(best.price, "0.00") + ", " + best.extras[UpperBound(best.extras)])
    MessageBox("", String(with_extras) + " extras, " + String(sum, "0.00"))
end event
