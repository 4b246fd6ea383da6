local balance, refused, sum = {}, 0, 0
for i = 1, 10 do balance[i] = 100000 end
for i = 1, 4000000 do
  local account = i % 10 + 1
  local amount = i % 250 * 100 + 25
  local fee = (amount + 50) // 100
  if balance[account] < amount + fee then
    refused = refused + 1
    balance[account] = balance[account] + 500050
  else
    balance[account] = balance[account] - (amount + fee)
  end
end
for i = 1, 10 do sum = sum + balance[i] end
print(refused, sum // 100)
