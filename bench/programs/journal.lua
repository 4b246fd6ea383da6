local file = io.open("journal.tmp", "w")
for i = 1, 400000 do
  file:write("door" .. i % 4 .. ",guest" .. i * 7 % 12 .. "," .. i % 55, "\r\n")
end
file:close()

local people = {}
for line in io.lines("journal.tmp") do
  local comma = line:find(",", 1, true)
  local second = line:find(",", comma + 1, true)
  local name = line:sub(comma + 1, second - 1)
  local found
  for j = 1, #people do
    if people[j].name == name then found = people[j] break end
  end
  if not found then
    found = {name = name, visits = 0, minutes = 0}
    people[#people + 1] = found
  end
  found.visits = found.visits + 1
  found.minutes = found.minutes + tonumber(line:sub(second + 1))
end
os.remove("journal.tmp")
local told = ""
for _, p in ipairs(people) do told = told .. p.name .. ":" .. p.visits .. ":" .. p.minutes .. " " end
print(told)
