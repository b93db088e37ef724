import { type DeviceKey, deviceStorage } from '../../../kit/storage.ts'
import { choiceButtons } from './page.ts'

const NAMES = ['极简', '霓虹', '像素']

interface SkinOptions {
  key: DeviceKey
  /** What this page calls the light look. */
  light: 'minimal' | 'plain'
  /** A stored id that names no skin stays as it is: it looks light, but no choice is marked. */
  keepsUnknown?: boolean
  storesAtStart?: boolean
  /** After the user has chosen a skin. */
  changed?: () => void
}

/** Applies the stored skin and wires the page's `data-skin-picker` rows and its `data-skin-cycle` button. */
export function setUpSkins({ key, light, keepsUnknown, storesAtStart, changed }: SkinOptions) {
  const ids = [light, 'neon', 'pixel']
  const cycler = document.querySelector('[data-skin-cycle]')
  const pickers = [...document.querySelectorAll('[data-skin-picker]')].map((row) =>
    choiceButtons(row, ids, (button, id) => button.append(NAMES[ids.indexOf(id)] ?? ''), choose),
  )

  function apply(id: string) {
    document.body.dataset.skin = id
    for (const mark of pickers) mark(id)
    if (cycler) cycler.textContent = NAMES[Math.max(0, ids.indexOf(id))]?.charAt(0) ?? ''
  }
  function choose(id: string) {
    apply(id)
    deviceStorage.setText(key, id)
    changed?.()
  }
  const cycle = () => choose(ids[ids.indexOf(document.body.dataset.skin ?? '') + 1] ?? light)

  const stored = deviceStorage.text(key) || light
  const first = keepsUnknown || ids.includes(stored) ? stored : light
  apply(first)
  if (storesAtStart) deviceStorage.setText(key, first)
  cycler?.addEventListener('click', cycle)
  return { cycle }
}
