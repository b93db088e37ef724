import { mediaStorageBase } from '../../../shell/config.ts'
import { PET_TUNING } from '../petCore.ts'
import { FOOD_LISTS } from './foodLists.ts'

export interface PetFoodItem {
  name: string
  img: string
  affinity: number
  /** In units of `foodPointRate` credits. */
  cost: number
  /** Shown when there is no picture. */
  icon?: string
  /** A condition that isn't met; such a food can't be eaten. */
  lock?: string
}

export const PET_FOOD_CATALOG = FOOD_LISTS.map(({ key, name, foods }) => ({
  key,
  name,
  items: Object.entries(foods).map(([food, icon], index): PetFoodItem => {
    const affinity = (index % 8) + 1
    const img = `${mediaStorageBase}/pets/food/${key}/${encodeURIComponent(food)}.webp`
    return { name: food, img, icon, affinity, cost: affinity <= 5 ? 1 : 2 }
  }),
}))

export const FEED_THANKS_LINES = [
  '好吃！',
  '真香~',
  '好满足！',
  '咕噜咕噜，好吃！',
  '谢谢你~',
  '超喜欢这个！',
]

export const priceOf = ({ cost }: PetFoodItem) => Math.round(cost * PET_TUNING.foodPointRate * 10) / 10
export const canAfford = (credits: number, price: number) => credits + 0.000001 >= price
export const creditsText = (credits: number) =>
  Number.isInteger(credits) ? String(credits) : credits.toFixed(1)
