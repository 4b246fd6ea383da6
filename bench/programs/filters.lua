local function multiples(items, factor)
  local found, count = {}, 0
  for i = 1, #items do
    if items[i] % factor == 0 then
      count = count + 1
      found[count] = items[i]
    end
  end
  return found
end
local function range(last)
  local made = {}
  for i = 1, last do made[i] = i end
  return made
end
local total = 0
for r = 1, 80000 do
  local all = range(100)
  local some = multiples(all, r % 5 + 1)
  total = total + #some
end
print(total)
