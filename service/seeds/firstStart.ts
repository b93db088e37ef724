import type { Service } from '../service.ts'
import { seedRuns } from '../store/seedRuns.ts'
import { seedActivities } from './activities/activities.ts'
import { seedDeveloperPassword } from './developer.ts'
import { seedFirstUser } from './firstUser.ts'
import { seedPlaza } from './plaza/roles.ts'
import { seedStoryUploads } from './stories/uploads.ts'
import { seedVoices } from './voices.ts'

/**
 * Seeds that belong to no single account, such as catalogues; one line for each feature. Each runs once per data
 * folder, also in an existing one, and is remembered by its name.
 */
const sharedSeeds: Record<string, (service: Service) => void> = {
  plaza: seedPlaza,
  voices: seedVoices,
  activities: seedActivities,
  storyUploads: seedStoryUploads,
}

/** In one transaction, so that a start which is cut short leaves nothing half seeded. */
export function seedFirstStart(service: Service) {
  const { store } = service
  store.transaction(() => {
    seedFirstUser(service)
    seedDeveloperPassword(service)
    for (const [name, seed] of Object.entries(sharedSeeds)) if (store.use(seedRuns).claim(name)) seed(service)
  })
}
