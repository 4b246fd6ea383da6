local Disc, Plate, Triangle = {}, {}, {}
Disc.__index, Plate.__index, Triangle.__index = Disc, Plate, Triangle
function Disc:area() return math.pi * self.radius * self.radius end
function Plate:area() return self.width * self.height - self.holes * 0.5 end
function Triangle:area()
  local half = (self.a + self.b + self.c) / 2
  return math.sqrt(half * (half - self.a) * (half - self.b) * (half - self.c))
end
local pieces = {}
for i = 1, 300 do
  if i % 3 == 0 then
    pieces[i] = setmetatable({radius = i % 17 + 0.5}, Disc)
  elseif i % 3 == 1 then
    pieces[i] = setmetatable({width = i % 23 + 1, height = i % 11 + 2, holes = i % 5}, Plate)
  else
    pieces[i] = setmetatable({a = 3, b = 4, c = 5}, Triangle)
  end
end
local area, corners, holes = 0, 0, 0
for round = 1, 3000 do
  for _, p in ipairs(pieces) do
    area = area + p:area()
    local kind = getmetatable(p)
    if kind == Plate then
      holes = holes + p.holes
      corners = corners + 4
    elseif kind == Triangle then
      corners = corners + 3
    end
  end
end
print(string.format("area %.2f corners %d holes %d", area, corners, holes))
