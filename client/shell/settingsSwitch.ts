import type { Ref } from 'vue'
import { savedSwitch } from './requests/savedSwitch.ts'
import { type AppSettings, changeSettings, withSwitch } from './settings.ts'

type Change = (settings: AppSettings, isOn: boolean) => AppSettings

/** The tap on a switch that stands in the settings. Until these have been read, `isOn` is undefined. */
export const settingsSwitch = (isOn: Ref<boolean | undefined>, change: Change) =>
  savedSwitch(isOn, async (wanted) => {
    await changeSettings((settings) => change(settings, wanted))
  })

/** For "replies in one bubble", which each character and each group has for itself. */
export const noSplitSwitch = (
  isOn: Ref<boolean | undefined>,
  list: 'chat_nosplit_agents' | 'chat_nosplit_groups',
  keyOf: () => string,
) =>
  settingsSwitch(isOn, (settings, wanted) => ({
    ...settings,
    [list]: withSwitch(settings[list], keyOf(), wanted),
  }))
