// What others have compiled code against.
global type market from application
    long number
end type

global long stock = 11, sizes[] = {4, 5}
global string motto = "fresh"
global decimal{2} price = 1.25
global long board[2, 2] = {1, 2, 3, 4}
global account house

// What the next entry of the added library says.
public function string used ()
    nonvisualobject user
    AddToLibraryList("users.ovl")
    number++
    try
        user = create using "user" + String(number)
        return user.dynamic run()
    catch (runtimeerror e)
        return String(e.number) + " " + e.text
    end try
end function
