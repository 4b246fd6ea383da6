-- numbers of several types, a table of two dimensions, functions of mathematics
local function steps(n)
  local made = 0
  while n ~= 1 do
    if n % 2 == 0 then n = n // 2 else n = 3 * n + 1 end
    made = made + 1
  end
  return made
end
local grid, total, length = {}, 0, 0.0
for i = 1, 100 do grid[i] = {} end
for r = 1, 200 do
  for i = 1, 100 do
    for j = 1, 100 do
      grid[i][j] = math.max(math.abs(i - j), r % 7)
      if not (grid[i][j] > 50 or i == j) then length = length + math.sqrt(grid[i][j]) end
    end
  end
end
for r = 1, 50000 do total = total + steps(r) end
print(total + math.floor(length))
