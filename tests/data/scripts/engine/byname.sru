// Calls by name: what they remember of their arguments fits the next ones, too, or is looked at anew.
global type byname from nonvisualobject
    string text = "own"
    double real = 2.5
end type

public function string told (string s, double d, decimal{1} m, long n, boolean b, char c)
    s += "!"
    d = d * 2
    m += 0.04
    n++
    return s + String(d) + " " + String(m) + " " + String(n) + String(b) + c
end function

public function string kind (square given)
    return given.name
end function

public function string kind (ring given)
    return "ring " + given.name
end function

public function string side_of (square given)
    return "side of " + given.name
end function

public function string name_of (readonly shape given)
    return given.name
end function

public function string doubled (readonly string s)
    text = "changed"
    return s + s
end function

public subroutine test_arguments ()
    string s = "abc"
    double d = 1.25
    decimal{2} m = 3.16
    decimal m3 = 3.16
    long i
    int n = 7
    char c = "x"
    boolean b = true
    for i = 1 to 3
        this.dynamic told(s, d, m, 1, b, c)             // => abc!2.5 3.2 2truex
        this.dynamic told("lit", 1.5, 2, n, false, "y") // => lit!3 2.0 8falsey
        this.dynamic told(text, real, m3, 2.6, b, c)    // => own!5 3.2 3truex
        s + String(d) + String(m) + String(n)           // => abc1.253.167
        this.dynamic told(s, null, m, i, b, c)          // => null
        this.dynamic told(s, d, m, i, b)                // => error 84
    end for
    this.dynamic doubled(text)                          // => ownown
    this.dynamic doubled(text)                          // => changedchanged
end subroutine

public subroutine test_objects ()
    shape all[] = {create square, create ring, create tile}
    square of_squares
    shape given
    long i
    for i = 1 to 3
        of_squares = create tile
        this.dynamic kind(of_squares)                   // => tile
        this.dynamic kind(create square)                // => square
        this.dynamic kind(create ring)                  // => ring ring
        given = all[i]
        this.dynamic name_of(given) = given.name        // => true
        given = create tile
        this.dynamic side_of(given)                     // => side of tile
        given = create ring
        this.dynamic side_of(given)                     // => error 65
        of_squares = null
    end for
end subroutine

type shape from nonvisualobject
    string name
end type

type square from shape
    name = "square"
end type

type tile from square
    name = "tile"
end type

type ring from shape
    name = "ring"
end type
