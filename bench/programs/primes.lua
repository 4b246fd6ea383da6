local function is_prime(n)
  local d = 3
  if n % 2 == 0 then return n == 2 end
  while d * d <= n do
    if n % d == 0 then return false end
    d = d + 2
  end
  return n > 1
end
local function common(a, b)
  while b ~= 0 do a, b = b, a % b end
  return a
end
local total = 0
for i = 1, 300000 do
  if is_prime(i) then total = total + 1 end
  total = total + common(i, 360360)
end
print(total)
