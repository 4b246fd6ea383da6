-- 100 records of doubles in an object's list, moved and measured 20,000 times
local world = { bodies = {} }
local function distance(a, b)
  local dx, dy = a.x - b.x, a.y - b.y
  return math.sqrt(dx * dx + dy * dy)
end
function world:move(time)
  for i = 1, #self.bodies do
    local body = self.bodies[i]
    body.x = body.x + body.vx * time
    body.y = body.y + body.vy * time
    if math.abs(body.x) > 100 then body.vx = -body.vx end
  end
end
for i = 1, 100 do world.bodies[i] = { x = 0.0, y = 0.0, vx = i + 0.0, vy = 1 / i } end
local sum = 0.0
for r = 1, 20000 do
  world:move(0.125)
  local it = world.bodies[r % 100 + 1]
  local last = { x = it.x, y = it.y, vx = it.vx, vy = it.vy }
  for i = 1, 100 do sum = sum + distance(world.bodies[i], last) end
end
print(math.floor(sum / 1000))
