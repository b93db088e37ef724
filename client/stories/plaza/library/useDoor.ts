/*
 * Switches the plaza between its door and its library, and remembers on the device that the door
 * was passed. Opening takes 2080 ms and locks out further taps until 2920 ms; skipping takes 220
 * ms. Both end in showLibrary, which stores the flag.
 */
import { reactive } from 'vue'
import { deviceStorage } from '../../../kit/storage.ts'

const GATE_KEY = 'rerev_story_gate_v2'

/** The door that a first visit passes. Its timers outlive the page: a door that has begun to open counts as passed. */
export function useDoor() {
  const door = reactive({
    plazaView: (deviceStorage.text(GATE_KEY) ? 'library' : 'door') as 'door' | 'library',
    isOpen: false,
    isFlashing: false,
    isAnimating: false,
  })

  function showLibrary() {
    door.plazaView = 'library'
    deviceStorage.setText(GATE_KEY, '1')
  }
  const later = (ms: number, change: Partial<typeof door>) =>
    setTimeout(() => Object.assign(door, change), ms)

  function enterByDoor() {
    if (door.plazaView !== 'door' || door.isAnimating) return
    Object.assign(door, { isAnimating: true, isOpen: true })
    later(1280, { isFlashing: true })
    setTimeout(showLibrary, 2080)
    later(2920, { isFlashing: false, isAnimating: false })
  }

  function skipDoor() {
    if (door.isAnimating) return
    Object.assign(door, { isOpen: true, isFlashing: true })
    setTimeout(showLibrary, 220)
    later(220 + 650, { isFlashing: false })
  }

  // The stored flag stays, so the next visit still starts in the library.
  const showDoor = () => Object.assign(door, { plazaView: 'door', isOpen: false, isFlashing: false })

  // Writes the flag again, which turns any other stored text into '1'.
  if (door.plazaView === 'library') showLibrary()
  return { door, enterByDoor, skipDoor, showDoor }
}
