local dictionary = {}
dictionary.__index = dictionary
local function new() return setmetatable({keys = {}, values = {}}, dictionary) end
function dictionary:place_of(key)
  for i = 1, #self.keys do if self.keys[i] == key then return i end end
  return 0
end
function dictionary:put(key, value)
  local place = self:place_of(key)
  if place == 0 then place = #self.keys + 1; self.keys[place] = key end
  self.values[place] = value
end
function dictionary:get(key)
  local place = self:place_of(key)
  if place == 0 then return nil end
  return self.values[place]
end
function dictionary:has(key) return self:place_of(key) > 0 end
local towns = {"Rome", "Oslo", "Bern", "Wien"}
local people = {}
for i = 1, 4000 do
  local d = new()
  d:put("name", "Person " .. i); d:put("age", i * 7 % 90); d:put("town", towns[i % 4 + 1])
  d:put("income", i * 77 % 5000 + 0.25); d:put("member", i % 3 == 0)
  people[i] = d
end
local adults, total, by_town = 0, 0, new()
for _ = 1, 80 do
  for i = 1, #people do
    local d = people[i]
    if d:get("age") >= 18 then
      adults = adults + 1
      total = total + d:get("income")
      if d:get("member") then d:put("income", d:get("income") + 1) end
      local value = by_town:get(d:get("town"))
      if by_town:has(d:get("town")) then by_town:put(d:get("town"), value + 1) else by_town:put(d:get("town"), 1) end
    end
  end
end
print(string.format("%d adults, income %.2f", adults, total))
for _, town in ipairs(towns) do print(town .. " " .. by_town:get(town)) end
