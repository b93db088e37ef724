import './styles/base.css'
import './styles/start.css'
import { createApp, defineAsyncComponent } from 'vue'
import App from './App.vue'
import { isReplaced, startTab } from './app/liveTab.ts'
import { installErrorHandler, installGlobalHandlers, watchLastError } from './errorLog.ts'
import { installBrowserBridge } from './native/browserBridge.ts'
import { showToast } from './notices/notices.ts'
import { installFetchGuard } from './requests/fetchGuard.ts'
import { installStreamWatchdog } from './requests/streamWatchdog.ts'
import { runStep } from './steps.ts'
import { startTheme } from './theme/theme.ts'
import { loadVersion } from './version.ts'

/** Run in this order. A failing step is skipped and doesn't stop the start. */
const steps: (() => void)[] = [
  startTab,
  installBrowserBridge,
  startTheme,
  installGlobalHandlers,
  installErrorHandler,
  loadVersion, // Before the guard, so that neither its time limit nor its login rule applies
  watchLastError,
  installFetchGuard,
  installStreamWatchdog,
]
for (const step of steps) runStep(step)

const app = createApp(isReplaced() ? defineAsyncComponent(() => import('./app/ReplacedTab.vue')) : App)
app.config.errorHandler = (failure, _screen, place) => {
  console.error(failure, place)
  // Part of a screen, whose place stays empty. The built client only gets Vue's number for it
  if (/async component loader|-13$/.test(place)) showToast('页面加载失败，请稍后重试', 'error')
}
app.mount('#app')
