/*
 * Builds the help as a modal dialog with a close cross, the numbered steps and a done button. None
 * of its controls removes it: they call `askToClose`, and the caller then has to run the function
 * that `showHelp` returned. That function starts the fade and takes the overlay out of the page
 * once the fade is over.
 */
import { div, html, icon, picture } from './elements.ts'
import { type ClawTexts, stepNames } from './texts.ts'

const FADE_MS = 180

/** Shows the help over `root`, and returns the function that takes it away. */
export function showHelp(root: HTMLElement, texts: ClawTexts, askToClose: () => void) {
  const cross = html(
    'button',
    'clawcap-info-x',
    { type: 'button', 'aria-label': texts.infoCloseLabel },
    icon('cross'),
  )
  const done = html('button', 'clawcap-info-done', { type: 'button' }, texts.infoDone)
  const steps = stepNames(texts).map((name, step) =>
    html('li', '', {}, html('b', '', {}, name), div('', texts.infoSteps[step] ?? '')),
  )
  const card = div(
    'clawcap-info-card',
    cross,
    picture('clawcap-info-tile', '/clawgate.png'),
    html('h3', 'clawcap-title', {}, texts.infoTitle, ' ', html('small', 'clawcap-info-version', {}, 'v1')),
    div('clawcap-info-sub', texts.infoSub),
    html('ol', 'clawcap-info-steps', {}, ...steps),
    done,
  )
  const overlay = html(
    'div',
    'clawcap-info',
    { role: 'dialog', 'aria-modal': 'true', 'aria-label': texts.helpLabel },
    card,
  )
  // Clicks inside the card bubble up to here too, but with another target, so just the backdrop
  // closes the help.
  overlay.addEventListener('click', ({ target }) => target === overlay && askToClose())
  for (const button of [cross, done]) button.addEventListener('click', askToClose)
  root.append(overlay)
  // Added a frame later, so that the card is in the page before its style changes.
  requestAnimationFrame(() => card.classList.add('clawcap-info-card--in'))

  return () => {
    overlay.classList.add('clawcap-info--out')
    setTimeout(() => overlay.remove(), FADE_MS)
  }
}
