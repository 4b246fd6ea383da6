-- Means and shares: amounts in cents, shares in ten thousandths.
local totals, counts, shares, average = {}, {}, {}, 0
for i = 1, 50 do totals[i] = 0 counts[i] = 0 shares[i] = 0 end
local sum, share_sum = 0, 0
for i = 1, 600000 do
  local n = i % 50 + 1
  local amount = i * 131 % 10007
  totals[n] = totals[n] + amount
  counts[n] = counts[n] + 1
  average = (2 * totals[n] + counts[n]) // (2 * counts[n])
  if amount > 0 then shares[n] = (2 * average * 10000 + amount) // (2 * amount) end
  sum = sum + average
  share_sum = share_sum + shares[n]
end
print(string.format("%.2f %.4f", sum / 100, share_sum / 10000))
