-- Grows families over two centuries and asks about them.
local names = {"anna", "boris", "clara", "david", "elsa", "felix", "greta", "hugo"}
local seed = 17
local function random(limit)
  seed = (seed * 137 + 29) % 10007
  return seed % limit
end

local Person = {}
Person.__index = Person
function Person.new(name, born, died) return setmetatable({name = name, born = born, died = died, children = {}}, Person) end
function Person:add_child(child) self.children[#self.children + 1] = child end
function Person:generation()
  return math.max(self.father and self.father:generation() or 0, self.mother and self.mother:generation() or 0) + 1
end
function Person:descendants()
  local result = 0
  for _, c in ipairs(self.children) do result = result + 1 + c:descendants() end
  return result
end
function Person:age_in(year)
  if year < self.born or year > self.died then return -1 end
  return year - self.born
end
function Person:line_of_fathers()
  if not self.father then return self.name end
  return self.name .. ", child of " .. self.father:line_of_fathers()
end
function Person:oldest_living(year)
  local best = self:age_in(year) >= 0 and self or nil
  for _, c in ipairs(self.children) do
    local found = c:oldest_living(year)
    if found and (not best or found.born < best.born) then best = found end
  end
  return best
end

local function grow(ancestor, generations)
  if generations == 0 then return ancestor end
  local name = names[random(8) + 1] .. " p."
  local born = ancestor.born + random(6)
  local partner = Person.new(name, born, born + 50 + random(40))
  local youngest
  for i = 1, 1 + random(4) do
    local child_name = names[random(8) + 1] .. " " .. generations .. i
    local child_born = ancestor.born + 20 + random(15)
    local child = Person.new(child_name, child_born, child_born + 40 + random(50))
    child.father, child.mother = ancestor, partner
    ancestor:add_child(child)
    partner:add_child(child)
    youngest = grow(child, generations - 1)
  end
  return youngest
end

local people, deepest = 0, 0
for family = 1, 600 do
  local born = 1800 + family % 20
  local founder = Person.new(names[family % 8 + 1] .. " " .. family, born, born + 70)
  local last = grow(founder, 5)
  people = people + founder:descendants() + 1
  deepest = math.max(deepest, last:generation())
  local elder = founder:oldest_living(1900)
  if family % 100 == 0 then
    local report = family .. ": " .. founder:descendants() .. " descendants, " .. last:line_of_fathers()
    if elder then report = report .. "; in 1900 the oldest was " .. elder.name .. " with " .. elder:age_in(1900) end
    print(report)
  end
end
print(people .. " people, " .. deepest .. " generations")
