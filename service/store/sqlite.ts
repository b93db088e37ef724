// Not Node's own SQLite: each Node brings another version of it, and they differ in what the same statement answers.
import { DatabaseSync, type DatabaseSyncInstance } from '@photostructure/sqlite'

export type Database = DatabaseSyncInstance
export { DatabaseSync }
