import { onScopeDispose, shallowReactive } from 'vue'
import { useLatest } from '../../kit/useLatest.ts'

const POLL_MS = 30_000

/** A list of tasks in a panel that folds out, and keeps it fresh while it is open. */
export function useTaskList<Task>(fetchTasks: () => Promise<Task[]>) {
  const state = shallowReactive({ isOpen: false, isLoading: false, hasFailed: false, tasks: [] as Task[] })
  const latest = useLatest()
  let poll: ReturnType<typeof setInterval> | undefined

  async function reload() {
    const isLatest = latest.begin()
    const tasks = await fetchTasks().catch((failure) => {
      console.warn('The tasks could not be loaded', failure)
    })
    // A task that seems to be gone would be added, and sent, a second time
    if (isLatest()) Object.assign(state, { tasks: tasks ?? state.tasks, hasFailed: !tasks, isLoading: false })
  }

  function close() {
    clearInterval(poll)
    state.isOpen = false
  }

  function toggle() {
    if (state.isOpen) return close()
    Object.assign(state, { isOpen: true, isLoading: true })
    poll = setInterval(reload, POLL_MS)
    void reload()
  }

  function clear() {
    close()
    latest.cancel()
    state.tasks = []
  }

  onScopeDispose(close)
  return Object.assign(state, { toggle, reload, clear })
}
