global type panel from userobject native "extensiontest.dll"
end type

forward prototypes
    public function long turn ()
end prototypes
