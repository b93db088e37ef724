import { isOwnPicture } from '../../../shell/ownPictures.ts'
import { rememberPictureSize } from './pictureSizes.ts'

const LONGEST_WAIT = 4000

function loadPicture(address: string) {
  return new Promise<void>((resolve) => {
    const picture = new Image()
    picture.onload = () => {
      rememberPictureSize(picture, address)
      resolve()
    }
    picture.onerror = () => resolve()
    picture.src = address
  })
}

/** Waits, up to a time limit, until the pictures have loaded or failed, so that bubbles render at their final size. */
export async function waitForPictures(all: string[]): Promise<void> {
  const addresses = all.filter(isOwnPicture)
  if (!addresses.length) return
  let timer: ReturnType<typeof setTimeout> | undefined
  const patience = new Promise<void>((resolve) => {
    timer = setTimeout(resolve, LONGEST_WAIT)
  })
  await Promise.race([Promise.all([...new Set(addresses)].map(loadPicture)), patience])
  clearTimeout(timer)
}
