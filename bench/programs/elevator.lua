-- Two lifts serve a house of 20 floors; who stays is copied, as arrays of Quillon never get shorter.
local seed = 7
local function random(most)
  seed = (seed * 1103 + 12345) % 65536
  return seed // 7 % most + 1
end

local Lift = {}
Lift.__index = Lift
function Lift:pick_up(people)
  local rest = {}
  for i = 1, #people do
    if people[i].start == self.floor and #self.inside < 8 then
      self.inside[#self.inside + 1] = people[i]
    else
      rest[#rest + 1] = people[i]
    end
  end
  return rest
end
function Lift:let_off(tick)
  local rest = {}
  for i = 1, #self.inside do
    local p = self.inside[i]
    if p.target == self.floor then
      self.served = self.served + 1
      self.total_time = self.total_time + tick - p.since
    else
      rest[#rest + 1] = p
    end
  end
  self.inside = rest
end
function Lift:move(people)
  if #self.inside == 0 and #people == 0 then return end
  if self.floor == 20 then self.direction = -1 end
  if self.floor == 1 then self.direction = 1 end
  self.floor = self.floor + self.direction
  self.moved = self.moved + 1
end

local lifts, waiting = {}, {}
for i = 1, 2 do
  lifts[i] = setmetatable({floor = i * 5, served = 0, moved = 0, total_time = 0, inside = {}, direction = 1}, Lift)
end
for tick = 1, 200000 do
  if random(8) == 1 then
    local p = {start = random(20), target = random(20), since = tick}
    if p.start ~= p.target then waiting[#waiting + 1] = p end
  end
  for i = 1, 2 do
    waiting = lifts[i]:pick_up(waiting)
    lifts[i]:let_off(tick)
    lifts[i]:move(waiting)
  end
end
local served, total = 0, 0
for i, lift in ipairs(lifts) do
  served = served + lift.served
  total = total + lift.total_time
  print(string.format("lift %d moved %d floors, %d people", i, lift.moved, lift.served))
end
print(string.format("mean time %.2f, still waiting %d", total / served, #waiting))
