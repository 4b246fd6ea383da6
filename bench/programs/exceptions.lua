-- 2,000,000 calls two routines deep, every second one ends with an error that is caught
local function check(i)
  if i % 2 == 0 then return 1 end
  error({ code = i % 10 }, 0)
end
local function work(i) return check(i) + 1 end
local total = 0
for i = 1, 2000000 do
  local ok, result = pcall(work, i)
  if ok then total = total + result else total = total + result.code end
end
print(total)
