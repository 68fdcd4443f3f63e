import { getLiveInputManager } from '../../services/liveInputs/liveInputManager.ts'
import { rendererPorts } from '../ports.ts'

const manager = getLiveInputManager()
/** By the name that scenes have for an input. Only painting tells what a swatch or a variable stands for. */
const named = new Map<string, { key: string | null; scenes: Set<symbol>; owner: symbol }>()
let revision = 0
manager.onChange(() => void (revision += 1))

function inputNamed(name: string) {
  const known = named.get(name)
  if (known) return known
  const key = name.startsWith('live:') ? name.slice('live:'.length) : null
  const added = { key, scenes: new Set<symbol>(), owner: Symbol(name) }
  named.set(name, added)
  return added
}

rendererPorts.liveInputs = {
  retain(name, scene) {
    const { key, scenes, owner } = inputNamed(name)
    scenes.add(scene)
    if (key) manager.acquire(key, owner)
  },
  release(name, scene) {
    const { key, scenes, owner } = inputNamed(name)
    if (scenes.delete(scene) && !scenes.size && key) manager.release(key, owner)
  },
  follow(name, key) {
    const input = inputNamed(name)
    const before = input.key
    if (before === key) return
    input.key = key
    if (before) manager.release(before, input.owner)
    if (key && input.scenes.size) manager.acquire(key, input.owner)
  },
  peekElement: (key) => manager.peekElement(key),
  getConfig: manager.getConfig,
  onChange: manager.onChange,
  revision: () => revision,
}
