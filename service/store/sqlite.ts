import type { DatabaseSyncInstance } from '@photostructure/sqlite'

// Node has SQLite itself from 22.5 on; before that the package with the same interface serves.
const { DatabaseSync } = (process.getBuiltinModule?.('node:sqlite') ??
  (await import('@photostructure/sqlite'))) as typeof import('@photostructure/sqlite')

export type Database = DatabaseSyncInstance
export { DatabaseSync }
