// Notes its events, and does what is wished when the first file begins.
global type watched from compressor
    string wish, heard
end type

event total
    heard += "total " + String(bytes) + ", "
end event

event done
    heard += "done " + String(bytes) + ", "
end event

event begun
    long zero = 0
    compressor other
    heard += name + ", "
    if name <> "loud/a" then return
    case wish
    when "again"
        wish = ""
        other = create compressor
        heard += "again " + String(other.compress(name, "other.zip")) + ", "
    when "cancel"
        heard += "cancel " + String(cancel()) + ", "
    when "destroy"
        destroy this
    when "raise"
        zero = 1 / zero
    end case
end event

event ended
    heard += "ended " + String(whole) + ", "
end event

event failed
    heard += "failed " + String(status) + " " + message + ", "
end event
