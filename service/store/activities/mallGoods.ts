import type { Store } from '../store.ts'

export interface StoredGoods {
  id: number
  type: 'chatcard' | 'star_coins'
  name: string
  emoji: string
  description: string
  cost: number
  /** Null for unlimited. */
  stock: number | null
  /** Days of a chat card, or the number of star coins. */
  amount: number
  shelf_days: number
}

/** What the points mall sells. */
export function mallGoods({ db }: Store) {
  const add = db.prepare(
    `insert into mall_goods (type, name, emoji, description, cost, stock, amount, shelf_days)
     values (:type, :name, :emoji, :description, :cost, :stock, :amount, :shelf_days)`,
  )
  const inStock = db.prepare('select * from mall_goods where stock is not 0 order by id')
  const find = db.prepare('select * from mall_goods where id = ?')
  const take = db.prepare('update mall_goods set stock = stock - 1 where id = ? and stock is not 0')

  return {
    add: (goods: Omit<StoredGoods, 'id'>) => void add.run({ ...goods }),
    inStock: () => inStock.all() as unknown as StoredGoods[],
    find: (id: number) => find.get(id) as StoredGoods | undefined,
    /** False when it is sold out. */
    takeOne: (id: number) => take.run(id).changes === 1,
  }
}
