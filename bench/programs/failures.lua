local function check(amount)
  if amount > 50 then error({missing = amount - 50}) end
  return amount
end
local total, missing = 0, 0
for i = 1, 1000000 do
  local ok, result = pcall(check, i % 101)
  if ok then total = total + result else missing = missing + result.missing end
end
print(total + missing)
