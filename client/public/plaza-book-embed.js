// Runs before the first paint, so that an embedded book never shows the bars of the standalone viewer.
if (location.search.includes('embed=1')) document.documentElement.classList.add('embedded')
