local function sort(items, first, last)
  local i, j = first, last
  local pivot = items[(first + last) // 2]
  while i <= j do
    while items[i] < pivot do i = i + 1 end
    while items[j] > pivot do j = j - 1 end
    if i <= j then
      items[i], items[j] = items[j], items[i]
      i = i + 1
      j = j - 1
    end
  end
  if first < j then sort(items, first, j) end
  if i < last then sort(items, i, last) end
end
local items, total, seed = {}, 0, 42
for r = 1, 10 do
  for i = 1, 50000 do
    seed = (seed * 1103 + 12345) % 65536
    items[i] = seed
  end
  sort(items, 1, 50000)
  total = total + items[25000]
end
print(total)
