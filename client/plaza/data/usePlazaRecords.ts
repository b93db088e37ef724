/*
 * Holds the marks a user leaves on roles and authors as reactive state and mirrors them to device
 * storage. What is stored passes through a reader for its kind before it is used. Marks found by
 * key share one map helper, which changes memory only after the device has accepted the write; the
 * history and the published ids change in memory either way. Tips have no copy in memory and are
 * read from the device for each addition.
 */
import { computed, shallowRef } from 'vue'
import { type PlazaRole, plazaRoleOf } from '../../../contract/characters/plaza.ts'
import { idOf, listOf, numberOf, optionalText, recordOf, textOf } from '../../../contract/fields.ts'
import { type DeviceKey, deviceStorage } from '../../kit/storage.ts'
import { showToast } from '../../shell/notices/notices.ts'
import {
  type AuthorSource,
  isOfficialAuthor,
  plazaAuthorKey,
  plazaAuthorLabel,
  plazaAuthorName,
  plazaAuthorUserId,
} from './authors.ts'

const FAVOURITES = 'plaza_favs_v1'
const HISTORY = 'plaza_hist_v1'
const HIDDEN = 'plaza_hidden_v1'
const OWN_IDS = 'plaza_my_ids'
const COLLECTIONS = 'plaza_role_collections_v1'
const SUBSCRIPTIONS = 'plaza_author_subs_v1'
const TIPS = 'plaza_author_tips_v1'
const MOST_IN_HISTORY = 50
const MOST_HIDDEN = 200
const MOST_TIPS = 100

export type PlazaBrowseRecord = Pick<
  PlazaRole,
  'id' | 'name' | 'intro' | 'avatar' | 'price' | 'tags' | 'download_count' | 'background'
> & { time: number }

interface PlazaAuthorSubscription extends AuthorSource {
  key: string
  name: string
  official: boolean
  started_at: string
  status: string
}

interface PlazaTipRecord {
  author_key: string
  author_name: string
  amount: number
  message: string
  created_at: string
}

/**
 * Picks the fields by name, so nothing else of the role reaches storage. `time` is now for a new
 * mark and the stored time when an entry is read back.
 */
function snapshotOf(role: PlazaRole, time = Date.now()): PlazaBrowseRecord {
  const { id, name, intro, avatar, price, tags, download_count, background } = role
  return { id, name, intro, avatar, price, tags, download_count, background, time }
}

/**
 * Passes on the undefined of an unreadable role, which makes `storedMap` leave the entry out.
 */
function browseRecordOf(value: unknown) {
  const role = plazaRoleOf(value)
  return role && snapshotOf(role, numberOf(recordOf(value).time))
}

/**
 * The key comes from the surrounding map, not from the entry. It doesn't return undefined, so a
 * damaged subscription stays in the map with whatever fields could be read.
 */
function subscriptionOf(value: unknown, key: string): PlazaAuthorSubscription {
  const entry = recordOf(value)
  return {
    key,
    name: textOf(entry.name),
    creator_name: textOf(entry.creator_name),
    creator_user_id: idOf(entry.creator_user_id),
    avatar: textOf(entry.avatar),
    official: entry.official === true,
    started_at: textOf(entry.started_at),
    status: textOf(entry.status),
  }
}

/** A stored object, held in memory as a map and written back whole after each change. */
function storedMap<Value>(storageKey: DeviceKey, read: (value: unknown, key: string) => Value | undefined) {
  // An entry whose reader gives undefined is left out in memory. It also vanishes from the device
  // at the next `put`, which writes the whole map.
  const stored = Object.entries(recordOf(deviceStorage.json(storageKey))).flatMap(([key, value]) => {
    const sound = read(value, key)
    return sound === undefined ? [] : [[key, sound] as const]
  })
  // A shallow ref notices only a new map, not a change inside it, so `put` works on a copy and
  // swaps it in.
  const entries = shallowRef(new Map(stored))
  return {
    get: (key: string) => entries.value.get(key),
    values: computed(() => [...entries.value.values()]),
    /** Without a value the entry is removed. False when the device has no room: nothing changes then. */
    put(key: string, value?: Value) {
      const changed = new Map(entries.value)
      if (value === undefined) changed.delete(key)
      else changed.set(key, value)
      // Stored first and shown second: when the write fails, the old map stays in place and memory
      // and device still agree.
      const isStored = deviceStorage.setJson(storageKey, Object.fromEntries(changed))
      if (isStored) entries.value = changed
      return isStored
    },
  }
}

const storedIds = (key: string) => listOf(deviceStorage.json(key), (id) => idOf(id) || undefined)
const storedHistory = () => listOf(deviceStorage.json(HISTORY), browseRecordOf)

