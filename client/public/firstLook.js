// Runs before the first paint: the page begins as it looked last, until the theme has decided between day and night.
try {
  const last = localStorage.getItem('theme_lastMode')
  if (last) document.documentElement.dataset.first = last
} catch {
  // Without storage it follows the system
}
