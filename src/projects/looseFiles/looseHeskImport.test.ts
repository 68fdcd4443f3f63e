import { expect, it, vi } from 'vitest'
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

it('keeps both of two documents that come at once under one name', async () => {
  const written = new Map<string, string>()
  const target: LooseHeskTarget = {
    projectPath: '/p',
    importAsset: async () => null,
    takenFilenames: async () => Array.from(written.keys(), (path) => path.replace('/p/files/', '')),
    writeText: async (path, text) => void written.set(path, text),
    newId: () => 'id',
  }
  const locate = async () => ({ byName: new Map(), byHash: new Map() })
  const bring = () => importLooseHesk({ fileName: 'Easter.hesk', json: {}, locate }, target)
  const names = (await Promise.all([bring(), bring()])).map(({ filename }) => filename)
  expect(names).toEqual(['Easter.hesk', 'Easter (2).hesk'])
})

it('has a film copied that is too large to be read', async () => {
  const copyAsset = vi.fn(async () => ({ hash: 'h', storedName: 'film.mp4' }))
  const texts: string[] = []
  const target: LooseHeskTarget = {
    projectPath: '/p',
    importAsset: async () => null,
    copyAsset,
    takenFilenames: async () => [],
    writeText: async (_path, text) => void texts.push(text),
    newId: () => 'id',
  }
  const film = { name: 'film.mp4', path: '/old/assets/film.mp4', read: async () => null }
  const locate = async () => ({ byName: new Map([['film.mp4', film]]), byHash: new Map() })
  const json = { video: { src: '../assets/film.mp4' } }
  expect((await importLooseHesk({ fileName: 'Easter.hesk', json, locate }, target)).missing).toEqual([])
  expect(copyAsset).toHaveBeenCalledWith('film.mp4', '/old/assets/film.mp4')
  expect(JSON.parse(texts[0]!)).toMatchObject({ video: { src: '../assets/film.mp4', assetHash: 'h' } })
})
