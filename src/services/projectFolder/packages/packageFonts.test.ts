import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { afterEach, expect, it, vi } from 'vitest'
import type { HeskFile } from '../../../model/records.ts'
import { DesktopStorageBackend } from '../storage/desktopStorageBackend.ts'
import { FakeHostFiles } from '../storage/fakeHostFiles.ts'
import { createHeskFile, importHeskProject } from './projectPackage.ts'
import { buildStandaloneSharePackage } from './sharePackage.ts'

const inter = createRequire(import.meta.url).resolve('@fontsource/inter/files/inter-latin-700-normal.woff')
const font = new Uint8Array(readFileSync(inter))
const picture = new Uint8Array([1, 2, 3])

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

function startProgram(host: FakeHostFiles) {
  vi.resetModules()
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs: host.fs })
  return Promise.all([import('./embeddedFontFiles.ts'), import('../../fonts/embeddedFonts.ts')])
}

it('takes media and fonts from workspace to workspace, and has them after the next start too', async () => {
  for (const name of ['log', 'warn'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  const image = { id: 'i', type: 'image', image: { src: 'p', assetRef: { swatchId: 'i' } } }
  const fonts = [{ binaryHash: 'abc', family: 'House Style', weight: 700, style: 'normal' }]
  const variant = { canvasSize: { width: 1920, height: 1080 }, layers: [image], projection: { fonts } }
  const file = { id: 'f', name: 'Song', type: 'design', slides: [{ id: 's', variants: { 'en.hd.main': variant } }] }
  let archive = await buildStandaloneSharePackage({
    file: file as unknown as HeskFile,
    readAsset: async () => ({ bytes: picture, ext: 'png' }),
    fonts: [{ binaryHash: 'abc', ext: 'otf', bytes: font }],
  })
  const contents: Record<string, string>[] = []
  for (const workspaceRoot of ['/first', '/second']) {
    const host = new FakeHostFiles()
    await startProgram(host)
    const bytes = new Uint8Array(await archive.arrayBuffer())
    const destination = { kind: 'workspace' as const, workspaceRoot }
    const { projectPath } = await importHeskProject({ archive: bytes, archiveName: 'Song.heskproject', destination })
    const stored = Array.from(host.files, ([path, entry]) => [path.slice(projectPath.length), entry.bytes.join()])
    contents.push(Object.fromEntries(stored))

    const [{ registerProjectFonts }, { findEmbeddedFont }] = await startProgram(host)
    expect(findEmbeddedFont('House Style', 700, 'normal')).toBeNull()
    await registerProjectFonts(new DesktopStorageBackend(projectPath))
    expect(findEmbeddedFont('House Style', 700, 'normal')).toEqual(font)
    archive = await createHeskFile(projectPath, new DesktopStorageBackend(''))
  }
  expect(Object.values(contents[0]!)).toEqual(expect.arrayContaining([picture.join(), font.join()]))
  expect(contents[1]).toEqual(contents[0])
})
