/*
 * Builds the state that the settings page and its sections share, and hands it down by Vue's
 * provide and inject. The page calls provideSettingsPage once and then load, which nothing here
 * starts by itself; the sections reach the same object through useSettingsPage. The lists of
 * skills and agents feed the character choices, and the backup object is shared with its password
 * form.
 */
import { computed, type InjectionKey, provide, reactive, ref, shallowRef } from 'vue'
import type { Agent } from '../../../contract/characters/agent.ts'
import type { ListedSkill } from '../../../contract/characters/skill.ts'
import { recordOf, textOf } from '../../../contract/fields.ts'
import { injected } from '../../kit/injected.ts'
import { showToast } from '../../shell/notices/notices.ts'
import { once } from '../../shell/requests/requestTable.ts'
import { agentStore } from '../../shell/stores/agentStore.ts'
import { useBackupPassword } from '../backup/useBackupPassword.ts'
import { useCloudBackup } from '../backup/useCloudBackup.ts'
import { characterChoices, fetchShownSkills } from '../flows/characterChoices.ts'
import { useContextTiers } from '../flows/useContextTiers.ts'
import { usePaidServices } from '../flows/usePaidServices.ts'
import { useSupplement } from '../flows/useSupplement.ts'
import { useUpdateCheck } from '../flows/useUpdateCheck.ts'
import { backupPasswordTexts, cloudBackupTexts, paidServiceTexts, supplementReports } from './texts.ts'
import { useCreativity } from './useCreativity.ts'
import { usePageSettings } from './usePageSettings.ts'
import { usePasswords } from './usePasswords.ts'

const read = once((path: string) => ['GET', path])

function createSettingsPage() {
  const settings = usePageSettings()
  const version = ref('...')
  const dataPath = ref('')
  // A shallowRef notices only a new list, not a change inside it, so both lists are replaced whole
  // to refresh the computed characters.
  const skills = shallowRef<ListedSkill[]>([])
  const agents = shallowRef<Agent[]>([])
  const backup = useCloudBackup(cloudBackupTexts)
  const paidServices = usePaidServices(paidServiceTexts)
  const tiers = useContextTiers({
    defaultSet: (name) => `默认档位已切换至${name}`,
    overrideSet: '已为角色设置档位',
    messageMs: 3000,
    keepsOrder: true,
    noTier: '',
  })

  /** Never rejects. */
  async function load() {
    // The four reads run one after another. The first to fail skips everything below, backup, paid
    // services, agents and tiers included; what was read before it stays.
    try {
      await settings.load()
      dataPath.value = textOf(recordOf(await read('/api/settings/data-path')).current)
      // A reply without a version keeps the '...' shown so far.
      version.value = textOf(recordOf(await read('/api/version')).version) || version.value
      skills.value = await fetchShownSkills()
    } catch {
      return showToast('加载设置失败', 'error')
    }
    // Neither is awaited, so a slow cloud doesn't hold up the agents and tiers.
    void backup.load()
    void paidServices.load()
    agents.value = await agentStore.loadAgents(true)
    // Tiers that fail are only logged, as the page is usable by then.
    await tiers.load().catch((failure) => console.error('加载上下文档位失败', failure))
  }

  return {
    load,
    settings,
    version,
    dataPath,
    skills,
    characters: computed(() => characterChoices(skills.value, agents.value)),
    /** The open drop-down lists: that of the creativity, and the key of the character whose tiers are listed. */
    lists: reactive({ isCreativityOpen: false, tierKey: '' }),
    supplement: useSupplement(supplementReports),
    creativity: useCreativity(skills),
    tiers,
    tierMode: ref('global'),
    passwords: usePasswords(),
    update: useUpdateCheck({
      checkFailed: (reason) => `检查超时或失败：${reason}`,
      firstStatus: '准备下载...',
      fallsBackToService: true,
      checksInstaller: false,
    }),
    backup,
    backupPassword: useBackupPassword(backup, backupPasswordTexts),
    paidServices,
  }
}

const pageKey: InjectionKey<ReturnType<typeof createSettingsPage>> = Symbol('settings page')

/** What the page's sections share, for one visit. */
export function provideSettingsPage() {
  // The page is also returned because a component can't inject what it provides itself.
  const page = createSettingsPage()
  provide(pageKey, page)
  return page
}

export const useSettingsPage = () => injected(pageKey)
