local function moved(from, dx, dy) return {x = from.x + dx, y = from.y + dy} end
local centre, total = {x = 0.0, y = 0.0}, 0
for i = 1, 1000000 do
  local at = moved(centre, i % 10, i % 7)
  total = total + math.sqrt(at.x * at.x + at.y * at.y)
end
print(math.floor(total))
