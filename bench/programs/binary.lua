local function find(keys, sought)
  local low, high = 1, #keys
  while low <= high do
    local middle = (low + high) // 2
    if keys[middle] == sought then return middle end
    if keys[middle] < sought then low = middle + 1 else high = middle - 1 end
  end
  return 0
end
local keys, total = {}, 0
for i = 1, 1000 do keys[i] = "k" .. 100000 + i end
for i = 1, 200000 do total = total + find(keys, "k" .. 100000 + i % 1200) end
print(total)
