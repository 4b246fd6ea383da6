local cache = {}
cache.__index = cache
function cache:place(key)
  local hash = 0
  for i = 1, #key do hash = (hash * 31 + key:byte(i)) % 1024 end
  return hash
end
function cache:find(key)
  local i = self.first[self:place(key)]
  while i > 0 do
    if self.keys[i] == key then return self.amounts[i] end
    i = self.following[i]
  end
end
function cache:keep(key, amount)
  local p = self:place(key)
  local n = self.count + 1
  self.count = n
  self.keys[n], self.amounts[n], self.following[n] = key, amount, self.first[p]
  self.first[p] = n
end
local prices = setmetatable({first = {}, keys = {}, amounts = {}, following = {}, count = 0}, cache)
for i = 0, 1023 do prices.first[i] = 0 end
local function work_out(article, customer) return article * 125 + customer * 5 end
local computed, sum = 0, 0
for i = 1, 1200000 do
  local key = "A" .. i * 7 % 311 .. "/" .. i % 17
  local price = prices:find(key)
  if not price then price = work_out(i * 7 % 311, i % 17); prices:keep(key, price); computed = computed + 1 end
  sum = sum + price
end
print(string.format("%d computed, %.2f", computed, sum / 100))
