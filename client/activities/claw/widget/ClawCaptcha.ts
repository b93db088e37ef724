import './claw.css'
import { prefersReducedMotion } from '../../../kit/reducedMotion.ts'
import { ClawGame } from './ClawGame.ts'
import type { GameOptions } from './ClawState.ts'
import { ClawView } from './ClawView.ts'
import { bindControls } from './controls.ts'

interface ClawOptions extends GameOptions {
  title?: string
  className?: string
  /** The beginning of the address of a toy that `toyImages` doesn't list. */
  assetBase?: string
  toyImages?: Record<string, string>
}

/** The claw game drawn into a container, with its controls and its frame loop. It talks to no service. */
export class ClawCaptcha extends ClawGame {
  override view: ClawView
  private readonly container: HTMLElement
  private readonly options: ClawOptions
  private frame = 0

  constructor(container: HTMLElement, options: ClawOptions = {}) {
    super({ reduce: prefersReducedMotion(), ...options })
    this.container = container
    this.options = options
    const { title = this.texts.title, className = '' } = options
    this.view = new ClawView(this, { title, className, pictureOf: (toy) => this.toyImgSrc(toy) })
    bindControls(this, this.view)
    container.replaceChildren(this.root)

    const play = (time: number) => {
      // Requested first, so that a hook which destroys the widget cancels it
      this.frame = requestAnimationFrame(play)
      this.advance(time)
      this.view.draw()
    }
    this.frame = requestAnimationFrame(play)
  }

  get root() {
    return this.view.root
  }
  get infoOpen() {
    return this.view.infoOpen
  }
  toggleInfo(open: boolean) {
    this.view.toggleInfo(open)
  }

  toyImgSrc(toy: string) {
    const { toyImages, assetBase = '/toys/' } = this.options
    return toyImages?.[toy] || `${assetBase}${toy}.png`
  }

  destroy() {
    cancelAnimationFrame(this.frame)
    this.container.replaceChildren()
  }
  reset() {
    this.destroy()
  }
}
