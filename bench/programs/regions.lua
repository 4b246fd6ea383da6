local function squared(a, b) return (a.x - b.x) * (a.x - b.x) + (a.y - b.y) * (a.y - b.y) end

local function assign(customers, centres)
  local moved = 0
  for _, c in ipairs(customers) do
    local least, best = 1e30, nil
    for j, centre in ipairs(centres) do
      local d = squared(c, centre)
      if d < least then least, best = d, j end
    end
    if c.region ~= best then
      c.region = best
      moved = moved + 1
    end
  end
  return moved
end

local function centre(customers, centres)
  local sums = {}
  for j = 1, 8 do sums[j] = {x = 0, y = 0, count = 0} end
  for _, c in ipairs(customers) do
    local s = sums[c.region]
    s.x, s.y, s.count = s.x + c.x, s.y + c.y, s.count + 1
  end
  for j, s in ipairs(sums) do
    if s.count > 0 then centres[j].x, centres[j].y = s.x / s.count, s.y / s.count end
  end
end

local rounds, sum, seed = 0, 0, 3
for _ = 1, 36 do
  local customers, centres = {}, {}
  for i = 1, 600 do
    seed = (seed * 211 + 13) % 9973
    customers[i] = {x = seed % 1000 / 10, y = seed * 7 % 1000 / 10, region = 0}
  end
  for i = 1, 8 do centres[i] = {x = customers[i * 70].x, y = customers[i * 70].y} end
  repeat
    local moved = assign(customers, centres)
    centre(customers, centres)
    rounds = rounds + 1
  until moved == 0
  sum = sum + centres[1].x + centres[8].y
end
print(string.format("%d rounds, %.4f", rounds, sum))
