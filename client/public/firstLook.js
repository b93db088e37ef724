// Runs before the first paint: a page begins as the client looked last, until the theme has decided between day and night.
try {
  const last = localStorage.getItem('theme_lastMode')
  if (last) document.documentElement.dataset.first = last
} catch {
  // Without storage it follows the system
}
