global type n_classes from nonvisualobject
  n_animal animals[]
  long changes
  event type long changed (long by)
end type

shared long made = 10

public function string speaks ()            // => string ...wau(...)miau
    animals[1] = create n_animal
    animals[2] = create n_dog
    animals[3] = create n_cat
    string all
    long i
    for i = 1 to 3
        all += animals[i].speak()
    end for
    return all
end function

public function long fires ()               // => long 12
    long result
    result = event changed(5)
    result += this.event changed(2)
    return result + changes * 0 - 0
end function

event changed (long by)
    changes += by
    return changes
end event

public function long by_name ()             // => long 9
    n_animal animal
    animal = create using "n_" + "dog"
    any result
    result = animal.dynamic legs(5)
    return result
end function

public function long down_casts ()          // => long 4
    n_dog dog
    dog = animals[2]
    return dog.legs(0)
end function

public function string wrong_cast ()        // => error 23 in line 49
    n_dog dog
    dog = animals[3]
    return dog.speak()
end function

public function long shares ()              // => long 11
    made++
    return made
end function

public function long overloads ()           // => long 123
    return kind_of(1) + kind_of("a") + kind_of(this)
end function
public function long kind_of (long a)
    return 100
end function
public function long kind_of (string a)
    return 20
end function
public function long kind_of (nonvisualobject a)
    return 3
end function

public function string first_argument ()    // => string miau
    return speak(animals[3])
end function

public function string created ()           // => string constructed
    n_watched watched
    watched = create n_watched
    return watched.state
end function

type n_animal from nonvisualobject
end type
public function string speak ()
    return "..."
end function

type n_dog from n_animal
end type
public function string speak ()
    return "wau(" + super::speak() + ")"
end function
public function long legs (long more)
    return 4 + more
end function

type n_cat from n_animal
end type
public function string speak ()
    return "miau"
end function

type n_watched from nonvisualobject
  string state
end type
on n_watched.create
    call super::create
    state = "constructed"
end on
