const WIDEST = 1280
const QUALITY = 0.82

/** Only the width is bounded, so that a long screenshot stays readable. What can't be decoded comes back unchanged. */
export async function scaleScreenshot(dataUrl: string): Promise<string> {
  try {
    const picture = new Image()
    picture.src = dataUrl
    await picture.decode()
    const width = picture.naturalWidth || WIDEST
    const factor = Math.min(1, WIDEST / width)
    const canvas = document.createElement('canvas')
    canvas.width = Math.max(1, Math.round(width * factor))
    canvas.height = Math.max(1, Math.round((picture.naturalHeight || WIDEST) * factor))
    const pen = canvas.getContext('2d')
    if (!pen) return dataUrl
    pen.fillStyle = 'white' // JPEG would turn what is transparent black
    pen.fillRect(0, 0, canvas.width, canvas.height)
    pen.drawImage(picture, 0, 0, canvas.width, canvas.height)
    const scaled = canvas.toDataURL('image/jpeg', QUALITY)
    // A canvas that is too large for the platform gives an empty address
    return scaled.startsWith('data:image/') ? scaled : dataUrl
  } catch {
    return dataUrl
  }
}
