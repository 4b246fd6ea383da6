// Texts of an extension in the code page 932.
global type codepage932 from nonvisualobject
end type

public subroutine test_texts ()
    scribe its_scribe
    its_scribe = create scribe
    its_scribe.code("表") = 149 * 256 + 92          // => true
    its_scribe.back(149 * 256 + 92)                 // => 表
    its_scribe.code("é")                            // => 63
    its_scribe.back(149)                            // => ?
end subroutine
