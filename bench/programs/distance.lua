local function distance(a, b)
  local grid = {}
  for i = 0, #a do grid[i] = {[0] = i} end
  for j = 0, #b do grid[0][j] = j end
  for i = 1, #a do
    for j = 1, #b do
      local cost = a:sub(i, i) == b:sub(j, j) and 0 or 1
      grid[i][j] = math.min(grid[i - 1][j] + 1, grid[i][j - 1] + 1, grid[i - 1][j - 1] + cost)
    end
  end
  return grid[#a][#b]
end
local names = {"meier", "mayer", "maier", "schmidt", "schmitt", "fischer", "fisher", "weber"}
local total = 0
for r = 1, 300 do
  for i = 1, 8 do
    for j = 1, 8 do total = total + distance(names[i], names[j]) end
  end
end
print(total)
