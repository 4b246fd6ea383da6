local names, sums, count = {}, {}, 0
for i = 1, 500000 do
  local key = "region " .. i * 7 % 13
  local found = 0
  for j = 1, count do
    if names[j] == key then found = j break end
  end
  if found == 0 then
    count = count + 1
    names[count], sums[count], found = key, 0, count
  end
  sums[found] = sums[found] + i % 100 / 4
end
local total = 0
for j = 1, count do total = total + sums[j] * j end
print(count, math.floor(total))
