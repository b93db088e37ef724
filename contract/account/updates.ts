import { idOf, optionalText, recordOf, textOf } from '../fields.ts'

export interface UpdateCheckResult {
  has_update: boolean
  version: string
  changelog: string
  download_url: string
  /** The update may not be declined. */
  force: boolean
  /** The check itself failed. */
  error?: string
}

export function updateCheckResultOf(value: unknown): UpdateCheckResult {
  const { has_update, version, changelog, download_url, force, error } = recordOf(value)
  return {
    has_update: has_update === true,
    version: idOf(version) ?? '',
    changelog: textOf(changelog),
    download_url: textOf(download_url),
    force: force === true,
    error: optionalText(error),
  }
}

/** Describes a ZIP of the built client. */
export interface FrontendManifest {
  version: string
  changelog: string
  download_url: string
  /** SHA-256 of the ZIP, hexadecimal. */
  checksum: string
}

export function frontendManifestOf(value: unknown): FrontendManifest {
  const { version, changelog, download_url, checksum } = recordOf(value)
  return {
    version: idOf(version) ?? '',
    changelog: textOf(changelog),
    download_url: textOf(download_url),
    checksum: textOf(checksum),
  }
}
