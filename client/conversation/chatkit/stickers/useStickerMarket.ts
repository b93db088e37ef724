/*
 * Loads what the sticker picker offers beyond the user's own stickers, and turns taps on it into
 * picks. Loading starts as soon as the function is called. A failed request is only logged and
 * leaves its part empty, so the rest still appears. Pictures of emojis are kept for the whole
 * page, while the lists belong to one call.
 */
import { computed, ref, shallowReactive, shallowRef } from 'vue'
import { BUILTIN_PACK, type MarketPack, type MarketSticker } from '../../../../contract/chat/stickers.ts'
import { logFailure, stickerClient } from './stickerClient.ts'
import { type Emoji, emojiPicture, marketPick, type StickerPick } from './stickerPick.ts'

const MOST_RECENT_EMOJIS = 40

/**
 * Hides the tab only; the stickers of such a pack are loaded all the same.
 */
const hasTab = ({ id, name }: MarketPack) => id !== BUILTIN_PACK && !/服务器|贴纸/.test(name)

/** Object addresses by path. A pick outlives the picker, so each is made once and never revoked. */
const loadedEmojis = new Map<string, string>()

/**
 * A picture that can't be fetched isn't stored: this pick gets the plain path, and the next one
 * tries again.
 */
async function loadEmoji(path: string) {
  try {
    const response = loadedEmojis.has(path) ? undefined : await fetch(path)
    if (response?.ok) loadedEmojis.set(path, URL.createObjectURL(await response.blob()))
  } catch (failure) {
    logFailure(failure)
  }
  return loadedEmojis.get(path) ?? path
}

/** The packs, the recent picks and the emoji catalogue of one opening of the picker. */
export function useStickerMarket(select: (pick: StickerPick) => void) {
  const packs = shallowRef<MarketPack[]>([])
  // Packs arrive one by one in any order, and each `set` on the reactive map updates the view.
  const stickersOfPack = shallowReactive(new Map<string, MarketSticker[]>())
  const recentStickers = shallowRef<MarketSticker[]>([])
  const recentEmojis = shallowRef<Emoji[]>([])
  const catalogue = shallowRef<Awaited<ReturnType<typeof stickerClient.catalogue>>>({
    categories: [],
    emojis: [],
  })
  const category = ref('')

  async function loadPack({ id: packId, name: packName, builtin }: MarketPack) {
    // `logFailure` returns nothing, so a failed request ends as an empty list.
    const stickers = (await stickerClient.pack(packId).catch(logFailure)) ?? []
    stickersOfPack.set(
      packId,
      stickers.map(({ id, name }) => ({ packId, stickerId: id, name: name || packName, builtin })),
    )
  }

  async function load() {
    packs.value = (await stickerClient.packs().catch(logFailure)) ?? []
    for (const pack of packs.value) void loadPack(pack)
    recentStickers.value = (await stickerClient.recent().catch(logFailure)) ?? []
    catalogue.value = (await stickerClient.catalogue().catch(logFailure)) ?? catalogue.value
    // The first category is chosen, since `emojis` holds just those of the chosen one.
    category.value = catalogue.value.categories[0]?.value ?? ''
  }
  void load()

  async function pickEmoji(emoji: Emoji) {
    // The pick is handed over only when the picture is ready or has failed to load.
    select({ url: await loadEmoji(emojiPicture(emoji)), name: emoji.l, text: emoji.u, fromEmoji: true })
    const others = recentEmojis.value.filter(({ c }) => c !== emoji.c)
    // Picking an emoji again moves it to the front instead of listing it twice; beyond 40 the
    // oldest drops out.
    recentEmojis.value = [emoji, ...others].slice(0, MOST_RECENT_EMOJIS)
  }

  function pickSticker(sticker: MarketSticker) {
    select(marketPick(sticker))
    // Not awaited: the pick stands even if noting it fails.
    stickerClient.noteUse(sticker).catch(logFailure)
  }

  function dropRecent(sticker: MarketSticker) {
    // Compares objects, not ids, so the caller must pass an entry of `recentStickers` itself.
    recentStickers.value = recentStickers.value.filter((other) => other !== sticker)
  }

  return {
    packsWithTab: computed(() => packs.value.filter(hasTab)),
    stickersOfPack,
    recentStickers,
    recentEmojis,
    categories: computed(() => catalogue.value.categories),
    category,
    emojis: computed(() => catalogue.value.emojis.filter(({ g }) => g === category.value)),
    pickEmoji,
    pickSticker,
    dropRecent,
  }
}
