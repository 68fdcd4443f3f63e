import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { answerPath, dialogsGone, emptyFolder, openNewFile, start, within, writeWords } from './driver/index.ts'

/** As "Save As" of an older version made it. */
function projectInOneFile(): Uint8Array {
  const text = {
    id: 't',
    type: 'text',
    name: 't',
    x: 0,
    y: 0,
    width: 900,
    height: 200,
    text: { content: 'Abide with me' },
  }
  const place = { languageCode: 'en', formatId: 'hd', snapshotId: 'main', snapshotName: 'Main' }
  const variants = { 'en.hd.main': { ...place, canvasSize: { width: 1920, height: 1080 }, layers: [text] } }
  const slides = [{ id: 's', name: 'Slide 1', order: 0, variants }]
  return zipSync({
    'manifest.json': strToU8('{"type":"hesk-project","version":1}'),
    'project.hesk': strToU8(JSON.stringify({ id: 'x', name: 'Hymns', slides })),
  })
}

test('a project and a file leave as one file each, and the project comes back beside the first', async () => {
  const home = emptyFolder()
  const at = (name: string) => join(home, 'sent', name)
  mkdirSync(at(''))
  const app = await start({ home })
  await openNewFile(app, 'Easter')
  await writeWords(app, [300, 300, 900, 200], 'He is risen')
  await app.key('Escape')

  await app.press('File')
  await app.press('Share and Publish')
  await app.press('Share as File...')
  await answerPath(app, at('Easter.hesk'), 'Save')
  await within(30, () => existsSync(at('Easter.hesk')))
  await within(30, () => app.has('Saved "Easter.hesk"'))
  const shared = unzipSync(readFileSync(at('Easter.hesk')))
  expect(strFromU8(shared['files/Easter.hesk']!)).toContain('He is risen')

  await app.press('File')
  await app.press('Export Package...')
  // The ending is added when the person leaves it out.
  await answerPath(app, at('Morning'), 'Save')
  await within(30, () => existsSync(at('Morning.heskproject')))
  await dialogsGone(app)

  await app.key('Mod+Shift+S')
  await answerPath(app, at('All.hesk'), 'Save')
  await within(30, () => existsSync(at('All.hesk')))
  expect(strFromU8(unzipSync(readFileSync(at('All.hesk')))['project.hesk']!)).toContain('He is risen')

  await app.press('File')
  await app.press('Import Project...')
  await answerPath(app, at('Morning.heskproject'), 'Open')
  await within(30, () => app.has('Unzip into'))
  await app.press('Import')
  await within(30, async () => !(await app.has('Unzip into')) && app.has('Slide 1'))
  const copy = app.json<{ slides: object[] }>('**/Projects/Untitled (2)/files/Easter.hesk')
  expect(JSON.stringify(copy.slides)).toContain('He is risen')

  writeFileSync(at('Old.hesk'), projectInOneFile())
  await app.press('File')
  await app.press('Import')
  await app.press('Import Package...')
  await answerPath(app, at('Old.hesk'), 'Open')
  await within(30, () => app.has('Rename Hymns'))
  expect(JSON.stringify(app.json('**/Projects/Hymns/files/Hymns.hesk'))).toContain('Abide with me')
})
