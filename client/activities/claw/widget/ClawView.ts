/*
 * Builds the widget's elements once and then keeps them in step with the game. The game calls the
 * update methods when its state changes, while `draw` runs for each frame and covers the glass and
 * the step strip. The class itself reads the game's state and doesn't write to it.
 */
import type { ClawState, GameView } from './ClawState.ts'
import { createConfetti } from './confetti.ts'
import { div, html, icon, picture } from './elements.ts'
import { createGlass } from './glass.ts'
import { showHelp } from './helpDialog.ts'
import { STAGE_WIDTH } from './stage.ts'
import { stepNames } from './texts.ts'

interface ViewOptions {
  title: string
  className: string
  pictureOf: (toy: string) => string
}

const hidden = { 'aria-hidden': 'true' }
/** Counted for the ids of their elements. */
let views = 0

/** The widget's elements. Their class names are its styling interface: hosts restyle it through them. */
export class ClawView implements GameView {
  readonly root: HTMLElement
  readonly joystick: HTMLElement
  readonly stick = div('cc-joy-stick', div('cc-joy-shaft'), div('cc-joy-ball'))
  /**
   * Field initialisers run in order, so this one raises the counter and the button below reuses
   * it: `cc-action-text-1` belongs to `cc-action-1`. Swapping the two fields would break the
   * pairing that `aria-labelledby` needs.
   */
  private readonly buttonText = html('span', '', { id: `cc-action-text-${++views}` })
  readonly button = html('button', 'cc-action', { type: 'button', id: `cc-action-${views}` }, this.buttonText)
  private readonly shield = html('span', 'clawcap-shield', hidden)
  private readonly heading = html('h3', 'clawcap-title')
  private readonly subtitle = html('p', 'clawcap-sub', { 'aria-live': 'polite' })
  private readonly pill = div('clawcap-steps-pill')
  private readonly trayLabel = div('cc-tray-label')
  private readonly tray: HTMLElement
  private readonly machine: HTMLElement
  private readonly steps: HTMLElement[]
  private readonly glass: ReturnType<typeof createGlass>
  private readonly game: ClawState
  private readonly options: ViewOptions
  /**
   * Steps run from 1 to 3, so 0 makes the first `draw` mark one.
   */
  private markedStep = 0
  private confetti?: HTMLElement
  private hideHelp?: () => void

  constructor(game: ClawState, options: ViewOptions) {
    this.game = game
    this.options = options
    const { texts } = game
    const help = html(
      'button',
      'clawcap-help',
      { type: 'button', 'aria-label': texts.helpLabel, 'aria-haspopup': 'dialog' },
      icon('help', 20),
    )
    help.addEventListener('click', () => this.toggleInfo(true))
    this.steps = stepNames(texts).map((name, index) =>
      div('clawcap-step', html('span', 'clawcap-step-n', {}, String(index + 1)), ' ', name),
    )
    this.joystick = html(
      'div',
      'cc-joy',
      {
        role: 'slider',
        'aria-label': texts.joyLabel,
        'aria-valuemin': 0,
        'aria-valuemax': 100,
        'aria-valuenow': 50,
      },
      div('cc-joy-base'),
      this.stick,
    )
    const doors = ['l', 'r'].map((side) => div(`cc-tray-door cc-tray-door--${side}`))
    this.tray = div(
      'cc-tray',
      div('cc-tray-hatch', div('cc-tray-mouth'), ...doors, div('cc-tray-skin')),
      this.trayLabel,
    )
    this.glass = createGlass(game, options.pictureOf)
    this.machine = div(
      'clawcap-machine',
      div('clawcap-case', this.glass.element, div('clawcap-panel', this.joystick, this.tray, this.button)),
      this.glass.carried,
    )
    this.root = html(
      'div',
      `clawcap clawcap--enter ${options.className}`.trim(),
      { role: 'group', 'aria-label': texts.groupLabel, tabindex: 0 },
      div('clawcap-top', this.shield, help),
      this.heading,
      this.subtitle,
      html('div', 'clawcap-steps', hidden, this.pill, ...this.steps),
      this.machine,
      html('p', 'clawcap-hint', {}, texts.hint),
    )
    // The game can't call this view until the constructor has returned, so the first state is
    // fetched here. It has to come last, since these methods touch the elements and the glass
    // built above.
    this.setVerified()
    this.updateTrayVisual()
    this.draw()
  }

  get infoOpen() {
    // The function that closes the dialog doubles as the sign that it is open.
    return this.hideHelp !== undefined
  }

