/*
 * Connects the drawing page's tools to the paper. The buttons change the shared `pen`, which is
 * read once when a stroke starts, so a stroke keeps its colour and width to the end. Pointer
 * events are turned into points relative to the canvas and passed on as start, continue and end.
 * The paper takes no strokes until it has a size, which the last line gives it.
 */
import { deviceStorage } from '../../../kit/storage.ts'
import { preventScrolling } from '../frame/input.ts'
import {
  choiceButtons,
  create,
  element,
  fitSquare,
  markPressed,
  onClick,
  onLayoutChange,
} from '../frame/page.ts'
import { setUpSkins } from '../frame/skins.ts'
import { savePicture } from './gallery.ts'
import { openPaper, WHITE } from './paper.ts'

const TOAST_MS = 1600
const widths = new Map([
  [2, '细'],
  [5, '中'],
  [12, '粗'],
])
const palette = new Map([
  ['#2b2b2b', '黑'],
  ['#8e8e93', '灰'],
  ['#e5484d', '红'],
  ['#f59e0b', '橙'],
  ['#f7d154', '黄'],
  ['#22c55e', '绿'],
  ['#3b82f6', '蓝'],
  ['#8b5cf6', '紫'],
])

const canvas = element<HTMLCanvasElement>('paper')
const paper = openPaper(canvas)
const pen = { colour: '#2b2b2b', width: 5, isEraser: false }
let toastTimer: ReturnType<typeof setTimeout> | undefined

function toast(text: string) {
  const line = Object.assign(element('toast'), { textContent: text, hidden: false })
  // Without this, the timer of an earlier message would hide the new one too soon.
  clearTimeout(toastTimer)
  toastTimer = setTimeout(() => {
    line.hidden = true
  }, TOAST_MS)
}

function setEraser(isOn: boolean) {
  pen.isEraser = isOn
  markPressed(element('eraser'), isOn)
}

const markWidth = choiceButtons(
  element('widths'),
  [...widths.keys()],
  (button, width) => {
    button.title = widths.get(width) ?? ''
    button.appendChild(create('span', 'dot')).style.width = `${width + 2}px`
  },
  (width) => {
    pen.width = width
    markWidth(width)
  },
)
const markColour = choiceButtons(
  element('palette'),
  [...palette.keys()],
  (button, colour) => {
    button.title = palette.get(colour) ?? ''
    button.style.setProperty('--colour', colour)
  },
  (colour) => {
    pen.colour = colour
    // Picking a colour also puts the eraser away, so the next stroke draws.
    setEraser(false)
    markColour(colour)
  },
)

/** Where the paper lay when the stroke began. */
let origin = { left: 0, top: 0 }
/**
 * Points are in CSS pixels from the canvas corner, measured once per stroke.
 */
const pointOf = ({ clientX, clientY }: PointerEvent) => ({
  x: clientX - origin.left,
  y: clientY - origin.top,
})

preventScrolling(canvas)
canvas.addEventListener('pointerdown', (event) => {
  // Further fingers and the other mouse buttons start no stroke.
  if (!event.isPrimary || event.button !== 0) return
  origin = canvas.getBoundingClientRect()
  // Capturing keeps the moves coming to the canvas when the pointer leaves it in mid-stroke.
  canvas.setPointerCapture(event.pointerId)
  // Erasing is painting in white, with a wider line than the pen's: width 5 erases 23 px.
  if (pen.isEraser) paper.startStroke(pointOf(event), WHITE, 2.6 * pen.width + 10)
  else paper.startStroke(pointOf(event), pen.colour, pen.width)
})
canvas.addEventListener('pointermove', (event) => event.isPrimary && paper.continueStroke(pointOf(event)))
for (const end of ['pointerup', 'pointercancel'] as const) {
  // Moves and ends without a stroke do nothing in the paper, so a release anywhere in the window
  // may be passed on.
  addEventListener(end, (event) => event.isPrimary && paper.endStroke())
}

onClick('eraser', () => {
  setEraser(!pen.isEraser)
  markColour(undefined)
})
onClick('undo', () => paper.undo() || toast('没有可撤销的了'))
onClick('clear', () => {
  paper.clear()
  toast('已清空')
})
onClick('save', () => toast(save() ? '已存进记忆库' : '保存失败：存储空间不足？'))

function save() {
  try {
    return savePicture(deviceStorage, paper.toPicture())
  } catch {
    return false // The device had no memory for the picture
  }
}

const fitPaper = () => paper.fit(fitSquare(canvas, 292))
markWidth(pen.width)
markColour(pen.colour)
setUpSkins({ key: 'rerev_paint_skin', light: 'minimal' })
onLayoutChange(fitPaper, 120, 60)
fitPaper()
