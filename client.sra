global type client from application
end type
type prototypes
end prototypes
event open
    connection line
    @TILL@ counter, one, list[]
    point place, places[]
    tone sound, sounds[]
    decimal amount = 10.0 / 3, amounts[] = {1.25, 2.25}
    blob bytes = Blob("bytes")
    line = create connection
    line.drivernameset("@DRIVER@")
    line.locationnameset("@PLACE@")
    line.applicationnameset("@NAME@")
    line.useridset("ada")
    tell("connect " + String(line.connecttoserver()))
    @CONNECT@
    try
    tell("pay " + String(counter.pay(10.0 / 3)))
    tell("pay_plain " + String(counter.pay_plain(amount)))
    amounts = counter.pay_all(amounts, amounts)
    tell("pay_all " + String(amounts[1]) + " " + String(amounts[2]) + " " + String(amounts[3]))
    catch (runtimeerror e1)
    tell(e1.text)
    end try
    try
    tell("change " + counter.change(amount, bytes, amounts))
    tell(String(amount) + String(bytes) + String(amounts[1]))
    catch (runtimeerror e2)
    tell(e2.text)
    end try
    try
    place.x = 1
    place.y = 1.25
    place.z = Blob("zz")
    place = counter.move(place, places, sound)
    tell("move " + String(place.y) + String(places[2].y) + String(sound = tone.high))
    sounds = counter.sing(sound, alignment.center, "x")
    tell("sing " + String(sounds[2] = tone.high))
    catch (runtimeerror e3)
    tell(e3.text)
    end try
    try
    one = counter.next(counter)
    tell("next " + String(one.pay(2)))
    catch (runtimeerror e4)
    tell(e4.text)
    end try
    try
    list[2] = counter
    list[1] = one
    list = counter.both(list, one)
    tell("both " + String(list[2].pay(2)) + String(one.pay(3)))
    catch (runtimeerror e5)
    tell(e5.text)
    end try
    try
    tell("weighed " + String(counter.event weighed(1.25)))
    catch (runtimeerror e6)
    tell(e6.text)
    end try
    try
    counter.price = 10.0 / 3
    counter.whole = 10.0 / 3
    counter.plain = 10.0 / 3
    counter.prices = {1.25, 2}
    counter.table = {1.25, 2}
    tell("fields " + String(counter.price) + " " + String(counter.whole) + " " + String(counter.plain) + " " + String(counter.prices[1]) + " " + String(counter.table[0]))
    catch (runtimeerror e7)
    tell(e7.text)
    end try
    try
    counter.id = Blob("123456")
    counter.bytes = Blob("123456")
    tell("blobs " + String(counter.id) + String(Len(counter.id)) + String(counter.bytes))
    catch (runtimeerror e8)
    tell(e8.text)
    end try
    try
    counter.place = place
    counter.places = places
    counter.sound = tone.high
    counter.sounds = sounds
    counter.other = one
    counter.shown = alignment.center
    place = counter.place
    tell("more " + String(place.y) + String(counter.sound = tone.high) + String(counter.shown = alignment.center) + String(counter.other.pay(1)))
    catch (runtimeerror e9)
    tell(e9.text)
    end try
    tell("constants " + String(counter.best = tone.high) + String(counter.side = alignment.center) + String(counter.rate))
    line.disconnectserver()
end event
