// Prices are worked out once for each article and customer, then kept by a key.
global type pricecache from application
end type

event open
    cache prices
    long i, computed = 0
    decimal{2} price, sum
    string key
    prices = create cache
    for i = 1 to 1200000
        key = "A" + String(Mod(i * 7, 311)) + "/" + String(Mod(i, 17))
        if not prices.find(key, price) then
            price = work_out(Mod(i * 7, 311), Mod(i, 17))
            prices.keep(key, price)
            computed++
        end if
        sum += price
    end for
    MessageBox("", String(computed) + " computed, " + String(sum, "0.00"))
end event

public function decimal{2} work_out (long article, long customer)
    return article * 1.25 + customer * 0.05
end function
