// The plaza's calls beyond the plain methods of `apiClient`.

import {
  type PlazaRole,
  type PlazaRoleData,
  plazaRoleDataOf,
  plazaRoleOf,
} from '../../../contract/characters/plaza.ts'
import { listOf, recordOf, textOf } from '../../../contract/fields.ts'
import { apiClient } from '../../shell/requests/apiClient.ts'
import { askOnce } from '../../shell/requests/send.ts'
import { plazaAssetUrl } from './roles.ts'

/** `items` is undefined when the service refused. Rejects when no reply came. */
export async function fetchRoles(query: Record<string, string | number>) {
  const { status, items, error } = recordOf(await apiClient.plazaList(query))
  return { items: status === 'ok' ? listOf(items, plazaRoleOf) : undefined, error: textOf(error) }
}

/** Undefined when the role has no data file. Rejects when it may have one that can't be read. */
export async function fetchRoleData({ oss_path }: PlazaRole): Promise<PlazaRoleData | undefined> {
  if (!oss_path) return
  const response = await fetch(plazaAssetUrl(`${oss_path}/data.json`))
  if (response.status === 404) return
  if (!response.ok) throw new Error(`角色数据读取失败（HTTP ${response.status}）`)
  return plazaRoleDataOf(await response.json())
}

/** Empty when none could be made. */
export async function generateGreeting(name: string, intro: string, setting: string): Promise<string> {
  try {
    const { greeting } = await askOnce('makes', 'POST', '/api/agent/greeting', { name, intro, setting })
    return textOf(greeting).trim()
  } catch {
    return ''
  }
}

export async function fetchBytes(address: string): Promise<Blob> {
  const response = await fetch(address, { mode: 'cors' })
  if (!response.ok) throw new Error(`HTTP ${response.status}`)
  return response.blob()
}
