/*
 * Mounts the plaza page against a faked service and checks that a role offers its download again
 * once the service no longer lists the agent that the device remembers.
 */
import { expect, test, vi } from 'vitest'
import { agentStore } from '../shell/stores/agentStore.ts'
import { fakeService } from '../testing/fakeService.ts'
import { mountScreen } from '../testing/mountScreen.ts'
import PlazaPage from './PlazaPage.vue'
import { testRole } from './testRole.ts'

test('a role whose character was deleted on another device can be downloaded again', async () => {
  const AGENTS = 'GET /api/agent/profile/list'
  const service = fakeService({
    [AGENTS]: { agents: [{ id: 'one', name: 'one' }] },
    'GET /api/server/plaza/list': { status: 'ok', items: [testRole('one')] },
    'GET */data.json': {},
  })
  await agentStore.loadAgents()
  // The store keeps the agent it has just loaded while the service now lists none, as after a
  // deletion elsewhere.
  service.answer({ [AGENTS]: { agents: [] } })
  const { page, tap } = await mountScreen(PlazaPage)
  await tap('one')
  await vi.dynamicImportSettled() // The clock of `waitFor` doesn't wait for a busy machine
  await vi.waitFor(() => expect(page.text()).toContain('下载到本地'))
})