  toggleInfo(open: boolean) {
    // Asking for the present state does nothing. A verified game refuses to open the help, but an
    // open dialog can still be closed.
    if (open === this.infoOpen || (open && this.game.verified)) return
    // Has something to call just when closing, because a second opening has already returned.
    this.hideHelp?.()
    this.hideHelp = open ? showHelp(this.root, this.game.texts, () => this.toggleInfo(false)) : undefined
  }

  updateSubtitle() {
    const { verified, message, target, texts } = this.game
    // The verified text outranks a message, and a message outranks the target's name. Setting the
    // message to null therefore brings the target back.
    const text = verified ? texts.verifiedSub : message
    if (text) return this.subtitle.replaceChildren(text)
    const { label, accent } = this.game.metaOf(target)
    const name = html('em', 'clawcap-target', {}, picture('', this.options.pictureOf(target)), label)
    name.style.color = accent
    this.subtitle.replaceChildren(texts.subtitleP1, ' ', name)
  }

  updateTrayVisual() {
    const { trayMode, overTray, phase, texts } = this.game
    // A tray mode outranks the hover state: 'win' gives `cc-tray--win` even with `overTray` set.
    // With no mode, `overTray` gives `cc-tray--hot`, and with neither the plain class remains.
    const state = trayMode || (overTray && 'hot')
    this.tray.className = state ? `cc-tray cc-tray--${state}` : 'cc-tray'
    if (trayMode === 'win') this.trayLabel.replaceChildren(icon('check'), texts.trayNiceCatch)
    else if (trayMode === 'no') this.trayLabel.replaceChildren(icon('again'), texts.trayWrongToy)
    else this.trayLabel.replaceChildren(icon('tray'), overTray ? texts.trayRelease : texts.trayDropHere)

    const isCarrying = phase === 'carry'
    const label = isCarrying ? 'Drop the toy' : 'Grab'
    const text = isCarrying ? texts.btnDrop : texts.btnGrab
    this.buttonText.textContent = text
    this.button.setAttribute('aria-label', label)
    // The label is English in every locale; voice control also needs the word that the player sees
    const namedBy = label.includes(text) ? [this.button] : [this.button, this.buttonText]
    // This attribute outranks `aria-label`, but a button that refers to itself contributes its own
    // `aria-label`. If the visible text isn't part of the English label, the name becomes the
    // label followed by that text.
    this.button.setAttribute('aria-labelledby', namedBy.map(({ id }) => id).join(' '))
    this.button.classList.toggle('cc-action--ready', isCarrying && overTray)
  }

  updateUIForPhase() {
    // Disabled outside the phases "idle" and "carry", when a press would have no effect anyway.
    this.button.disabled = this.game.verified || !this.game.isSteerable
  }

  setVerified() {
    const { verified, reduce, trayMode, texts } = this.game
    this.shield.classList.toggle('clawcap-shield--ok', verified)
    this.shield.replaceChildren(icon(verified ? 'shieldChecked' : 'shield'))
    this.heading.textContent = verified ? texts.verifiedTitle : this.options.title
    this.updateSubtitle()
    this.updateUIForPhase()
    // Clears the last burst first, so repeated calls don't stack them and a restart takes the
    // pieces away.
    this.confetti?.remove()
    // Reads the tray mode at this moment, so 'win' must be set before the game is marked verified.
    if (verified && !reduce && trayMode === 'win') this.confetti = this.tray.appendChild(createConfetti())
  }

  /**
   * Measures on the screen and converts to stage pixels. If the machine is shown at half of
   * `STAGE_WIDTH`, a tray 170 pixels below its top gives 340 + 2 = 342.
   */
  measureMouth() {
    const machine = this.machine.getBoundingClientRect()
    // An element without layout has no width, and dividing by it would give no usable height.
    if (!machine.width) return
    // The host may have scaled the widget, and the game counts in the stage's own pixels
    return ((this.tray.getBoundingClientRect().top - machine.top) * STAGE_WIDTH) / machine.width + 2
  }

  draw() {
    this.glass.draw()
    const { step } = this.game
    // Runs for each frame, so the strip is written to just when the step changes.
    if (step === this.markedStep) return
    this.markedStep = step
    // The percentage counts the pill's own width: step 3 shifts it by 200%, or two widths.
    this.pill.style.transform = `translateX(${(step - 1) * 100}%)`
    for (const [index, item] of this.steps.entries()) item.classList.toggle('is-active', index + 1 === step)
  }
}
