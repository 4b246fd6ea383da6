local Employee = {}
Employee.__index = Employee
function Employee:tax(amount)
  if amount > 2200 then return amount * 0.3 end
  if amount > 2100 then return amount * 0.25 end
  return amount * 0.2
end
function Employee:pay(month)
  local amount = self.salary
  if self.hours > 160 then amount = amount + (self.hours - 160) * 25 end
  return amount - self:tax(amount)
end
local Manager = setmetatable({}, {__index = Employee})
Manager.__index = Manager
function Manager:pay(month)
  if month == 12 then return Employee.pay(self, month) + 1000 end
  return Employee.pay(self, month)
end
local staff, total = {}, 0.0
for i = 1, 300 do
  staff[i] = setmetatable({salary = 2000.0 + i, hours = 140 + i % 40}, i % 3 == 0 and Manager or Employee)
end
for month = 1, 3000 do
  for i = 1, 300 do total = total + staff[i]:pay(month % 12 + 1) end
end
print(math.floor(total))
