import { join } from 'node:path'
import { build, type Rolldown } from 'vite'
import { beforeAll, expect, it } from 'vitest'
import { root } from './prepare.mjs'

/** Live output must not wait for the editor: neither its store nor the UI kit may load there. */
const forbidden = /node_modules\/(@mui|@emotion|zustand)\/|\/src\/hooks\//
const isStart = (path: string) => path.endsWith('/src/main.ts') || path.includes('/src/presenting/pages/')

let output: Rolldown.RolldownOutput['output']
beforeAll(async () => {
  const built = await build({
    root,
    configFile: join(root, 'vite.config.ts'),
    logLevel: 'error',
    build: { write: false, sourcemap: false },
  })
  output = (built as Rolldown.RolldownOutput).output
})

it('loads neither store nor UI kit in what every window and every output page needs', () => {
  const chunks = output.filter((file) => file.type === 'chunk')
  const byName = new Map(chunks.map((chunk) => [chunk.fileName, chunk]))
  const modulesOf = (start: Rolldown.OutputChunk): string[] => {
    const loaded = new Set([start.fileName])
    for (const name of loaded) for (const next of byName.get(name)?.imports ?? []) loaded.add(next)
    return Array.from(loaded).flatMap((name) => byName.get(name)?.moduleIds ?? [])
  }
  const holds = (chunk: Rolldown.OutputChunk, test: (path: string) => boolean) => chunk.moduleIds.some(test)
  const starts = chunks.filter((chunk) => holds(chunk, isStart))
  expect(starts).not.toEqual([])
  for (const start of starts)
    expect(
      modulesOf(start).filter((module) => forbidden.test(module)),
      start.fileName,
    ).toEqual([])
  // The editor shows that the pattern still finds what it looks for.
  const editor = chunks.find((chunk) => holds(chunk, (path) => path.endsWith('/src/app/EditorPage.tsx')))!
  expect(modulesOf(editor).some((module) => forbidden.test(module))).toBe(true)
})

it("draws the editor's bar into the page, and asks for the scripts behind it at once", () => {
  const assets = output.filter((file) => file.type === 'asset')
  const page = String(assets.find((file) => file.fileName === 'index.html')?.source)
  const [, scripts = '', bar = ''] =
    /isEditor \? \[(.*?)\].*<\/head>.*<div id="first-frame" inert>(.*)<\/template>/s.exec(page) ?? []
  expect(bar).toMatch(/role="menubar".*File.*role="tablist".*Home/s)
  const asked = Array.from(scripts.matchAll(/'\/(.*?)'/g), ([, file]) => file)
  const drawsBar = (path: string) => path.endsWith('/src/app/frame/TopMenuBar.tsx')
  const editor = output.find((file) => file.type === 'chunk' && file.moduleIds.some(drawsBar))!
  expect(asked).toContain(editor.fileName)
  expect(output.map((file) => file.fileName)).toEqual(expect.arrayContaining(asked))
})
