-- 20 times 20,000 objects, sorted by the built-in sort with the script's comparison
local function before(a, b)
  if a.balance ~= b.balance then return a.balance < b.balance end
  return a.id < b.id
end
local list, x, total = {}, 1, 0
for i = 1, 20000 do list[i] = { id = i, balance = 0 } end
for r = 1, 20 do
  for i = 1, #list do
    x = (x * 1103 + 12345) % 65536
    list[i].balance = x
  end
  table.sort(list, before)
  total = total + list[r].id
end
print(total)
