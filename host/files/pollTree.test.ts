import { mkdirSync, mkdtempSync, realpathSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { pollTree } from './pollTree.ts'

function follow() {
  const root = join(realpathSync(mkdtempSync(join(tmpdir(), 'hesk-poll-'))), 'ws')
  const at = (name = '') => join(root, name)
  const put = (name: string, text = 'x') => {
    mkdirSync(join(at(name), '..'), { recursive: true })
    writeFileSync(at(name), text)
  }
  const events: string[] = []
  const start = () => {
    const close = pollTree(root, (kind, path) => events.push(`${kind} ${path.slice(root.length + 1)}`))
    onTestFinished(() => {
      close()
      rmSync(join(root, '..'), { recursive: true })
    })
  }
  const next = async (expected: string[]) => {
    await vi.waitFor(() => expect(events.toSorted()).toEqual(expected.toSorted()), { timeout: 8000, interval: 50 })
    events.length = 0
  }
  return { at, put, start, next, events }
}

it('tells what comes, changes and goes, once it is written', async () => {
  const { at, put, start, next, events } = follow()
  put('A/project.hesk')
  put('A/assets/a.png')
  start()
  put('A/project.hesk', 'longer')
  put('A/assets/a.png', 'longer')
  put('B/files/b.hesk')
  put('B/files/.hesk-versions/b.hesk/1.hesk')
  await next(['change A/project.hesk', 'change A/assets/a.png', 'addDir B', 'addDir B/files', 'add B/files/b.hesk'])

  renameSync(at('B'), at('C'))
  await next([
    'unlink B/files/b.hesk',
    'unlinkDir B/files',
    'unlinkDir B',
    'addDir C',
    'addDir C/files',
    'add C/files/b.hesk',
  ])

  const growing = setInterval(() => put('film.txt', 'x'.repeat(Date.now() % 100_000)), 50)
  await new Promise((resolve) => setTimeout(resolve, 2500))
  clearInterval(growing)
  expect(events).toEqual([])
  await next(['add film.txt'])
})

it('follows links, but not in circles, and a folder that goes and comes back', async () => {
  const { at, put, start, next } = follow()
  start()
  put('A/a.hesk')
  symlinkSync(at('A'), at('B'))
  symlinkSync(at(), at('A/up'))
  const coming = ['addDir ', 'addDir A', 'add A/a.hesk', 'addDir B', 'add B/a.hesk']
  await next(coming)
  const away = join(at(), '../away')
  renameSync(at(), away)
  await next(['unlink A/a.hesk', 'unlinkDir A', 'unlink B/a.hesk', 'unlinkDir B', 'unlinkDir '])
  renameSync(away, at())
  await next(coming)
})
