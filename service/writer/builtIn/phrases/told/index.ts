import { family } from './family.ts'
import { food } from './food.ts'
import { friends } from './friends.ts'
import { health } from './health.ts'
import { home } from './home.ts'
import { leisure } from './leisure.ts'
import { love } from './love.ts'
import { money } from './money.ts'
import { pets } from './pets.ts'
import { rest } from './rest.ts'
import { self } from './self.ts'
import { study } from './study.ts'
import { talk } from './talk.ts'
import { weather } from './weather.ts'
import { work } from './work.ts'
import { world } from './world.ts'

/**
 * Everyday news by topic.
 * The first line of an entry says how the news feel, then, if need be, whose they are (the user's own
 * unless "theirs" or "anyones"), when they happen ("ahead", "wished") and whether they are "asked" or "either" asked or
 * told, and after a colon the words by which they are known. The replies follow, one a line, and an empty line.
 */
export const toldLists = [
  world,
  talk,
  study,
  work,
  health,
  pets,
  love,
  family,
  friends,
  money,
  food,
  rest,
  home,
  weather,
  leisure,
  self,
]
