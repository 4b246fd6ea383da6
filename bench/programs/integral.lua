local function f(x, a) return x * x * a + 2 * x - 1 / (x + 1) end
local function simpson(low, high, steps, a)
  local h = (high - low) / steps
  local total = f(low, a) + f(high, a)
  for i = 1, steps - 1 do
    if i % 2 == 0 then total = total + 2 * f(low + i * h, a)
    else total = total + 4 * f(low + i * h, a) end
  end
  return total * h / 3
end
local total = 0
for i = 1, 6000 do total = total + simpson(0, 10, 1000, i / 100) end
print(math.floor(total))
