-- An editor of lines with commands that can be undone and done again.
local lines, done, undone = {}, {}, {}
local function note(c)
  done[#done + 1] = c
  undone = {}
end
local function insert_line(at, text)
  table.insert(lines, at, text)
  note {kind = "insert", at = at, after = text}
end
local function delete_line(at)
  note {kind = "delete", at = at, before = table.remove(lines, at)}
end
local function replace_line(at, text)
  note {kind = "replace", at = at, before = lines[at], after = text}
  lines[at] = text
end
local function undo()
  local c = table.remove(done)
  if not c then return end
  if c.kind == "insert" then table.remove(lines, c.at)
  elseif c.kind == "delete" then table.insert(lines, c.at, c.before)
  else lines[c.at] = c.before end
  undone[#undone + 1] = c
end
local function redo()
  local c = table.remove(undone)
  if not c then return end
  if c.kind == "insert" then table.insert(lines, c.at, c.after)
  elseif c.kind == "delete" then table.remove(lines, c.at)
  else lines[c.at] = c.after end
  done[#done + 1] = c
end

for i = 1, 100 do insert_line(i, "line " .. i) end
for i = 1, 60000 do
  local at, kind = i * 31 % #lines + 1, i % 7
  if kind == 0 or kind == 3 then insert_line(at, "new " .. i)
  elseif kind == 1 or kind == 4 then if #lines > 20 then delete_line(at) end
  elseif kind == 2 then replace_line(at, lines[at]:upper())
  elseif kind == 5 then undo() undo()
  else redo() end
end
local length = 0
for _, line in ipairs(lines) do length = length + #line end
print(#lines .. " lines, " .. length .. " characters, " .. #done .. " to undo")
print(lines[1] .. "\n" .. lines[#lines])
