// Grows families over two centuries and asks about them.
global type genealogy from application
    private string names[] = {"anna", "boris", "clara", "david", "elsa", "felix", "greta", "hugo"}
    private long seed = 17
end type

event open
    long family, people, deepest
    int out, g
    person founder, last, elder
    string report
    out = FileOpen("/dev/stdout", filestream, filewrite)
    for family = 1 to 600
        founder = create person
        founder.name = names[Mod(family, 8) + 1] + " " + String(family)
        founder.born = 1800 + Mod(family, 20)
        founder.died = founder.born + 70
        last = grow(founder, 5)
        people += founder.descendants() + 1
        g = last.generation()
        if g > deepest then deepest = g
        elder = founder.oldest_living(1900)
        if Mod(family, 100) = 0 then
            report = String(family) + ": " + String(founder.descendants()) + " descendants, " + last.line_of_fathers()
            if IsValid(elder) then report += "; in 1900 the oldest was " + elder.name + " with " + String(elder.age_in(1900))
            FileWriteEx(out, Blob(report + "~n", encodingutf8))
        end if
    end for
    FileWriteEx(out, Blob(String(people) + " people, " + String(deepest) + " generations~n", encodingutf8))
end event

private function long random (long limit)
    seed = Mod(seed * 137 + 29, 10007)
    return Mod(seed, limit)
end function

// Gives the youngest of the last generation.
private function person grow (person ancestor, int generations)
    person child, partner, youngest
    long i, count
    if generations = 0 then return ancestor
    partner = create person
    partner.name = names[random(8) + 1] + " p."
    partner.born = ancestor.born + random(6)
    partner.died = partner.born + 50 + random(40)
    count = 1 + random(4)
    for i = 1 to count
        child = create person
        child.name = names[random(8) + 1] + " " + String(generations) + String(i)
        child.born = ancestor.born + 20 + random(15)
        child.died = child.born + 40 + random(50)
        child.father = ancestor
        child.mother = partner
        ancestor.add_child(child)
        partner.add_child(child)
        youngest = grow(child, generations - 1)
    end for
    return youngest
end function
