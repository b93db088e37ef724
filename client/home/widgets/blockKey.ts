import type { InjectionKey } from 'vue'
import type { LauncherBlock } from '../launcher/records.ts'

/** The block of the desk that a widget fills; previews have none. */
export const blockKey: InjectionKey<LauncherBlock> = Symbol('widget block')
