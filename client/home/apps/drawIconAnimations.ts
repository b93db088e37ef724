import type { AnimationItem } from 'lottie-web'

/** The animated icons by app key. */
export const launcherIconNames: Readonly<Record<string, string>> = {
  album: 'icon_01_album',
  listen: 'icon_02_listen',
  plaza: 'icon_03_square',
  proactive: 'icon_04_speak',
  pet: 'icon_05_pet',
  wallet: 'icon_06_wallet',
  components: 'icon_07_widget',
  moments: 'icon_09_moments',
  life: 'icon_10_life',
  diary_letters: 'icon_11_letter',
  diary: 'icon_12_diary',
  badges: 'icon_13_badge',
  gamecenter: 'icon_14_game',
  chataccess: 'icon_15_chataccess',
  story: 'icon_16_story',
}

const SETTLE_MS = 600

const drawn = new WeakMap<Element, AnimationItem>()

/** Icons on a page that nobody has turned to don't need the player yet. */
let waiting: IntersectionObserver | undefined

const whenIdle = (work: () => void) =>
  'requestIdleCallback' in window ? requestIdleCallback(work, { timeout: 1000 }) : setTimeout(work, 50)

/** Replaces the static drawing of each newly visible icon with its animation. Icons already animated are skipped. */
export function drawIconAnimations() {
  waiting ??= new IntersectionObserver((entries) => {
    for (const { isIntersecting, target } of entries) {
      if (!isIntersecting) continue
      waiting?.unobserve(target)
      // Without the player the still drawing stays
      whenIdle(() => void draw(target as HTMLElement).catch(() => {}))
    }
  })
  for (const element of document.querySelectorAll<HTMLElement>('[data-icon-animation]:not([data-drawn])')) {
    element.dataset.drawn = 'waiting'
    waiting.observe(element)
  }
}

async function draw(element: HTMLElement) {
  const name = launcherIconNames[element.dataset.iconAnimation ?? '']
  if (!name) return
  const [{ default: player }, { iconAnimationData }] = await Promise.all([
    import('lottie-web/build/player/lottie_light'),
    import('./iconAnimations.ts'),
  ])
  const animationData = iconAnimationData(name)
  if (!animationData || !element.isConnected) return
  const animation = player.loadAnimation({
    container: element,
    renderer: 'svg',
    loop: false,
    autoplay: false,
    animationData,
  })
  drawn.set(element, animation)
  const showLastFrame = () => {
    if (drawn.get(element) !== animation) return
    animation.goToAndStop(Math.max(0, (animation.totalFrames || 1) - 1), true)
    element.dataset.drawn = 'shown'
  }
  animation.addEventListener('DOMLoaded', () => {
    showLastFrame()
    setTimeout(showLastFrame, SETTLE_MS)
  })
}

/** For an icon that leaves the screen. */
export function releaseIconAnimation(element: Element) {
  waiting?.unobserve(element)
  drawn.get(element)?.destroy()
  drawn.delete(element)
}
