import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Service } from '../service.ts'

/** The stand-in announces what stands in `announcement.json` in the data folder; null without a readable one. */
export const latestAnnouncement = ({ settings }: Service): Promise<unknown> =>
  readFile(join(settings.dataFolder, 'announcement.json'), 'utf8')
    .then(JSON.parse)
    .catch(() => null)
