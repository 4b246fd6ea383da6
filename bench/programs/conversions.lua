-- conversions: write numbers as texts, plain and with two places, read them back and match them; a million rounds
local function run(rounds)
  local total = 0
  for i = 1, rounds do
    local whole, fraction = tostring(i), string.format("%.2f", i / 4)
    total = total + tonumber(whole) % 10 + #fraction
    if tonumber(fraction) > 1000 then total = total + 1 end
    if string.find(fraction, "^[0-9]+%.[27]5$") then total = total + 1 end
  end
  return total
end
print(run(1000000))
