import { type Dish, takeoutMenuOf } from '../../../../contract/money/coins.ts'
import { askOnce } from '../../../shell/requests/send.ts'

let running: Promise<Dish[]> | undefined

/** All dishes, or none on a failure. Cards that appear together share one request. */
export function lookUpDishes(): Promise<Dish[]> {
  running ??= askOnce('GET', '/api/shop/menu?agent_id=')
    .then((reply) => takeoutMenuOf(reply).items)
    .catch(() => [])
    .finally(() => {
      running = undefined
    })
  return running
}
