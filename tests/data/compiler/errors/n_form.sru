// Mistakes in the form of a source.
global type n_form from nonvisualobject
  long a =                      //! An expression was expected, not the end of the line; in parentheses it goes on in the next one
  long                          //! The name of a variable expected before the end of the line
  names[] = {"a"}               //! In place of names[] = write names =
  long if                       //! "if" is a word of the language and can't be a name
end type

public function long f (long a)
  long i = 5 +                  //! An expression was expected, not the end of the line; in parentheses it goes on in the next one
  if i > 3                      //! "then" expected before the end of the line
     i = "abc                   //! This text has no closing quote on its line
     i == 4                     //! An expression was expected, not "="
  end if
  f(3, 4                        //! ")" expected before the end of the line
  i = 2
  a b c d                       //! The statement should end here, before "c"
  while true
     i = i[3                    //! "]" expected before the end of the line
  end for                       //! "while" in line 18 has no "end while"
  i + 1                         //! This has no effect
  1 = i                         //! A statement can't begin with "1"
  i = 99999999999999999999      //! The number 99999999999999999999 is too large
  i = 5 ? 3                     //! "?" has no meaning here
  select a into :i from t       //! An SQL statement ends with a semicolon, and a call has parentheses
    where b = :i using sqlca
end function

long total                      //! Outside of types a variable begins with global or shared
subroutine g ()
  if true then
    i = 1
end subroutine                  //! "if" in line 31 has no "end if"

function long h ()
  end if                        //! "end if" ends something that was not begun
  return 1
function long k ()              //! "function" in line 35 has no "end function"
  return 1
event told                      //! "function" in line 38 has no "end function"
end event
fuction long z ()               //! "fuction" can't stand here; an entry has types, variables, functions and events
end fuction
subroutine habits ()
  break                         //! In place of break write exit
  if 1 == 2 then return         //! In place of == write =
  if 1 != 2 then return         //! In place of != write <>
  if true && false then return  //! In place of && write and
  if i 2 then return            //! "then" expected before "2"
  if i = then                   //! An expression was expected, not "then"
  else if i = 1 then            //! In place of else if write elseif
  end if
  if 2 ** 3 > i then return     //! In place of ** write ^
  s := "a"                      //! In place of := write =
  s = "a" & s                   //! In place of & write + or and
  s = "a" + &                   //! & does not continue a line; parentheses around the whole expression do
      "b"
  t = 18:30                     //! In place of 18:30 write Time("18:30")
  i = 7 % 2                     //! In place of % write Mod(a, b)
  other = new n_form()          //! In place of new write create
  super.f(i)                    //! In place of super. write super::
  f(ref i)                      //! In place of ref x write x
  elif i = 1 then               //! In place of elif write elseif
  # a comment                   //! In place of # write //
  -- a comment                  //! In place of -- write //
  long parent                   //! "parent" is a word of the language and can't be a name
  other.f                       //! This has no effect; a call has parentheses
  other = create n_form(1)      //! create takes no arguments; give the new object its values afterwards
  drop table t;                 //! SQL that makes, alters or drops something is written as execute immediate "...";
  insert into t (a) values (1) returning a into :i; //! In place of returning ... into write a select behind the statement
  with x as (select 1 as a)     //! In place of with write select ... from (select ...) name
    select a into :i from x;
  delete from t                 //! An SQL statement ends with a semicolon, and a call has parentheses
  commit;
  for long k = 1 to 3           //! A loop counts with a variable that is declared before it
  end for
  for i = new to ref step 2
  end for
end subroutine
function void nothing ()        //! In place of function void write subroutine
end function
event long weighed (long grams) //! In place of event long write event type long
end event
public long g (long x)          //! "function" or "subroutine" expected behind "public"

type my part from structure     //! "from" expected before "part"; a name has no blank
  long a
end type

subroutine choices (long i)
  choose case i                 //! In place of choose write case
    case 1                      //! In place of case write when
      if i = 2 then
        i = 2
      end if
    case else
      i = 3
  end choose
  case i
    1                           //! "when" expected before "1"
      i = 2
  end case
end subroutine
