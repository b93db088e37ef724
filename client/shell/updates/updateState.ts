import { shallowReactive } from 'vue'
import type { FrontendManifest } from '../../../contract/account/updates.ts'

export interface UpdateInfo {
  current_version: string
  latest_version: string
  changelog: string
  download_url: string
  force: boolean
}

export interface Announcement {
  id: string
  title: string
  version: string
  content: string
  /** Web addresses, or paths in the object storage. */
  images: string[]
}

interface UpdateState {
  updateInfo?: UpdateInfo
  updating: boolean
  progress: number
  isManualInstallShown?: boolean
  frontend?: FrontendManifest
  announcement?: Announcement
}

/** What the update layers show: each is open while its record is here. */
export const updateState = shallowReactive<UpdateState>({ updating: false, progress: 0 })
