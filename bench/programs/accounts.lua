local account = {}
account.__index = account
function account:deposit(amount) self.balance = self.balance + amount end
function account:interest(rate)
  self.balance = math.min(self.balance + math.floor(self.balance * rate + 0.5), 100000000)
end
local all, total = {}, 0
for i = 1, 100 do all[i] = setmetatable({balance = 0}, account) end
for r = 1, 40000 do
  for i = 1, 100 do
    all[i]:deposit((r + i) % 50 * 105)
    if r % 12 == 0 then all[i]:interest(0.01) end
  end
end
for i = 1, 100 do total = total + all[i].balance end
print(total // 100000)
