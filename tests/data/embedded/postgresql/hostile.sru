// Statements whose values the driver may write into the text itself, also for a server that reads a backslash
// as an escape.
global type hostile from sql_test
end type

public subroutine test_values_stay_values ()
    string texts[] = {"\", "\'); delete from people; --", "'), (1", "$$", "a = 1, b out", "{?}"}
    string settings[] = {"on", "off"}
    string text, back
    long minus = -1, result, setting, i
    decimal fraction = -0.5
    double large = -1e20
    declare locked cursor for
        select :text, 5 -:minus -:fraction * 2 from people where 0 < -:large for update;
    declare echo procedure for echo(:text, 5 -:minus);
    start()
    must("create function echo (inout said text, inout counted int) language sql as 'select said, counted'")
    for setting = 1 to 2
        must("set standard_conforming_strings = " + settings[setting])
        for i = 1 to UpperBound(texts)
            text = texts[i]
            open locked;
            fetch locked into :back, :result;
            status() + String(back = text) + String(result) // => oktrue7
            update people set name = :text where current of locked;
            close locked;
            execute echo;
            fetch echo into :back, :result;
            status() + String(back = text) + String(result) // => oktrue6
            close echo;
            select count(*) into :result from people where name = :text;
            result                                   // => 1
        end for
    end for
end subroutine
