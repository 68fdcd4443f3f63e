const KEY = 'zaviVuvido.experimental.styledUnitBuilds'
const listeners = new Set<(isEnabled: boolean) => void>()

function read(): boolean {
  try {
    return localStorage.getItem(KEY) === '1'
  } catch {
    return false
  }
}
let isEnabled = read()

function change(next: boolean): void {
  if (next === isEnabled) return
  isEnabled = next
  listeners.forEach((listener) => listener(next))
}

/** Whether outlined, shadowed and patterned text may come piece by piece too. An experiment: off unless asked for. */
export const isStyledUnitBuildsEnabled = (): boolean => isEnabled

export function setStyledUnitBuilds(next: boolean): void {
  if (next === isEnabled) return
  try {
    localStorage.setItem(KEY, next ? '1' : '0')
  } catch {
    // It holds until the window closes.
  }
  change(next)
}
export function subscribeStyledUnitBuilds(listener: (isEnabled: boolean) => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

if (typeof window !== 'undefined') {
  window.addEventListener('storage', ({ key, newValue }) => key === KEY && change(newValue === '1'))
  Object.assign(window, { __setStyledUnitBuilds: setStyledUnitBuilds })
}
