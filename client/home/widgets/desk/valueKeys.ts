import { inject } from 'vue'
import { deviceStorage } from '../../../kit/storage.ts'
import { getBlocks } from '../../launcher/launcherStore.ts'
import { blockKey } from '../blockKey.ts'

type SharedKey = 'rerev_note_v1' | 'rerev_countdown_v1' | 'rerev_anniv_role' | 'rerev_anniv_date'

const keyOf = (shared: SharedKey, id?: string) => (id ? (`${shared}_${id}` as const) : shared)

/**
 * Tells where a widget keeps what the user wrote. One of each kind shares its keys with the previews; further ones on the
 * desk have keys of their own. The text of one that leaves the desk is kept for the next. So a widget's keys can change
 * while it is shown: ask at each use.
 */
export function useValueKeys<Keys extends SharedKey[]>(kind: string, ...keys: Keys) {
  const block = inject(blockKey, undefined)
  return () => findKeys(kind, keys, block?.id)
}

function findKeys<Keys extends SharedKey[]>(kind: string, keys: Keys, own?: string) {
  const read = (id?: string) => keys.map((key) => deviceStorage.text(keyOf(key, id)))
  const hasOwn = (id: string) => read(id).some((text) => text !== undefined)
  const copy = (from?: string, to?: string) =>
    keys.every((key) => deviceStorage.setText(keyOf(key, to), deviceStorage.text(keyOf(key, from)) ?? ''))
  function move(from: string, to?: string) {
    if (copy(from, to)) for (const key of keys) deviceStorage.remove(keyOf(key, from))
  }

  const desk = getBlocks().flatMap(({ widgetKey, id }) => (widgetKey === kind ? id : []))
  const [first] = desk
  if (first && desk.every(hasOwn)) {
    // The widget that shared has left the desk, so the next one takes its keys. Newer text there is kept for another
    const isNew = read().some((text, place) => text && text !== read(first)[place])
    if (!isNew || copy(undefined, `left_${Date.now()}`)) move(first)
  }

  if (own && !hasOwn(own)) {
    const sharing = desk.find((id) => !hasOwn(id)) ?? own
    const waiting = deviceStorage
      .keys()
      .filter((key) => key.startsWith(`${keys[0]}_`) && deviceStorage.text(key))
      .map((key) => key.slice(`${keys[0]}_`.length))
      .find((id) => !desk.includes(id))
    if (sharing === own) own = undefined
    else if (waiting) move(waiting, own)
    else copy(undefined, own)
  }
  return keys.map((key) => keyOf(key, own)) as { [Place in keyof Keys]: ReturnType<typeof keyOf> }
}
