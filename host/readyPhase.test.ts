import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'

/** What the host must read before it can open the editor's window. */
function loadedAtStart(): Set<string> {
  const loaded = new Set([join(import.meta.dirname, 'readyPhase.ts')])
  for (const file of loaded) {
    if (!file.endsWith('.ts')) continue
    for (const [, wanted = ''] of readFileSync(file, 'utf8').matchAll(
      /^(?:im|ex)port (?!type )(?:[^'"]*? from )?'(.*?)'/gm,
    ))
      loaded.add(wanted.startsWith('.') ? join(file, '..', wanted) : wanted)
  }
  return loaded
}

it('opens the window without packages that few sessions need', () => {
  const loaded = loadedAtStart()
  expect(loaded).toContain('ws')
  expect(['sharp', 'yjs', 'onnxruntime-node'].filter((name) => loaded.has(name))).toEqual([])
})
