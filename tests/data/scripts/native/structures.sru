// Structures as the C compiler lays them out, with and without padding.
type part from structure
    char code[3]
    double weight
    byte mark
end type

type order from structure
    byte kind
    part main
    boolean is_open
    any unseen
    string title
    char letter
    real ratio
    byte key[3]
    nonvisualobject owner
    longlong big
    int counts[3]
    part parts[2]
    decimal{2} price
    date due
    blob data
    byte last
end type

global type structures from nonvisualobject
    order kept
end type

type prototypes
    function string describe_ansi (order it, long index) library "nativetest.dll" alias "describe_ansi;ansi"
    function longptr describe_wide (readonly order it, long index) library "nativetest.dll"
    function longptr describe_packed (order it, long index) library "nativetest.dll" packing 1
    function longptr describe_among (order all[], long index) library "nativetest.dll" alias "describe_wide" packing 8
    function string text_at (longptr address) library "nativetest.dll" alias "same_address;ansi"
    subroutine change_wide (ref order it, long index) library "nativetest.dll"
    subroutine change_ansi (ref order it, long index) library "nativetest.dll" alias "change_ansi;ansi"
    subroutine change_packed (ref order it, long index) library "nativetest.dll" packing 1
    subroutine change_copy (order it, long index) library "nativetest.dll" alias "change_wide"
    subroutine change_among (ref order all[], long index) library "nativetest.dll" alias "change_wide"
    subroutine change_among_packed (ref order all[], long index) library "nativetest.dll" alias "change_packed" packing 1
    function date eve () library "nativetest.dll"
end prototypes

private function order sample ()
    order it
    it.kind = 1
    it.main.code = "ab"
    it.main.weight = 2.5
    it.main.mark = 3
    it.unseen = 77
    it.title = "old"
    it.letter = "L"
    it.ratio = 4.5
    it.key = {107, 101, 121}
    it.owner = this
    it.big = 5000000000
    it.counts[3] = -6
    it.parts[2].weight = 7.5
    it.price = 8.25
    it.due = eve()
    it.data = Blob("dt", encodingutf8)
    it.last = 9
    return it
end function

private subroutine check_changed (order it)
    describe_ansi(it, 0)                    // => 2 ac 3.5 4 1 e M 5.5 kez 5000000001 -5 8.5 8.38 25 du 10
    it.title                                // => new
    it.price                                // => decimal 8.38
    it.is_open = true                       // => true
    it.unseen                               // => 77
    it.owner = this                         // => true
end subroutine

public subroutine test_going_there ()
    order it = sample(), all[]
    all[3] = it
    change_copy(it, 0)
    describe_ansi(it, 0)                    // => 1 ab 2.5 3 0 l L 4.5 key 5000000000 -6 7.5 8.25 24 dt 9
    text_at(describe_wide(it, 0))           // => 1 ab 2.5 3 0 l L 4.5 key 5000000000 -6 7.5 8.25 24 dt 9
    text_at(describe_packed(it, 0))         // => 1 ab 2.5 3 0 l L 4.5 key 5000000000 -6 7.5 8.25 24 dt 9
    text_at(describe_among(all, 2))         // => 1 ab 2.5 3 0 l L 4.5 key 5000000000 -6 7.5 8.25 24 dt 9
end subroutine

public subroutine test_coming_back ()
    order wide = sample(), ansi = sample(), packed = sample(), all[]
    kept = sample()
    all[2] = sample()
    all[3] = sample()
    change_wide(wide, 0)
    change_ansi(ansi, 0)
    change_packed(packed, 0)
    change_wide(kept, 0)
    change_among(all, 1)
    change_among_packed(all, 2)
    check_changed(wide)
    check_changed(ansi)
    check_changed(packed)
    check_changed(kept)
    check_changed(all[2])
    check_changed(all[3])
    all[1].kind                             // => 0
end subroutine
