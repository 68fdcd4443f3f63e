import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { unzipSync } from 'fflate'
import { expect, it } from 'vitest'
import { createFill } from '../../src/fills/createFill.ts'
import { createShapeLayer, createTextLayer } from '../../src/layers/factories.ts'
import {
  black,
  emptyFolder,
  inkOnlyIn,
  nameNewFile,
  openText,
  putInLibrary,
  sleep,
  start,
  within,
  writeJson,
  writeWords,
} from './driver/index.ts'
import type { Box, Program } from './driver/index.ts'

const patience = 40
const canvasSize = { width: 1920, height: 1080 }
const slideOf = (id: string, layers: unknown[], backgroundColor = '#000000') => ({
  id,
  name: id,
  order: 0,
  primaryLanguage: 'en',
  primaryFormatId: 'hd',
  variants: { 'en.hd.main': { canvasSize, backgroundColor, layers } },
})
const filled = (fill: object, more = {}) => ({
  ...createShapeLayer(0, 0, 'rect'),
  ...canvasSize,
  shape: { type: 'rect', fills: [fill] },
  ...more,
})
const pressAll = async (app: Program, ...names: string[]) => {
  for (const name of names) await app.press(name)
}
const shows = (app: Program, words: string) =>
  app.run<boolean>(`document.body.innerText.includes(${JSON.stringify(words)})`)

it('opens a received project that is damaged and hostile, and sends on nothing of this computer', async () => {
  const home = emptyFolder()
  const at = (name: string) => join(home, name)
  const folder = 'Documents/Hesk Editor/Projects/Gift'
  for (const name of [`${folder}/assets`, 'Videos']) mkdirSync(at(name), { recursive: true })
  writeJson(at('.config/hesk-editor/secrets.json'), { other: { token: 'PRIVATE' } })
  writeFileSync(at('Documents/Hesk Editor/notes.txt'), 'PRIVATE')
  for (const name of ['private.ts', 'private.mp4'])
    execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'testsrc=s=64x36:d=2', at(`Videos/${name}`)])
  const playlist = `#EXTM3U\n#EXT-X-TARGETDURATION:2\n#EXTINF:2,\n${at('Videos/private.ts')}\n#EXT-X-ENDLIST\n`
  writeFileSync(at(`${folder}/assets/list.mp4`), playlist)
  symlinkSync(at('.config/hesk-editor/secrets.json'), at(`${folder}/assets/link.png`))
  const src = (name: string) => `hesk-asset://local${encodeURI(at(name))}`
  const layers = [
    ...[`${folder}/assets/link.png`, 'Documents/Hesk Editor/notes.txt'].map((name) =>
      filled(createFill('image', { image: { src: src(name) } })),
    ),
    ...[`${folder}/assets/list.mp4`, 'Videos/private.mp4'].map((name) =>
      filled(createFill('video', { video: { src: src(name) } })),
    ),
    null,
    createTextLayer(200, 200, 'Still here'),
  ]
  const file = {
    heskVersion: 1,
    id: 'gift',
    name: { a: 1 },
    type: 'presentation',
    slides: [null, slideOf('s', layers)],
  }
  writeJson(at(`${folder}/files/Easter.hesk`), file)
  writeFileSync(at(`${folder}/project.hesk`), '{"type": "project", "na')

  const env = { HESK_TEST_KEYRING: at('keyring.json') }
  const app = await start({ home, env, open: [at(`${folder}/files/Easter.hesk`)] })
  await within(patience, () => shows(app, 'was damaged, and was rebuilt'))
  await within(patience, () => app.has('Rename Easter'))
  await within(patience, () => app.run<boolean>('__editorStore.getState().layers.length === 5'))
  expect(readFileSync(at(`${folder}/project.hesk.damaged`), 'utf8')).toBe('{"type": "project", "na')
  expect(readFileSync(at('.config/hesk-editor/secrets.json'), 'utf8')).not.toContain('PRIVATE')
  expect(await app.run('desktopAPI.secrets.read()')).toEqual({ other: { token: 'PRIVATE' } })

  // With the mouse alone, under the names that are suggested.
  for (const entry of ['Export Package...', 'Save As...']) {
    await pressAll(app, 'File', entry)
    const chooser = await app.question()
    await chooser.press('Home')
    await within(patience, () => chooser.has('Videos'))
    await chooser.press('Documents', { times: 2 })
    await within(patience, () => chooser.has('Hesk Editor'))
    const before = readdirSync(at('Documents')).length
    await chooser.press('Save')
    await within(patience, () => readdirSync(at('Documents')).filter((name) => !name.startsWith('.')).length > before)
  }
  for (const name of readdirSync(at('Documents')).filter((one) => one !== 'Hesk Editor')) {
    const entries = Object.entries(unzipSync(readFileSync(at(`Documents/${name}`))))
    const foreign = entries.filter(
      ([path, bytes]) => /link|list.poster/.test(path) || /PRIVATE|sealed/.test(Buffer.from(bytes).toString()),
    )
    expect(
      foreign.map(([path]) => path),
      name,
    ).toEqual([])
  }
  expect(readdirSync(at('Videos'))).toEqual(['private.mp4', 'private.ts'])
  expect(existsSync(at(`${folder}/assets/list.poster.1_0.jpg`))).toBe(false)
})

