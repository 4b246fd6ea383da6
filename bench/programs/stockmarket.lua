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
-- Arrays of Quillon never get shorter, so what stays is copied.
local function shortened(offers)
  local rest = {}
  for i = 1, #offers - 1 do rest[i] = offers[i] end
  return rest
end
function Market:insert_buying(o)
  local buying = self.buying
  local i = #buying
  while i > 0 do
    if buying[i].price < o.price then break end
    buying[i + 1] = buying[i]
    i = i - 1
  end
  buying[i + 1] = o
end
function Market:insert_selling(o)
  local selling = self.selling
  local i = #selling
  while i > 0 do
    if selling[i].price > o.price then break end
    selling[i + 1] = selling[i]
    i = i - 1
  end
  selling[i + 1] = o
end
function Market:buy(o)
  local last = #self.selling
  while o.amount > 0 and last > 0 do
    local best = self.selling[last]
    if best.price > o.price then break end
    self:deal(o, best)
    if best.amount == 0 then
      self.selling = shortened(self.selling)
      last = last - 1
    end
  end
  if o.amount > 0 then self:insert_buying(o) end
end
function Market:sell(o)
  local last = #self.buying
  while o.amount > 0 and last > 0 do
    local best = self.buying[last]
    if best.price < o.price then break end
    self:deal(o, best)
    if best.amount == 0 then
      self.buying = shortened(self.buying)
      last = last - 1
    end
  end
  if o.amount > 0 then self:insert_selling(o) end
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
