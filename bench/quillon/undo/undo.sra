// An editor of lines with commands that can be undone and done again.
global type undo from application
    private string lines[]
    private long count
    private change done[]
    private long done_count, undone_count
end type

event open
    long i, length, at_line
    int out
    for i = 1 to 100
        insert_line(i, "line " + String(i))
    end for
    for i = 1 to 60000
        at_line = Mod(i * 31, count) + 1
        case Mod(i, 7)
            when 0, 3
                insert_line(at_line, "new " + String(i))
            when 1, 4
                if count > 20 then delete_line(at_line)
            when 2
                replace_line(at_line, Upper(lines[at_line]))
            when 5
                undo_last()
                undo_last()
            when 6
                redo_last()
        end case
    end for
    for i = 1 to count
        length += Len(lines[i])
    end for
    out = FileOpen("/dev/stdout", filestream, filewrite)
    FileWriteEx(out, Blob(String(count) + " lines, " + String(length) + " characters, " + String(done_count) + " to undo~n", encodingutf8))
    FileWriteEx(out, Blob(lines[1] + "~n" + lines[count] + "~n", encodingutf8))
end event

private subroutine note (string kind, long at_line, string before, string after)
    done_count++
    done[done_count].kind = kind
    done[done_count].at_line = at_line
    done[done_count].before = before
    done[done_count].after = after
    undone_count = 0
end subroutine

private subroutine put_in (long at_line, string text)
    long i
    for i = count to at_line step -1
        lines[i + 1] = lines[i]
    end for
    lines[at_line] = text
    count++
end subroutine

private subroutine take_out (long at_line)
    long i
    for i = at_line to count - 1
        lines[i] = lines[i + 1]
    end for
    count = count - 1
end subroutine

private subroutine insert_line (long at_line, string text)
    put_in(at_line, text)
    note("insert", at_line, "", text)
end subroutine

private subroutine delete_line (long at_line)
    note("delete", at_line, lines[at_line], "")
    take_out(at_line)
end subroutine

private subroutine replace_line (long at_line, string text)
    note("replace", at_line, lines[at_line], text)
    lines[at_line] = text
end subroutine

private subroutine undo_last ()
    change c
    if done_count = 0 then return
    c = done[done_count]
    case c.kind
        when "insert"
            take_out(c.at_line)
        when "delete"
            put_in(c.at_line, c.before)
        when "replace"
            lines[c.at_line] = c.before
    end case
    done_count = done_count - 1
    undone_count++
end subroutine

private subroutine redo_last ()
    change c
    if undone_count = 0 then return
    done_count++
    undone_count = undone_count - 1
    c = done[done_count]
    case c.kind
        when "insert"
            put_in(c.at_line, c.after)
        when "delete"
            take_out(c.at_line)
        when "replace"
            lines[c.at_line] = c.after
    end case
end subroutine
