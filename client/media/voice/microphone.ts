/** Browsers hide the microphone from pages that came over plain http; no permission can change that. */
export class NeedsHttps extends Error {
  constructor() {
    super('浏览器只向 https 网页开放麦克风，请改用 https 地址打开本应用')
  }
}

export function checkMicrophone() {
  if (window.isSecureContext === false) throw new NeedsHttps()
}
