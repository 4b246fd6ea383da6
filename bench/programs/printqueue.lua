local printed, pages, refused, longest = 0, 0, 0, 0
local jobs, users, user_pages = {}, {}, {}
local function accept(job)
  if #jobs >= 30 and not job.urgent then
    refused = refused + 1
    return
  end
  if not job.urgent then
    jobs[#jobs + 1] = job
    return
  end
  local place = 1
  while place <= #jobs and jobs[place].urgent do place = place + 1 end
  for i = #jobs, place, -1 do jobs[i + 1] = jobs[i] end
  jobs[place] = job
end
local function next_job()
  local result, rest = jobs[1], {}
  for i = 2, #jobs do rest[i - 1] = jobs[i] end
  jobs = rest
  return result
end
local function count_pages(owner, how_many)
  for i = 1, #users do
    if users[i] == owner then
      user_pages[i] = user_pages[i] + how_many
      return
    end
  end
  users[#users + 1] = owner
  user_pages[#users] = how_many
end
local function work(minute)
  local free = 26
  while #jobs > 0 do
    if jobs[1].pages > free then return end
    local job = next_job()
    free = free - job.pages
    printed = printed + 1
    pages = pages + job.pages
    longest = math.max(longest, minute - job.since)
    count_pages(job.owner, job.pages)
  end
end
local number = 0
for minute = 1, 90000 do
  for _ = 1, minute * 7 % 5 do
    number = number + 1
    accept({owner = "user" .. number % 40, pages = 1 + number * 11 % 24, urgent = number % 17 == 0, since = minute})
  end
  work(minute)
end
print("printed " .. printed .. " jobs, " .. pages .. " pages, waiting " .. #jobs)
print("refused " .. refused .. ", longest wait " .. longest)
local best = 1
for i = 2, #users do if user_pages[i] > user_pages[best] then best = i end end
print("most pages: " .. users[best] .. " " .. user_pages[best])
