local a, b, c, total = {}, {}, {}, 0
for i = 1, 250 do
  a[i], b[i], c[i] = {}, {}, {}
  for j = 1, 250 do a[i][j] = i + j + 0.0; b[i][j] = i - j + 0.0 end
end
for i = 1, 250 do
  for j = 1, 250 do
    local cell = 0.0
    for k = 1, 250 do cell = cell + a[i][k] * b[k][j] end
    c[i][j] = cell
    total = total + math.abs(cell)
  end
end
print(math.floor(total))
