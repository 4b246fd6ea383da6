global type worker from nonvisualobject native "extensiontest.dll"
end type

forward prototypes
public function long add (long a, long b)
public subroutine twice (ref long value)
public function string greet (readonly string name)
public function long ask (long value)
public subroutine tell (long value)
public subroutine throw_problem ()
public function string catch_problem ()
public function long fail (string how)
public function long workers ()
public function long remember (long value)
public function long sum_of (long values[])
public function long work_hard (long times)
public function desk make_proxy ()
end prototypes
