/*
 * Keeps one weather record per account as JSON text. Saving again overwrites the record, so there
 * is no history, and reading gives undefined until something was saved.
 */
import type { WeatherRecord } from '../../../contract/chat/privateChat.ts'
import type { Store } from '../store.ts'

export function userWeather({ db }: Store) {
  const read = db.prepare('select record from user_weather where account_id = ?')
  const save = db.prepare(
    'insert into user_weather (account_id, record) values (?, ?) on conflict do update set record = excluded.record',
  )
  return {
    of(account: number) {
      const row = read.get(account) as { record: string } | undefined
      return row && (JSON.parse(row.record) as WeatherRecord)
    },
    save: (account: number, weather: WeatherRecord) => void save.run(account, JSON.stringify(weather)),
  }
}