it('makes a file for a slide that has none, saves steady typing, and pastes and spells by mouse', async () => {
  const app = await start({ home: emptyFolder() })
  await within(patience, () => app.has('Untitled'))
  await app.run(`navigator.clipboard.writeText('That saved a wrech')`)
  await app.press('Song')
  await app.press('Chart', { button: 'right' })
  await app.press('Paste')
  const chart = () => app.run<string>('document.activeElement.value')
  await within(patience, async () => (await chart()) === 'That saved a wrech')
  await app.press('Chart', { button: 'right' })
  await within(patience, () => app.has('wretch'))
  await app.press('wretch')
  await expect.poll(chart).toBe('That saved a wretch')
  await app.key('Escape')
  await app.press('Discard')

  await pressAll(app, 'File', 'Close Project')
  await within(patience, () => app.has('New Project'))
  await pressAll(app, 'Create', 'Add slide')
  await nameNewFile(app, 'Notes')
  await writeWords(app, [100, 100, 1700, 800], 'first')
  const isSaved = () => JSON.stringify(app.json('**/files/Notes.hesk')).includes('first word')
  let words = 0
  for (; words < 40 && !isSaved(); words++) await Promise.all([app.type(' word'), sleep(800)])
  expect(words).toBeLessThan(40)
})

it('shows the room neither a foreign background, half a word, nor the page of a crash', async () => {
  const home = emptyFolder()
  const box: Box = [100, 100, 800, 140]
  const photo = filled(createFill('color', { color: '#ff0000' }), { tier: 'background' })
  putInLibrary(home, 'Title', [], { slides: [slideOf('title', [photo])] })
  const words = { ...createTextLayer(100, 100, 'MMMM'), width: 800, height: 140 }
  putInLibrary(home, 'Song', [], { slides: [slideOf('song', [words])] })
  const app = await start({ home, displays: ['1440x900', '1280x720'], outputResolution: 1 / 3 })
  const present = async (name: string) => {
    await pressAll(app, 'Projects')
    // The screen is loaded at the first press. It shows the list, or the project that was last looked into.
    await within(patience, async () => (await app.has('Songs and passages')) || app.has('All projects'))
    if (!(await app.has('All projects'))) await app.press('Library')
    await app.press(name, { times: 2 })
    await within(patience, () => app.has(`Rename ${name}`))
    await app.press('Present')
    await within(patience, () => app.has(`Slide 1: ${name.toLowerCase()}`))
  }
  await present('Title')
  await pressAll(app, 'Outputs', 'Display 2')
  await within(patience, () => app.covers(2))
  await app.tile(1)
  await within(patience, async () => (await app.display(2)).at(640, 600)[0] > 200)
  await present('Song')
  await app.tile(1)
  await within(patience, () => inkOnlyIn(app.display(2), box))

  await app.press('Create')
  await within(patience, () => app.has('Slide'))
  const before = await app.display(2)
  await openText(app, [200, 150])
  await app.key('Mod+A')
  await app.type('Amaz')
  await within(patience, () => JSON.stringify(app.json('**/files/Song.hesk')).includes('Amaz'))
  await sleep(1500)
  expect((await app.display(2)).difference(before)).toBe(0)
  await app.key('Escape')
  await within(patience, async () => (await app.display(2)).difference(before) > 0)

  await app.press('Present')
  for (let crash = 1; crash <= 4; crash++) {
    const output = await app.page('Orvane Output (full screen)')
    await within(patience, () => output.run<boolean>('document.readyState === "complete"'))
    void output.send('Page.crash').catch(() => {})
    await within(patience, () => app.log.split('renderer gone').length > crash)
  }
  await within(patience, () => shows(app, 'needs to be re-armed'))
  await within(patience, async () => black((await app.page('Orvane Output')).picture()))
})
