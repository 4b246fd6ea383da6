global type dial from userobject native "dialtest.dll"
    event turned ovm_uonexternal01
end type

forward prototypes
    public function long position ()
    public subroutine crash_next (long number)
end prototypes
