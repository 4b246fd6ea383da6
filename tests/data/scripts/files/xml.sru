// Checking XML: options, grammars and the text of a mistake.
global type xml from nonvisualobject
    string errors
end type

private subroutine make (string name, string text)
    int file = FileOpen(name, filetext, filewrite, fileexclusive, filereplace, encodingutf8)
    FileWriteEx(file, text)
    FileClose(file)
end subroutine

public subroutine test_results ()
    string unknown = null
    valschemetype no_scheme = null
    XMLParseString(unknown)                                     // => null long
    XMLParseString("<a/>", no_scheme)                           // => long -2
    XMLParseString("<a>~n <b></a>", errors)                     // => -1
    Pos(errors, "mismatch") > 0 and Right(errors, 16) = "line 2, column 9" // => true
    XMLParseString("<?xml version='1.0' encoding='UTF-16'?><ä/>", errors) // => 0
    errors                                                      // => ""
    XMLParseString("<?xml version='1.0' encoding='ISO-8859-1'?><ä/>") // => 0
    XMLParseString("", errors)                                  // => -1
    XMLParseFile("none.xml", errors)                            // => -1
    errors              // => "The XML document has an error.~r~nThe file was not found.~r~nnone.xml"
    XMLParseString("<p:a/>", errors)                            // => 0
    XMLParseString("<p:a/>", errors, valauto, true)             // => -1
end subroutine

public subroutine test_document_types ()
    CreateDirectory("the földer")
    make("the földer/a.dtd", "<!ELEMENT a (b)><!ELEMENT b (#PCDATA)><!ENTITY e 'x'>")
    make("the földer/good.xml", "<!DOCTYPE a SYSTEM 'a.dtd'><a><b>&e;</b></a>")
    make("the földer/bad.xml", "<!DOCTYPE a SYSTEM 'a.dtd'><a/>")
    XMLParseFile("the földer\good.xml", errors, valalways)      // => 0
    XMLParseFile("the földer\bad.xml", errors)                  // => -1
    Pos(errors, "~r~nthe földer/bad.xml, line 1") > 0           // => true
    XMLParseFile("the földer\bad.xml", errors, valnever)        // => 0
    XMLParseString("<a/>", errors, valalways)                   // => -1
    XMLParseString("<!DOCTYPE a SYSTEM 'none.dtd'><a/>", errors)            // => -1
    XMLParseString("<!DOCTYPE a SYSTEM 'none.dtd'><a/>", errors, valnever)  // => 0
    XMLParseString("<!DOCTYPE a SYSTEM '/dev/zero'><a/>", errors)           // => -1
end subroutine

private function string with_schema (string schema, string content)
    return "<a xmlns:xsi='http://www.w3.org/2001/XMLSchema-instance' xsi:noNamespaceSchemaLocation='" + schema + "'>" + content + "</a>"
end function

public subroutine test_schemas ()
    make("a.xsd", "<schema xmlns='http://www.w3.org/2001/XMLSchema'><element name='a' type='int'/></schema>")
    make("the földer/a.xml", with_schema("../a.xsd", "5"))
    XMLParseFile("the földer/a.xml", errors, valalways, true, true, true)       // => 0
    XMLParseString(with_schema("a.xsd", "5"), errors, valauto, true, true)      // => 0
    XMLParseString(with_schema("a.xsd", "five"), errors, valauto, true, true)   // => -1
    Pos(errors, "five") > 0                                                     // => true
    XMLParseString(with_schema("a.xsd", "five"), errors, valauto, true, false)  // => 0
    XMLParseString(with_schema("a.xsd", "five"), errors, valnever, true, true)  // => 0
    XMLParseString(with_schema("none.xsd", "5"), errors, valauto, true, true)   // => -1
    CreateDirectory("parts")
    make("parts/a.ent", "<element xmlns='http://www.w3.org/2001/XMLSchema' name='a' type='int'/>")
    make("parts/a.xsd", "<!DOCTYPE schema [<!ENTITY a SYSTEM 'a.ent'>]><schema xmlns='http://www.w3.org/2001/XMLSchema'>&a;</schema>")
    XMLParseString(with_schema("parts/a.xsd", "5"), errors, valauto, true, true) // => 0
    make("broken.xsd", "<schema xmlns='http://www.w3.org/2001/XMLSchema'><element name='a' type='nit'/></schema>")
    XMLParseString(with_schema("broken.xsd", "5"), errors, valauto, true, true) // => -1
    Pos(errors, "nit") > 0                                                      // => true
    make("broken.xsd", "<schema xmlns='http://www.w3.org/2001/XMLSchema'><element")
    XMLParseString(with_schema("broken.xsd", "5"), errors, valauto, true, true) // => -1
end subroutine

// The parser would compare each of them with all others.
public subroutine test_many_attributes ()
    string text = "<!----><a "
    long i
    for i = 1 to 10000
        text += "a" + String(i) + "='>' "
    end for
    XMLParseString(text + "/>", errors)                         // => 0
    XMLParseString(text + "b='1'/>", errors)                    // => -1
    Pos(errors, "too many attributes") > 0                      // => true
    XMLParseString("<a><!--" + text + " " + text + "--></a>", errors) // => -1
    XMLParseString("<a><![CDATA[" + text + "b='1'/>]]></a>", errors)  // => 0
end subroutine

public subroutine test_other_files_are_not_told ()
    make("private.txt", "password")
    XMLParseString("<!DOCTYPE a [<!ENTITY e SYSTEM 'private.txt'>]>" + with_schema("a.xsd", "&e;"), errors, valauto, true, true) // => -1
    Pos(errors, "password")                                     // => 0
end subroutine
