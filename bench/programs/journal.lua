local file = io.open("journal.tmp", "w")
for i = 1, 400000 do
  file:write("door", i % 4, ",guest", i * 7 % 12, ",", i % 55, "\r\n")
end
file:close()

local people, order = {}, {}
for line in io.lines("journal.tmp") do
  local name, minutes = line:match("^[^,]*,([^,]*),(%d+)")
  local p = people[name]
  if not p then
    p = {name = name, visits = 0, minutes = 0}
    people[name] = p
    order[#order + 1] = p
  end
  p.visits = p.visits + 1
  p.minutes = p.minutes + tonumber(minutes)
end
os.remove("journal.tmp")
local told = {}
for i, p in ipairs(order) do told[i] = p.name .. ":" .. p.visits .. ":" .. p.minutes .. " " end
print(table.concat(told))
