import { expect, it } from 'vitest'
import { startMakerCatalogue } from '../services/makerCatalogue.ts'
import { emptyFolder, start, within } from './driver/index.ts'

it('makes the components of the website for its staff, with a row of the catalogue’s packs', async () => {
  const home = emptyFolder()
  const catalogue = await startMakerCatalogue(home)
  const packs = ['Easter', 'Advent'].map((name) => ({ slug: name, name, contentHints: ['designs'] }))
  Object.assign(catalogue.answers, { '/api/site/staff': { staff: true }, '/wp-json/vty/v1/catalog': packs })
  const app = await start({ home, env: catalogue.env })
  await app.run(`localStorage.setItem('hesk-editor-setup-assistant', '{"answeredAt": "2026-01-01"}')`)
  await app.press('Sign In')
  await within(20, () => app.has('Password'))
  await app.type('ann@church.example')
  await app.key('Tab')
  await app.type('a short sentence')
  await app.key('Enter')
  await within(20, () => app.has('Account: Ann'))

  await app.press('File')
  await app.press('New')
  await app.press('Site Components...')
  await within(40, () => app.has('Created Site Components'))
  const { files } = app.json<{ files: { filename: string }[] }>('**/Projects/Site Components/project.hesk')
  expect(files.map(({ filename }) => filename).join()).toBe(
    'Pack Card.hesk,Wide Banner.hesk,Hero.hesk,Nav.hesk,Featured Row.hesk,Home.hesk',
  )
  expect(JSON.stringify(app.json('**/files/Home.hesk'))).toContain('"content":"Advent"')
  await app.quit()
})
