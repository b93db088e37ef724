/**
 * Texts and search suggestions for the five places a song can come from, in one table keyed by
 * source id. The list of choices is derived from that table, so both keep the same ids and labels.
 */
export type SourceId = 'itunes' | 'audius' | 'radio_cn' | 'radio' | 'local'

interface MusicSource {
  label: string
  title: string
  line: (count: number) => string
  tipTitle: string
  tip: string
  empty: string
  keywords: string[]
}

/**
 * Spread first in an entry, so the entry's own `empty` or `keywords` written after it wins, as in
 * `local`.
 */
const usual = {
  empty: '没找到，换个词试试。开放曲库偏独立音乐，中文流行歌很少。',
  keywords: ['lofi', '钢琴', '爵士', '环境音', '电子', '华语'],
}

export const sources: Record<SourceId, MusicSource> = {
  itunes: {
    label: '华语金曲',
    title: '华语金曲 · 官方试听',
    line: () => 'Apple 官方 30 秒试听',
    tipTitle: '华语金曲怎么听',
    tip: '能搜到《朋友的酒》《晴天》《后来》这些中文歌，播放的是 Apple Music 官方 30 秒试听片段，不是整首；完整版要在 Apple Music 购买或订阅。想整首循环，把自己有的歌导入「本机音乐」。',
    empty: '没搜到这首。换个歌名或歌手试试；这里提供 Apple 官方 30 秒试听，不提供整首。',
    keywords: ['朋友的酒', '晴天', '后来', '小幸运', '十年'],
  },
  audius: {
    ...usual,
    label: '开放曲库',
    title: '今日推荐',
    line: () => '来自开放曲库',
    tipTitle: '这些歌能直接放',
    tip: '开放曲库由艺术家自行上传授权，整首可听；中文流行歌很少。想听中文，切到「华语金曲」，或把手机里的歌导入「本机音乐」。',
  },
  radio_cn: {
    ...usual,
    label: '华语电台',
    title: '华语音乐电台',
    line: () => '来自大陆 / 港台公开电台',
    tipTitle: '华语电台怎么听',
    tip: '大陆、香港、台湾的公开音乐电台，按听众票数排序。只能听实时直播，不能点播单曲；想听哪首中文歌，可以边听边和角色聊。',
  },
  radio: {
    ...usual,
    label: '网络电台',
    title: '热门电台',
    line: () => '来自网络电台',
    tipTitle: '这些歌能直接放',
    tip: '网络电台是电台方公开的实时流，App 只转发播放，不缓存、不下载。',
  },
  local: {
    ...usual,
    label: '本机音乐',
    title: '我的本机音乐',
    // The one line that uses the count: 3 songs give `3 首 · 只存本机`.
    line: (count) => `${count} 首 · 只存本机`,
    tipTitle: '本机音乐怎么用',
    tip: '点「从手机选歌」，把手机里的 mp3 / m4a / flac 选进来就能和角色一起听。文件只存本机、不上传云端；App 不提供、不传播这些文件，使用权由导入者自行确认。',
    empty: '还没有本机歌曲，点上面的「从手机选歌」导几首进来。',
  },
}

/**
 * Choices follow the order of the table's entries. The cast is needed because `Object.entries`
 * types its keys as plain strings.
 */
export const sourceChoices = Object.entries(sources).map(([id, { label }]) => ({
  value: id as SourceId,
  label,
}))
