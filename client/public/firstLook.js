// Runs before the first paint: applies the last used look until the theme has decided between day and night. A page in
// a frame takes its parent's look.
try {
  const { dataset } = document.documentElement
  if (window.frameElement) {
    dataset.framed = ''
    dataset.first = getComputedStyle(window.frameElement).colorScheme === 'dark' ? 'night' : 'day'
  } else {
    const last = localStorage.getItem('theme_lastMode')
    if (last) dataset.first = last
  }
} catch {
  // Without storage it follows the system
}
