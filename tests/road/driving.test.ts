import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { textSlide } from '../../src/services/proPresenter/presentationFixture.ts'
import { buildProPresenterPresentation } from '../../src/services/proPresenter/writing/buildPresentation.ts'
import { startFreeShow } from '../services/freeShow.ts'
import { startProPresenter } from '../services/proPresenter.ts'
import { emptyFolder, start, within } from './driver/index.ts'

const patience = 30

it('fires the slides of ProPresenter and of FreeShow, and follows what they show', async () => {
  const home = emptyFolder()
  const library = join(home, 'Documents/ProPresenter/Libraries/Songs')
  const path = join(library, 'Grace.pro')
  mkdirSync(library, { recursive: true })
  writeFileSync(path, buildProPresenterPresentation({ name: 'Grace', uuid: 'U1', slides: [textSlide('Verse', 'A')] }))
  const groups = ['Verse', 'Chorus'].map((name) => ({ name, slides: [{}, {}] }))
  const proPresenter = await startProPresenter([{ uuid: 'U1', name: 'Grace', path }], {
    '/v1/presentation/U1': { presentation: { presentation_path: path, groups } },
  })
  const freeShow = await startFreeShow()
  const app = await start({ home })
  const press = async (...names: string[]) => {
    for (const name of names) await app.press(name)
  }
  await within(patience, () => app.has('Untitled'))
  await app.key('Mod+,')
  for (const [name, { port }] of [['ProPresenter', proPresenter] as const, ['FreeShow', freeShow] as const]) {
    await press(`${name} settings`, `${name} port`)
    await app.key('Mod+A')
    await app.type(String(port))
    await app.key('Enter')
    await within(patience, () => app.has(`Disconnect ${name}`))
  }
  await press('Close', 'Present', 'Slides of: Hesk Editor', 'ProPresenter', 'Source', 'Songs (library)', 'Grace')
  await press('Slide 2')
  await within(patience, async () => (await app.isOn('Slide 2')) && app.has('Next slide'))
  await app.key('c')
  await within(patience, () => app.isOn('Slide 3'))
  await press('Previous', 'Clear slide', 'Link announcements')
  await within(patience, () => app.has('Unlink announcements'))
  expect(proPresenter.asked).toEqual(expect.arrayContaining(['/v1/trigger/previous', '/v1/clear/layer/slide']))
  expect(existsSync(join(library, 'Grace (Linked).pro'))).toBe(true)
  await press('Unlink announcements')
  await within(patience, () => !existsSync(join(library, 'Grace (Linked).pro')))

  await press('Slides of: ProPresenter', 'FreeShow', 'Source', 'Evening', 'Hymn', 'Slide 3')
  await within(patience, async () => (await app.has('Current slide')) && !(await app.has('Next slide')))
  expect(freeShow.output.slide).toEqual({ id: 's', index: 2 })
  await app.key('ArrowLeft')
  await within(patience, async () => (await app.isOn('Slide 2')) && app.has('Next slide'))
  await press('Clear all')
  await within(patience, async () => !(await app.has('Current slide')))
})
