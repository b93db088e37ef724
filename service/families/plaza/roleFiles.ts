import {
  plazaRoleDataOf,
  ROLES_FOLDER,
  type RoleFileName,
  roleFileTypes,
  roleFolder,
} from '../../../contract/characters/plaza.ts'
import { redrawnPicture } from '../../guards/redrawnPicture.ts'
import { Refusal } from '../../guards/refusal.ts'
import { objectStorage } from '../../outside/storage.ts'
import type { Service } from '../../service.ts'
import { plazaRoles } from '../../store/characters/plazaRoles.ts'
import { HOUR_MS } from '../../time.ts'

const UPLOADS = 'plaza'
const UPLOADS_KEPT_MS = HOUR_MS
const LONGEST_SIDE = 1600

/** A role's picture: its key, and perhaps the version that makes browsers drop the picture it replaced. */
const PICTURE_KEY = /^(agent-plaza\/[\w-]+\/(?:avatar|background|chatbg)\.jpg)(?:\?v=\d+)?$/

/** A file that becomes public once the role is saved; without `bytes` it is there already. */
export interface RoleFile {
  key: string
  bytes?: Uint8Array
}

/** Drawn anew as JPEG, which also leaves out where and when a photo was taken. */
async function redrawn(picture: Uint8Array) {
  const drawn = await redrawnPicture(picture, (original) =>
    original
      .rotate()
      .resize(LONGEST_SIDE, LONGEST_SIDE, { fit: 'inside', withoutEnlargement: true })
      .flatten({ background: '#fff' })
      .jpeg({ quality: 88 }),
  )
  if (!drawn) throw new Refusal(400, '图片无法读取，请换一张')
  return drawn.data
}

/** The files of the plaza's roles in the object storage. Each account uploads into a folder of its own. */
export function roleFiles(service: Service) {
  const objects = objectStorage(service)
  const { published, incoming } = objects
  const uploadsOf = (account: number, id: string) => `${UPLOADS}/${account}-${id}`

  /** The version changes whenever the bytes do. */
  const fileFor = (key: string, bytes: Uint8Array): RoleFile => ({
    key: published.has(key) ? `${key}?v=${service.now()}` : key,
    bytes,
  })

  /** Removes the files of roles that are gone, and those upload folders that no publish will follow. */
  function removeLeftovers(isAbandoned: (folder: string) => boolean) {
    const uploadFolders = incoming.namesIn(UPLOADS).map((name) => `${UPLOADS}/${name}`)
    for (const folder of uploadFolders.filter(isAbandoned)) incoming.remove(folder)
    const roles = service.store.use(plazaRoles)
    for (const id of published.namesIn(ROLES_FOLDER)) if (!roles.has(id)) published.remove(roleFolder(id))
  }

  return {
    fileFor,
    uploadAddress: (account: number, id: string, name: RoleFileName) =>
      objects.uploadAddress(`${uploadsOf(account, id)}/${name}`, roleFileTypes[name]),

    uploadedData(account: number, id: string) {
      const bytes = incoming.read(`${uploadsOf(account, id)}/data.json`)
      return bytes && plazaRoleDataOf(JSON.parse(bytes.toString()))
    },

    /** The picture that `named` stands for: just uploaded, kept from before, or copied from another role. */
    async picture(account: number, id: string, name: RoleFileName, named: string): Promise<RoleFile> {
      const own = `${roleFolder(id)}/${name}`
      const key = PICTURE_KEY.exec(named)?.[1] ?? ''
      const uploaded = named === own ? incoming.read(`${uploadsOf(account, id)}/${name}`) : undefined
      if (uploaded) return fileFor(own, await redrawn(uploaded))
      if (key === own) return { key: published.has(own) ? named : '' }
      const copied = published.read(key)
      return copied ? fileFor(own, copied) : { key: '' }
    },

    /** Makes these the role's only files. */
    publish(id: string, files: RoleFile[]) {
      const keys = files.map(({ key }) => key.split('?')[0] ?? '')
      files.forEach(({ bytes }, at) => {
        if (bytes) published.write(keys[at] ?? '', bytes)
      })
      for (const name of published.namesIn(roleFolder(id))) {
        if (!keys.includes(`${roleFolder(id)}/${name}`)) published.remove(`${roleFolder(id)}/${name}`)
      }
    },
    dropUploads: (account: number, id: string) => incoming.remove(uploadsOf(account, id)),
    remove: (id: string) => published.remove(roleFolder(id)),

    sweep: (now: number) => removeLeftovers((folder) => now - incoming.changedAt(folder) > UPLOADS_KEPT_MS),
    /** For an account that has just been deleted, and its roles with it. */
    forgetAccount: (account: number) =>
      removeLeftovers((folder) => folder.startsWith(uploadsOf(account, ''))),
  }
}
