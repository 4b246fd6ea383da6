-- 3,000,000 calls that reach their ancestor's function and fire two events, one of which nobody handles
local Account = {}
Account.__index = Account
function Account:deposit(amount)
  self.balance = (self.balance + amount) % 100
  self:changed(amount)
  if self.checked then self:checked() end
  return self.balance
end
function Account:changed(amount) self.changes = self.changes + 1 end

local Savings = setmetatable({}, Account)
Savings.__index = Savings
function Savings:deposit(amount) return Account.deposit(self, amount + 1) end
function Savings:changed(amount)
  if amount > 5 then Account.changed(self, amount) end
end

local mine, total = setmetatable({ balance = 0, changes = 0 }, Savings), 0
for i = 1, 3000000 do total = total + mine:deposit(i % 10) end
print(total + mine.changes)
