import type { Service } from '../../service.ts'
import { files } from '../../store/files.ts'
import { pictures as bundled } from '../../writer/bundledMedia.ts'
import { pictureEngine } from './pictureEngine.ts'

/** Each one is a call of the vision model. */
const MOST_DESCRIBED = 4

const bundledTitles = new Map(
  Object.entries(bundled).map(([name, title]) => [`/pictures/${name}.webp`, title]),
)

async function describe(service: Service, account: number, address: string) {
  const id = /^\/api\/(?:image\/[\w%/-]+|files)\/([\w-]+)\.\w+$/.exec(address)?.[1]
  const file = id ? service.store.use(files).read(account, id) : undefined
  if (!file?.type.startsWith('image/')) return bundledTitles.get(address)
  return pictureEngine(service).describe(account, file.bytes)
}

/** For `Line.seen`: what the pictures of a message show. Only the account's own files and bundled pictures are looked at. */
export async function describePictures(service: Service, account: number, addresses: string[]) {
  const seen = await Promise.all(
    addresses.slice(0, MOST_DESCRIBED).map((address) => describe(service, account, address)),
  )
  return seen.filter(Boolean).join('；') || undefined
}
