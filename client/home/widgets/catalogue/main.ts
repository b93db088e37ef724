import { createApp } from 'vue'
import CataloguePage from './CataloguePage.vue'
import './catalogue.css'

/** The frame has a document of its own, so day and night are taken over from the client around it. */
function followTheme(source: HTMLElement) {
  const copy = () => {
    document.documentElement.dataset.theme = source.dataset.theme ?? 'day'
  }
  new MutationObserver(copy).observe(source, { attributeFilter: ['data-theme'] })
  copy()
}

if (window.parent !== window) followTheme(window.parent.document.documentElement)
createApp(CataloguePage).mount('#catalogue')
