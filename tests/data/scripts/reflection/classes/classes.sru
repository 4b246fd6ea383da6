global type classes from nonvisualobject
    private classdefinition circle, shape
end type

event constructor
    circle = FindClass("circle")
    shape = circle.ancestor
end event

private function variabledefinition variable (classdefinition from_class, string name)
    long i
    for i = 1 to UpperBound(from_class.variablelist)
        if from_class.variablelist[i].name = name then return from_class.variablelist[i]
    end for
    variabledefinition none
    return none
end function

private function scriptdefinition routine (classdefinition from_class, string name, long arguments)
    long i
    for i = 1 to UpperBound(from_class.routinelist)
        if from_class.routinelist[i].name = name then
            if UpperBound(from_class.routinelist[i].argumentlist) = arguments then return from_class.routinelist[i]
        end if
    end for
    scriptdefinition none
    return none
end function

public subroutine test_types ()
    typedefinition found
    found = FindType("string")
    found.name                                  // => string
    found.category = categorysimple             // => boolean true
    found.isvariablelength                      // => boolean true
    found.classtype.name                        // => string
    found = FindType("color")
    found.category = categoryenumeration        // => boolean true
    enumerationdefinition colors
    colors = found
    UpperBound(colors.enumerationlist)          // => long 3
    colors.enumerationlist[1].name              // => red
    colors.enumerationlist[3].value             // => unsignedlong 10
    found = FindType("point")
    found.isstructure                           // => boolean true
    found.issystemtype                          // => boolean false
    found.datatypeof                            // => structure
    found = FindType("window")
    found.isvisualtype                          // => boolean true
    found.issystemtype                          // => boolean true
    IsNull(FindType("nothing"))                 // => boolean true
    IsNull(FindClass("color"))                  // => boolean true
end subroutine

public subroutine test_classes ()
    circle.name                                 // => circle
    shape.name                                  // => shape
    shape.ancestor.name                         // => nonvisualobject
    shape.ancestor.ancestor.name                // => kernobject
    IsNull(shape.ancestor.ancestor.ancestor)    // => boolean true
    circle.datatypeof                           // => nonvisualobject
    circle.isautoinstantiate                    // => boolean false
    this.GetClassDefinition().name              // => classes
    UpperBound(shape.nestedclasslist)           // => long 1
    shape.nestedclasslist[1].name               // => shape`part
    shape.nestedclasslist[1].withinclass.name   // => shape
    variable(FindClass("shape`part"), "number").name  // => number
end subroutine

public subroutine test_variables ()
    variabledefinition found
    found = variable(circle, "title")
    found.initialvalue                          // => a circle
    found.overridesancestorvalue                // => boolean true
    found.islocallydefined                      // => boolean false
    found.readaccess = accesspublic             // => boolean true
    variable(shape, "title").initialvalue       // => a shape
    variable(shape, "title").overridesancestorvalue  // => boolean false
    variable(shape, "title").islocallydefined   // => boolean true
    variable(circle, "radius").initialvalue     // => double 1.5
    variable(circle, "mark").typeinfo.classtype.name  // => circle`color
    long i
    for i = 1 to UpperBound(circle.variablelist)
        if Pos(circle.variablelist[i].name, "declare") > 0 then i = 1000
    end for
    i < 1000                                    // => true
    found = variable(shape, "secret")
    found.readaccess = accessprivate            // => boolean true
    found.initialvalue                          // => long 7
    found = variable(shape, "size")
    found.readaccess = accesspublic             // => boolean true
    found.writeaccess = accessprivate           // => boolean true
    found.typeinfo.name                         // => decimal
    found.initialvalue                          // => decimal 0.00
    variable(shape, "proxyname").initialvalue   // => ""
    variable(shape, "most").isconstant          // => boolean true
    variable(shape, "paint").initialvalue = color.blue  // => boolean true
    variable(shape, "made").kind = variableshared  // => boolean true
    variable(shape, "made").initialvalue        // => long 5
    found = variable(shape, "table")
    found.cardinality.cardinality = cardinalitybounded  // => boolean true
    UpperBound(found.cardinality.arraydefinition)  // => long 2
    found.cardinality.arraydefinition[1].lowerbound  // => long 0
    found.cardinality.arraydefinition[2].upperbound  // => long 3
    variable(shape, "list").cardinality.cardinality = cardinalityunbounded  // => boolean true
    IsValid(variable(shape, "nothing"))         // => boolean false
end subroutine

public subroutine test_routines ()
    scriptdefinition found
    found = routine(circle, "area", 2)
    found.islocallydefined                      // => boolean true
    found.islocallyscripted                     // => boolean true
    found.returntype.name                       // => double
    found.argumentlist[1].name                  // => scale
    found.argumentlist[1].argumentkind = argumentvalue  // => boolean true
    found.argumentlist[2].typeinfo.name         // => string
    found.argumentlist[2].argumentkind = argumentref  // => boolean true
    Pos(found.source, "return radius * scale") > 0  // => boolean true
    found = routine(circle, "area", 1)
    found.islocallyscripted                     // => boolean false
    found.argumentlist[1].argumentkind = argumentreadonly  // => boolean true
    found.argumentlist[1].cardinality.cardinality = cardinalityunbounded  // => boolean true
    found = routine(shape, "note", 1)
    found.access = accessprotected              // => boolean true
    IsValid(found.returntype)                   // => boolean false
    UpperBound(found.localvariablelist)         // => long 3
    found.localvariablelist[3].name             // => other
    found.localvariablelist[1].kind = variablelocal  // => boolean true
    found = routine(shape, "changed", 1)
    found.kind                                  // => unsignedlong 0
    found.isscripted                            // => boolean true
    routine(circle, "changed", 1).islocallyscripted  // => boolean false
    routine(circle, "constructor", 0).islocallyscripted  // => boolean true
    found = routine(FindClass("listview"), "finditem", 6)
    found.argumentlist[1].name                  // => start
    found.argumentlist[2].name                  // => direction
    found = FindFunctionDefinition("twice")
    found.argumentlist[1].name                  // => number
    found.returntype.name                       // => long
    IsNull(FindFunctionDefinition("nothing"))   // => boolean true
end subroutine

public subroutine test_matching ()
    string types[]
    types = {"double", "REF string"}
    circle.FindMatchingFunction("area", types).islocallydefined  // => boolean true
    types = {"readonly long[]"}
    circle.FindMatchingFunction("area", types).argumentlist[1].name  // => scales
    types = {"long[1 to"}
    IsNull(circle.FindMatchingFunction("area", types))   // => boolean true
    types = {"nothing"}
    IsNull(circle.FindMatchingFunction("area", types))   // => boolean true
end subroutine

public subroutine test_without_definition ()
    classdefinition empty
    empty = create classdefinition
    IsNull(empty.name)                          // => boolean true
    UpperBound(empty.variablelist)              // => long 0
    IsNull(empty.ancestor)                      // => boolean true
end subroutine
