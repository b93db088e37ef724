// The phone application opens this page from its own files before the service is running, so this is a plain script
// without imports.
;(() => {
  const screen = document.getElementById('loading')
  const stage = document.getElementById('stageTxt')
  const bar = document.getElementById('barFill')

  /** How far the bar creeps by itself while nothing is reported. */
  const WAITING_PERCENT = 90
  const TICK_MS = 120
  const CHECK_MARK_MS = 650
  const FADE_MS = 450

  let percent = 0
  let isFinished = false

  const show = (value) => {
    percent = Math.min(100, Math.max(percent, Number(value) || 0))
    bar.style.width = `${percent}%`
  }

  const creeping = setInterval(() => show(percent + (WAITING_PERCENT - percent) * 0.02), TICK_MS)

  const finish = () => {
    isFinished = true
    clearInterval(creeping)
  }

  /** For the phone application, which starts the service meanwhile. */
  window.whLoading = {
    setStage(text) {
      if (!isFinished) stage.textContent = text
    },
    setProgress(value) {
      if (!isFinished) show(value)
    },
    /** Shows the check mark and leaves; then calls `next`, which opens the client. */
    done(next) {
      if (isFinished) return
      show(100)
      finish()
      screen.classList.add('done')
      setTimeout(() => screen.classList.add('fade-out'), CHECK_MARK_MS)
      if (next) setTimeout(next, CHECK_MARK_MS + FADE_MS)
    },
    /** The start failed: stops the animation. The phone application shows its own retry. */
    fail() {
      finish()
      for (const animation of document.getAnimations()) animation.pause()
    },
  }

  // In a browser nobody else starts the client
  const lookForService = async () => {
    const isThere = await fetch('api/version', { cache: 'no-store' }).then(
      (reply) => reply.ok,
      () => false,
    )
    if (isThere) window.whLoading.done(() => location.replace('./'))
    else if (!isFinished) setTimeout(lookForService, 1000)
  }
  if (!window.AndroidBridge) lookForService()
})()
