import { expect, it } from 'vitest'
import { startMakerCatalogue } from '../services/makerCatalogue.ts'
import { emptyFolder, openNewFile, start, within, writeWords } from './driver/index.ts'

it('signs in, submits a design as a pack, and downloads that from the catalogue', async () => {
  const home = emptyFolder()
  const catalogue = await startMakerCatalogue(home)
  const app = await start({ home, env: catalogue.env })
  await openNewFile(app, 'Easter')
  await writeWords(app, [300, 300, 1300, 300], 'He is risen')
  await app.key('Escape')
  // Only the home screen's list of packs is asked for without an account.
  expect(catalogue.calls.filter(({ path }) => !path.includes('/catalog'))).toEqual([])

  // Else the first sign-in leads through the setup assistant.
  await app.run(`localStorage.setItem('hesk-editor-setup-assistant', '{"answeredAt": "2026-01-01"}')`)
  await app.press('Sign In')
  await within(20, () => app.has('Password'))
  await app.type('ann@church.example')
  await app.key('Tab')
  await app.type('a short sentence')
  await app.key('Enter')
  await within(20, () => app.has('Account: Ann'))

  await app.press('File')
  await app.press('Submit to Vantry...')
  await within(60, () => app.has('Primary for website listings'))
  await app.type('Easter Morning')
  await app.press('Holidays')
  await app.press(
    'I have permission to share everything in this project with other churches — including any photos of people.',
  )
  await app.press('Submit')
  await within(20, () => app.has('This share includes: 1 slide, 0 images, 0 fonts.'))
  await app.press('Share')
  await within(60, () => app.has('Done'))
  await app.press('Done')
  expect(catalogue.uploaded()).toContain('final/Easter/Easter.probundle')
  expect(catalogue.uploadedJson('downloads.json')).toMatchObject({
    downloads: { hd: { slide_01: {}, slide_01_notext: {} } },
  })

  await app.press('File')
  await app.press('Browse Packs...')
  await within(20, () => app.has('Easter Morning'))
  await app.press('Easter Morning')
  await app.press('Download')
  await within(30, () => app.has('2 files on this computer'))
  expect(JSON.stringify(app.json('**/Downloads/*/files/Easter.hesk'))).toContain('He is risen')
  await app.quit()
})
