import { type Dish, takeoutMenuOf } from '../../../../contract/coins.ts'

let running: Promise<Dish[]> | undefined

/** All dishes, or none on a failure. Cards that appear together share one request. */
export function lookUpDishes(): Promise<Dish[]> {
  running ??= fetch('/api/shop/menu?agent_id=')
    .then(async (response) => takeoutMenuOf(await response.json()).items)
    .catch(() => [])
    .finally(() => {
      running = undefined
    })
  return running
}
