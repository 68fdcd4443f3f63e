import { expect, it } from 'vitest'
import { importLooseHesk, pickLooseHeskDestination, type LooseHeskTarget } from './looseHeskImport.ts'

const places = { openProjectPath: '/open', libraryProjectPath: '/library' }
it.each([
  [{ kind: 'json', via: 'finder', ...places }, '/library'],
  [{ kind: 'json', ...places }, '/open'],
  [{ kind: 'zip', via: 'finder', ...places }, '/open'],
  [{ kind: 'zip' }, 'new'],
  [{ kind: 'heskproject', ...places }, 'new'],
  [{ kind: 'heskproject', explicitTargetPath: '/chosen' }, '/chosen'],
  [{ kind: 'json', via: 'finder', openProjectPath: '/open' }, '/open'],
  [{ kind: 'json' }, undefined],
] as const)('puts %j into %s', (choice, expected) => {
  const found = pickLooseHeskDestination(choice)
  expect(found?.kind === 'newProject' ? 'new' : found?.projectPath).toBe(expected)
})

it('points at the copies of what it found, and never writes over a file of the same name', async () => {
  const written: Record<string, string> = {}
  const target: LooseHeskTarget = {
    projectPath: '/p',
    importAsset: async (name) => ({ hash: `hash of ${name}`, storedName: `new ${name}` }),
    takenFilenames: async () => ['easter.hesk'],
    writeText: async (path, text) => void (written[path] = text),
    newId: () => 'new id',
  }
  const found = (name: string) => ({ name, read: async () => new Uint8Array([1]) })
  const json = {
    id: 'old',
    slides: [
      { src: '../assets/a.png' },
      { assetHash: 'b', src: 'blob:x' },
      { src: 'assets/gone.png' },
      { src: 'https://x/y.png' },
    ],
  }
  const locate = async () => ({
    byName: new Map([['a.png', found('a.png')]]),
    byHash: new Map([['b', found('b.mp4')]]),
  })
  const result = await importLooseHesk({ fileName: 'Easter.hesk', json, locate }, target)
  expect(result).toEqual({ filename: 'Easter (2).hesk', fileId: 'new id', missing: ['gone.png'] })
  expect(JSON.parse(written['/p/files/Easter (2).hesk']!)).toEqual({
    id: 'new id',
    slides: [
      { src: '../assets/new a.png', assetHash: 'hash of a.png' },
      { src: 'blob:x', assetHash: 'b' },
      { src: 'assets/gone.png' },
      { src: 'https://x/y.png' },
    ],
  })
})