/** The user's own marks in the plaza, all of which stay on the device. */
export function usePlazaRecords() {
  const favourites = storedMap(FAVOURITES, browseRecordOf)
  const collectionNames = storedMap(COLLECTIONS, optionalText)
  const subscriptions = storedMap(SUBSCRIPTIONS, subscriptionOf)
  const history = shallowRef(storedHistory())
  const hiddenIds = shallowRef(storedIds(HIDDEN))
  const ownIds = shallowRef(storedIds(OWN_IDS))

  function changeHistory(id: string, first: PlazaBrowseRecord[]) {
    // Starts from the device rather than from memory, so entries written by another tab of the app
    // survive. The role's older entry is filtered out first, which leaves it once, at the front; a
    // removal passes no `first` and so only filters.
    history.value = [...first, ...storedHistory().filter((entry) => entry.id !== id)].slice(
      0,
      MOST_IN_HISTORY,
    )
    deviceStorage.setJson(HISTORY, history.value)
  }

  const isFavourite = (id: string) => favourites.get(id) !== undefined

  return {
    favourites: favourites.values,
    isFavourite,
    // A `put` without a value deletes the entry.
    removeFavourite: (id: string) => favourites.put(id),
    toggleFavourite(role: PlazaRole) {
      const wasFavourite = isFavourite(role.id)
      // The notice depends on the write, so a full device doesn't announce a favourite that wasn't
      // kept.
      if (favourites.put(role.id, wasFavourite ? undefined : snapshotOf(role)))
        showToast(wasFavourite ? '已取消收藏' : '已收藏 ❤', 'info')
    },

    history,
    addToHistory: (role: PlazaRole) => changeHistory(role.id, [snapshotOf(role)]),
    removeFromHistory: (id: string) => changeHistory(id, []),

    hiddenIds,
    hide(id: string) {
      // The newest id goes to the front and an earlier copy of it is dropped, so the cut below
      // takes the ids hidden longest ago.
      const hidden = [id, ...hiddenIds.value.filter((other) => other !== id)]
      // Only the stored list is cut. With 201 hidden roles all stay hidden in memory, but after a
      // reload the oldest is shown again.
      if (!deviceStorage.setJson(HIDDEN, hidden.slice(0, MOST_HIDDEN))) return
      hiddenIds.value = hidden
      showToast('已减少这类角色，可在「我的」里恢复', 'info')
    },
    restoreHidden() {
      hiddenIds.value = []
      deviceStorage.remove(HIDDEN)
      showToast('已恢复显示', 'success')
    },

    ownIds,
    notePublished(id: string, collection: string) {
      // Joins the ids on the device with those in memory, so neither an id noted by another tab
      // nor one that couldn't be stored is lost; the set keeps each id once.
      ownIds.value = [...new Set([...storedIds(OWN_IDS), ...ownIds.value, id])]
      deviceStorage.setJson(OWN_IDS, ownIds.value)
      // A blank name becomes undefined and so removes a name kept earlier for this role.
      collectionNames.put(id, collection.trim() || undefined)
    },
    collectionNameOf: collectionNames.get,
    /** Where the service names none: its name may be newer, from an edit on another device. */
    withLocalCollections: (list: PlazaRole[]) =>
      list.map((role) => {
        const collection = role.collection || collectionNames.get(role.id)
        return collection ? { ...role, collection } : role
      }),

    activeSubscriptions: computed(() =>
      subscriptions.values.value.filter(({ status }) => status === 'active'),
    ),
    isSubscribed: (source: AuthorSource) => subscriptions.get(plazaAuthorKey(source)) !== undefined,
    subscribeAuthor(source: AuthorSource) {
      const key = plazaAuthorKey(source)
      // Subscribing again to the same author replaces the entry under that key and sets a new
      // start time.
      const isStored = subscriptions.put(key, {
        key,
        name: plazaAuthorLabel(source),
        creator_name: plazaAuthorName(source),
        creator_user_id: plazaAuthorUserId(source),
        avatar: source.avatar,
        official: isOfficialAuthor(source),
        started_at: new Date().toISOString(),
        status: 'active',
      })
      if (isStored) showToast('已订阅作者（内测记录，暂不扣积分）', 'success')
    },
    unsubscribeAuthor(key: string) {
      if (subscriptions.put(key)) showToast('已取消作者订阅', 'info')
    },

    /** False when the tip couldn't be stored. */
    recordAuthorTip(source: AuthorSource, amount: number, message: string): boolean {
      const tip: PlazaTipRecord = {
        author_key: plazaAuthorKey(source),
        author_name: plazaAuthorLabel(source),
        amount,
        message: message.trim(),
        created_at: new Date().toISOString(),
      }
      // New tips go to the end and the cut keeps the last 100, so with 100 stored the next one
      // pushes out the oldest.
      const isStored = deviceStorage.setJson(
        TIPS,
        [...listOf(deviceStorage.json(TIPS)), tip].slice(-MOST_TIPS),
      )
      if (isStored) showToast('已记录打赏意向（内测不扣积分）', 'success')
      else showToast('打赏意向没能保存，请清理存储空间后重试', 'error')
      return isStored
    },
  }
}

export type PlazaRecords = ReturnType<typeof usePlazaRecords>
