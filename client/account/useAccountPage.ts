/*
 * Creates the state that the sections of the account page share and starts loading it at once.
 * provideAccountPage must run in the setup of a component above the sections, which then get the
 * same object through useAccountPage. Loading has two phases, one strictly in order and one side
 * by side, and a failed step leaves its defaults in place without stopping the others.
 */
import { type InjectionKey, provide, ref, shallowRef } from 'vue'
import type { Agent } from '../../contract/characters/agent.ts'
import type { ListedSkill } from '../../contract/characters/skill.ts'
import { injected } from '../kit/injected.ts'
import { readSettings } from '../shell/settings.ts'
import { agentStore } from '../shell/stores/agentStore.ts'
import { backupPasswordTexts, cloudBackupTexts } from './backup/backupTexts.ts'
import { useBackupPassword } from './backup/useBackupPassword.ts'
import { useCloudBackup } from './backup/useCloudBackup.ts'
import { useLocalData } from './backup/useLocalData.ts'
import { readAppVersion } from './flows/appVersion.ts'
import { fetchShownSkills } from './flows/characterChoices.ts'
import { useContextTiers } from './flows/useContextTiers.ts'
import { usePaidServices } from './flows/usePaidServices.ts'
import { useSupplement } from './flows/useSupplement.ts'
import { useUpdateCheck } from './flows/useUpdateCheck.ts'
import { passwordChangeTexts, passwordResetTexts } from './security/securityTexts.ts'
import { usePasswordChange, usePasswordReset } from './security/usePasswordForms.ts'

function createAccountPage() {
  /** Undefined until the settings have been read. */
  const notifyOnReply = ref<boolean>()
  // Shown until the version is read, and kept when the reading fails or gives nothing.
  const version = ref('...')
  const skills = shallowRef<ListedSkill[]>([])
  const agents = shallowRef<Agent[]>([])
  const tiers = useContextTiers()
  const tierMode = ref('global')
  const supplement = useSupplement()
  const paidServices = usePaidServices()
  const update = useUpdateCheck()
  const backup = useCloudBackup(cloudBackupTexts)
  // Works on the same backup object as the page, so both see one state.
  const backupPassword = useBackupPassword(backup, backupPasswordTexts)
  const localData = useLocalData()
  const passwordChange = usePasswordChange(passwordChangeTexts)
  const passwordReset = usePasswordReset(passwordResetTexts)

  // Wrapped in functions so that each request starts only when its turn comes.
  const loadsInOrder = [
    async () => {
      notifyOnReply.value = Boolean((await readSettings()).notify_on_reply)
    },
    async () => {
      version.value = (await readAppVersion()) || '...'
    },
    async () => {
      skills.value = await fetchShownSkills()
    },
    async () => {
      agents.value = await agentStore.loadAgents(true)
    },
    tiers.load,
  ]
  // Listed apart because they start last, after each step in order has succeeded or failed.
  const loadsSideBySide: (() => Promise<unknown>)[] = [backup.load, paidServices.load]

  async function load() {
    const keepDefaults = () => {}
    // The await inside the loop makes the order; the catch belongs to the single step, so a
    // failure of the settings still lets the version load.
    for (const step of loadsInOrder) await step().catch(keepDefaults)
    // Without an await here both requests run at the same time.
    for (const step of loadsSideBySide) step().catch(keepDefaults)
  }
  // Not awaited: the sections render with the defaults first and update as the values come in.
  void load()

  return {
    notifyOnReply,
    version,
    skills,
    agents,
    tiers,
    tierMode,
    supplement,
    paidServices,
    update,
    backup,
    backupPassword,
    localData,
    passwordChange,
    passwordReset,
  }
}

/**
 * The symbol carries the type of the page, so useAccountPage needs no type of its own.
 */
const pageKey: InjectionKey<ReturnType<typeof createAccountPage>> = Symbol('account page')

/** What the sections share. It lives as long as the page, so that moving between sections loads nothing again. */
export const provideAccountPage = () => provide(pageKey, createAccountPage())

export const useAccountPage = () => injected(pageKey)
