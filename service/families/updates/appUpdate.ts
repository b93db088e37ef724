/*
 * Checks the configured manifest for a newer phone application and stores the package it names on
 * the service's own disk. Both posted routes go through latestApp, which turns the manifest into
 * one result: no update, an offer, or a reason in `error`. A download reads the manifest again
 * instead of relying on an earlier check, and storePackage runs only once the posted address
 * equals the offered one.
 */
import { randomUUID } from 'node:crypto'
import { mkdir, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Hono } from 'hono'
import * as v from 'valibot'
import { type UpdateCheckResult, updateCheckResultOf } from '../../../contract/account/updates.ts'
import { version } from '../../../package.json'
import { loggedIn } from '../../guards/authentication.ts'
import { checkedBody } from '../../guards/checkedBody.ts'
import { Refusal } from '../../guards/refusal.ts'
import type { Service } from '../../service.ts'
import { downloadPieces, isSecureAddress, readManifest } from './download.ts'

const MOST_PACKAGE_BYTES = 500 * 1024 * 1024
/**
 * Nine minutes for the whole transfer, redirects included, because one abort signal covers them
 * all.
 */
const DOWNLOAD_MS = 540_000

const Download = v.object({ url: v.string() })

const noUpdate: UpdateCheckResult = {
  has_update: false,
  version,
  changelog: '',
  download_url: '',
  force: false,
}

/** Number by number, so that 1.10 is newer than 1.9. */
function isNewer(offered: string, installed: string) {
  // Text without digits becomes an empty list, which never counts as newer.
  const [one = [], other = []] = [offered, installed].map((text) => text.match(/\d+/g)?.map(Number) ?? [])
  // The first place that differs decides: 1.10 against 1.9 gives the steps 0 and 1, so it is
  // newer. Places that the installed version lacks count as 0, which makes 1.2.1 newer than 1.2.
  return (one.map((number, place) => number - (other[place] ?? 0)).find((step) => step !== 0) ?? 0) > 0
}

/** What the configured manifest offers. A failure is told in `error`. */
async function latestApp({ settings }: Service): Promise<UpdateCheckResult> {
  if (!settings.appManifestUrl) return noUpdate
  try {
    const offer = updateCheckResultOf(await readManifest(settings.appManifestUrl))
    if (!offer.version) return { ...noUpdate, error: '更新信息无法读取' }
    if (!isNewer(offer.version, version)) return noUpdate
    if (!isSecureAddress(offer.download_url)) return { ...noUpdate, error: '更新地址必须使用 https' }
    // These values come last so that they win over what the manifest says about itself; a
    // left-over `error` would make the download route refuse.
    return { ...offer, has_update: true, error: undefined }
  } catch (failure) {
    if (failure instanceof Refusal) return { ...noUpdate, error: failure.message }
    throw failure
  }
}

/** Only a complete package gets the final name. The platform checks its signature when it is installed. */
async function storePackage({ settings }: Service, address: string) {
  const folder = join(settings.dataFolder, 'updates')
  const partial = join(folder, `${randomUUID()}.part`)
  await mkdir(folder, { recursive: true })
  try {
    // The pieces go to disk as they arrive, so a large package is never held in memory as a whole.
    // A refusal thrown while downloading rejects this write, and the rename is not reached.
    await writeFile(partial, downloadPieces(address, MOST_PACKAGE_BYTES, DOWNLOAD_MS))
    await rename(partial, join(folder, 'app.apk'))
  } finally {
    // After a successful rename the partial file is gone, and `force` keeps that from being an
    // error.
    await rm(partial, { force: true })
  }
}

/** /api/app/: newer packages of the phone application. */
export function appUpdate(service: Service) {
  return (
    new Hono()
      .use(loggedIn)
      .get('/version', (c) => c.json({ version, update_url: service.settings.appManifestUrl }))
      // The posted `check_url` is not read: no caller chooses what this service fetches
      .post('/check-update', async (c) => c.json(await latestApp(service)))
      .post('/download-update', async (c) => {
        const { url } = await checkedBody(c, Download)
        const offer = await latestApp(service)
        if (offer.error) throw new Refusal(502, offer.error)
        if (!offer.has_update || url !== offer.download_url) throw new Refusal(400, '下载地址与更新信息不符')
        await storePackage(service, offer.download_url)
        return c.json({ success: true })
      })
  )
}
