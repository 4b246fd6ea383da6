local Shelf = {}
Shelf.__index = Shelf
function Shelf:find(name)
  for i = 1, self.count do
    if self.articles[i].name == name then return self.articles[i] end
  end
  return nil
end
function Shelf:add(name, amount)
  self.count = self.count + 1
  self.articles[self.count] = {name = name, amount = amount}
end
function Shelf:take(name, amount)
  local found = self:find(name)
  if not found then return false end
  if found.amount < amount then return false end
  found.amount = found.amount - amount
  return true
end
function Shelf:total()
  local sum = 0
  for i = 1, #self.articles do sum = sum + self.articles[i].amount end
  return sum
end
local store, missing = setmetatable({articles = {}, count = 0}, Shelf), 0
for i = 1, 200 do store:add("item" .. i, 10 * i) end
for j = 1, 200 do
  for i = 1, 250 do
    if not store:take("item" .. i, j % 5) then missing = missing + 1 end
  end
end
print(missing, store:total())
