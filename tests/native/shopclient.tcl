# Another ORB altogether, which is told the interface as a list: tclsh shopclient.tcl HOST:PORT
package require combat

combat::ir add {
    {module {IDL:SessionManager:1.0 SessionManager 1.0} {
        {interface {IDL:SessionManager/Factory:1.0 Factory 1.0} {} {
            {operation {IDL:SessionManager/Factory/create:1.0 create 1.0} Object {} {}}}}}}
    {module {IDL:shop:1.0 shop 1.0} {
        {struct {IDL:shop/point:1.0 point 1.0} {{x long} {y double} {label string} {steps {sequence short}}
            {days {array double 2}}} {}}
        {exception {IDL:shop/empty_shelf:1.0 empty_shelf 1.0} {{dish string} {left long}} {}}
        {interface {IDL:shop/worker:1.0 worker 1.0} {} {
            {attribute {IDL:shop/worker/count:1.0 count 1.0} long}
            {operation {IDL:shop/worker/add__SSS:1.0 add__SSS 1.0} string {{in a string} {in b string}} {}}
            {operation {IDL:shop/worker/mirror:1.0 mirror 1.0} IDL:shop/point:1.0
                {{in given IDL:shop/point:1.0} {inout others {sequence IDL:shop/point:1.0}}} {}}
            {operation {IDL:shop/worker/take:1.0 take 1.0} long {{in dish string} {in wanted long}}
                IDL:shop/empty_shelf:1.0}}}}}
}

corba::init
set factory [corba::string_to_object "corbaloc::1.2@[lindex $argv 0]/shop/worker"]
$factory _is_a IDL:SessionManager/Factory:1.0
set worker [$factory create]
$worker _is_a IDL:shop/worker:1.0
puts [$worker add__SSS "ab" "cd"]
$worker count 7
puts [$worker count]
set others {}
puts [$worker mirror {x 5 y 0.5 label here steps {1 2} days {0 1}} others]
puts $others
catch {$worker take tea 4} thrown
puts $thrown
