local Market = {}
Market.__index = Market
function Market.new()
  return setmetatable({buying = {}, selling = {}, deals = 0, lapsed = 0, shares = 0, turnover = 0}, Market)
end
function Market:deal(fresh, waiting)
  local amount = math.min(fresh.amount, waiting.amount)
  fresh.amount = fresh.amount - amount
  waiting.amount = waiting.amount - amount
  self.deals = self.deals + 1
  self.shares = self.shares + amount
  self.turnover = self.turnover + amount * waiting.price
end
local function insert(list, o, is_before)
  local i = #list
  while i > 0 and not is_before(list[i].price, o.price) do i = i - 1 end
  table.insert(list, i + 1, o)
end
local function lower(a, b) return a < b end
local function higher(a, b) return a > b end
function Market:buy(o)
  local selling = self.selling
  while o.amount > 0 and #selling > 0 do
    local best = selling[#selling]
    if best.price > o.price then break end
    self:deal(o, best)
    if best.amount == 0 then table.remove(selling) end
  end
  if o.amount > 0 then insert(self.buying, o, lower) end
end
function Market:sell(o)
  local buying = self.buying
  while o.amount > 0 and #buying > 0 do
    local best = buying[#buying]
    if best.price < o.price then break end
    self:deal(o, best)
    if best.amount == 0 then table.remove(buying) end
  end
  if o.amount > 0 then insert(self.selling, o, higher) end
end
local m, seed = Market.new(), 1234
for i = 1, 100000 do
  seed = (seed * 421 + 54773) % 259200
  local o = {id = i, price = 9900 + seed // 10 % 30, amount = i * 7 % 50 + 1}
  if i % 2 == 0 then m:buy(o) else m:sell(o) end
  if i % 300 == 0 then
    m.lapsed = m.lapsed + #m.buying + #m.selling
    m.buying, m.selling = {}, {}
  end
end
print(string.format("deals %d shares %d turnover %d.%02d", m.deals, m.shares, m.turnover // 100, m.turnover % 100))
print("open " .. #m.buying .. " lapsed " .. m.lapsed)
