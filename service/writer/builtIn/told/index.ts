/*
 * Joins the entries of the topic lists into one array, sorted by how heavy their feeling is. The
 * sort is stable, so entries of equal weight keep the order of the lists below.
 */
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
import type { Told } from './told.ts'
import { weather } from './weather.ts'
import { work } from './work.ts'
import { world } from './world.ts'

/**
 * Bad and good tie at 1, so between them the place in the lists decides, not the feeling.
 */
const weight = { sad: 0, bad: 1, good: 1, plain: 2 }

/** What weighs on somebody is heard before all else. */
export const everythingTold: Told[] = [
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
  .flat()
  .sort((one, other) => weight[one.feeling] - weight[other.feeling])
