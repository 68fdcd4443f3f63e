import { join } from 'node:path'
import { build, type Rolldown } from 'vite'
import { expect, it } from 'vitest'
import { root } from './prepare.mjs'

/** Live output must not wait for the editor: neither its store nor the UI kit may load there. */
const forbidden = /node_modules\/(@mui|@emotion|zustand)\/|\/src\/hooks\//
const isStart = (path: string) => path.endsWith('/src/main.ts') || path.includes('/src/presenting/pages/')

const chunksOf = async (): Promise<Rolldown.OutputChunk[]> => {
  const built = (await build({
    root,
    configFile: join(root, 'vite.config.ts'),
    logLevel: 'error',
    build: { write: false, sourcemap: false },
  })) as Rolldown.RolldownOutput
  return built.output.filter((file) => file.type === 'chunk')
}

it('loads neither store nor UI kit in what every window and every output page needs', { timeout: 60_000 }, async () => {
  const chunks = await chunksOf()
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
