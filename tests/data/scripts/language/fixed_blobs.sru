type header from structure
    blob{4} magic
end type

global type fixed_blobs from nonvisualobject
    blob{3} field
end type

shared blob{2} common

private subroutine fill (ref blob it)
    it = Blob("abcdefgh", encodingutf8)
end subroutine

public subroutine test_they_keep_their_length ()
    blob{5} own
    header one, other
    Len(own) * 1000 + Len(one.magic) * 100 + Len(field) * 10 + Len(common)  // => 5432
    own = Blob("ab", encodingutf8)
    Len(own)                                 // => 5
    fill(own)
    fill(field)
    one.magic = own
    other = one
    common = own
    String(own + other.magic + field + common, encodingutf8)  // => abcdeabcdabcab
    blob free = own
    free += own
    Len(free)                                // => 10
    own = null
    IsNull(own)                              // => true
    own = free
    Len(own)                                 // => 5
end subroutine
