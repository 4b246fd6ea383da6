local index = {}
index.__index = index
local function new()
  local first = {}
  for i = 0, 1020 do first[i] = 0 end
  return setmetatable({count = 0, slots = {}, first = first}, index)
end
function index:bucket_of(name)
  local sum = 7
  for i = 1, #name do sum = (sum * 31 + name:byte(i)) % 1000003 end
  return sum % 1021
end
function index:find(name, bucket)
  local place = self.first[bucket]
  while place > 0 do
    if self.slots[place].name == name then return place end
    place = self.slots[place].next_one
  end
  return 0
end
function index:add_to(name, amount)
  local bucket = self:bucket_of(name)
  local place = self:find(name, bucket)
  if place == 0 then
    self.count = self.count + 1
    place = self.count
    self.slots[place] = {name = name, next_one = self.first[bucket], amount = 0}
    self.first[bucket] = place
  end
  self.slots[place].amount = self.slots[place].amount + amount
end
function index:value_of(name)
  local place = self:find(name, self:bucket_of(name))
  return place == 0 and 0 or self.slots[place].amount
end
function index:highest(wanted)
  local result, taken = {}, {}
  for i = 1, wanted do
    local best = 0
    for k = 1, self.count do
      if not taken[k] and (best == 0 or self.slots[k].amount > self.slots[best].amount) then best = k end
    end
    taken[best] = true
    result[i] = self.slots[best].name
  end
  return result
end
local sales, months = new(), new()
for i = 1, 300000 do
  local article = "article " .. i * 577 % 997
  local customer = string.format("C%03d", i * 31 % 211)
  sales:add_to(article, i % 90 + 1)
  sales:add_to(customer, i % 90 + 1)
  months:add_to(customer .. "/" .. i % 12 + 1, 1)
end
print("names " .. sales.count .. " and " .. months.count)
print("article 4: " .. sales:value_of("article 4"))
print("C007: " .. sales:value_of("C007"))
print("C007 in may: " .. months:value_of("C007/5"))
for i, name in ipairs(sales:highest(5)) do print(i .. ". " .. name .. " " .. sales:value_of(name)) end
