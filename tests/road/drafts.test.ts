import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { dialogsGone, emptyFolder, openNewFile, start, within, writeWords, type Program } from './driver/index.ts'

const fontsOnSlide = (app: Program) =>
  app.run<string[]>(`__editorStore.getState().layers.map(({ text }) => text.fontFamily)`)
/** As an import leaves it; no screen makes an empty one. */
async function startDraft(app: Program, name: string, words: string, pictures: string[] = []): Promise<void> {
  const size = `{ width: 1920, height: 1080 }, { targetMode: 'design' }`
  await app.run(`__editorStore.getState().createDraftPresentation('${name}', ${size})`)
  await writeWords(app, [300, 300, 900, 200], words)
  await app.key('Escape', 2)
  if (pictures.length) await app.dropFiles(pictures, [800, 500])
  await within(30, () => app.run(`__editorStore.getState().layers.length === ${pictures.length + 1}`))
  await app.key('Mod+s')
  await within(30, () => app.has('Save Presentation'))
}

it('replaces a font that is missing here in one step, and finds a place for drafts', async () => {
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Easter')
  await writeWords(app, [300, 300, 900, 200], 'He is risen')
  await app.key('Escape')
  await app.run(`(() => {
    const { layers, updateLayer } = __editorStore.getState()
    updateLayer(layers[0].id, { text: { ...layers[0].text, fontFamily: 'Quallenschrift Pro' } })
  })()`)
  await within(30, () => JSON.stringify(app.json('**/files/Easter.hesk')).includes('Quallenschrift Pro'))
  await within(30, () => app.has('Saved'))
  // Opened anew, the file is looked at.
  await app.press('File')
  await app.press('Close Project')
  await app.press('Open Untitled')
  // The project opens where it was left: on its start screen, or in its file.
  await within(30, async () => (await app.has('Go on with Easter')) || (await app.has('Rename Easter')))
  if (await app.has('Go on with Easter')) await app.press('Go on with Easter')
  // Without a connection, looking for the font takes a while.
  await within(30, () => app.has('Missing font'))
  await app.press('Replace Quallenschrift Pro')
  await app.press('Done')
  await dialogsGone(app)
  await expect.poll(() => fontsOnSlide(app)).toEqual(['Inter'])
  await app.key('Mod+z')
  await expect.poll(() => fontsOnSlide(app)).toEqual(['Quallenschrift Pro'])

  await startDraft(app, 'Easter', 'Newer')
  await app.press('Location')
  await app.key('ArrowDown')
  await app.key('Enter')
  await app.press('Save')
  await app.press('Replace')
  await within(30, () => app.has('Saved "Easter"'))
  const text = (glob: string) => JSON.stringify(app.json(glob))
  expect(text('**/Untitled/files/Easter.hesk')).toContain('Newer')

  const photo = join(emptyFolder(), 'photo.png')
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'color=white:size=480x480', '-frames:v', '1', photo])
  await startDraft(app, 'Pentecost', 'Wind', [photo])
  await app.press('Location')
  await app.key('End')
  await app.key('Enter')
  await within(30, () => app.run(`document.activeElement.matches('input')`))
  await app.type('Services')
  await app.press('Save & Edit')
  await within(30, () => app.has('Rename Pentecost'))
  expect(text('**/Services/files/Pentecost.hesk')).toMatch(/Wind.*assets\/photo\.png/)
  expect(text('**/Services/settings/assets.json')).toContain('photo.png')
  await app.quit()
})
