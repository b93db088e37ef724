import './styles/base.css'
import './styles/start.css'
import { createApp, defineAsyncComponent } from 'vue'
import App from './App.vue'
import { isReplaced, startTab } from './app/liveTab.ts'
import { installErrorHandler, installGlobalHandlers, watchLastError } from './errorLog.ts'
import { installBrowserBridge } from './native/browserBridge.ts'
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
app.config.errorHandler = (failure, _screen, place) => console.error(failure, place)
app.mount('#app')
