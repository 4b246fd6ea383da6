-- Mandelbrot: 800 x 800 points, at most 100 steps each
local function run(size, limit)
  local total = 0
  for py = 0, size - 1 do
    local ci = 2.0 * py / 800.0 - 1.0
    for px = 0, size - 1 do
      local cr = 3.0 * px / 800.0 - 2.0
      local zr, zi, k = 0.0, 0.0, 0
      while k < limit and zr * zr + zi * zi <= 4.0 do
        local t = zr * zr - zi * zi + cr
        zi = 2.0 * zr * zi + ci
        zr = t
        k = k + 1
      end
      total = total + k
    end
  end
  return total
end
print(run(800, 100))
