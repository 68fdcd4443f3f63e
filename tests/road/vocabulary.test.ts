import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { ProPresenterImporter } from '../../src/services/proPresenter/reading/ProPresenterImporter.ts'
import { enterInField, keepPicture, middleOf } from './driver/designing.ts'
import { emptyFolder, start, within, type Program } from './driver/index.ts'

const patience = 30
const row = (name: string) => `[role=dialog] [role=group][aria-label="${name}"]`
const namesOf = (app: Program, selector: string) =>
  app.run<string[]>(`[...document.querySelectorAll('${selector}')].map((one) => one.ariaLabel ?? one.textContent)`)

it('renames, orders and colours slide groups for the console and ProPresenter, and adds and hides roles', async () => {
  const home = emptyFolder()
  const first = await start({ home })
  await first.resize(1440, 900)
  await within(patience, () => first.has('Song'))
  await first.key('Mod+,')
  await first.press('Slide Groups')
  await within(patience, () => first.has('Name for Verse'))
  await enterInField(first, 'Name for Verse', 'Stanza')
  const [x, top] = await middleOf(first, '[role=dialog] [role=group] [aria-label="Drag to reorder"]')
  await first.dragPoints(await middleOf(first, `${row('Chorus')} [aria-label="Drag to reorder"]`), [x, top - 12])
  await within(patience, async () => (await namesOf(first, '[data-drag-row]'))[0] === 'Chorus')
  await first.click(await middleOf(first, `${row('Chorus')} [aria-label^="Set export color"]`))
  await first.press('Hex color')
  await first.type('#ff0000')
  await keepPicture(first, 'groups')
  await first.key('Escape')
  await within(patience, () => first.has('Clear export color'))

  await first.press('Roles')
  await first.press('New slide role')
  await first.type('Welcome')
  await first.click(await middleOf(first, '[aria-label="Pours like"]'))
  // Its menu grows for a moment.
  await first.press('Announcement')
  await first.press('Add')
  await first.press('Lock Welcome')
  await within(patience, () => first.has('Unlock Welcome'))
  await first.press('Hide Quote')
  await first.resize(1024, 600)
  await keepPicture(first, 'roles')
  await first.quit()

  const app = await start({ home })
  await app.resize(1440, 900)
  await app.press('Song')
  await within(patience, () => app.has('Chart'))
  await app.paste('Hymn\n\nVerse\nAwake my soul\n\nChorus\nPraise God')
  await app.press('Continue')
  await within(patience, () => app.has('Save to'))
  await app.key('Enter')
  await within(90, () => app.has('Edit presentation'))
  await app.press('Edit presentation')
  await app.press('Add slide')
  await keepPicture(app, 'addSlide')
  await within(patience, () => app.has('Add Welcome slide'))
  expect([await app.has('Add Event slide'), await app.has('Add Quote slide')]).toEqual([true, false])
  await app.key('Escape')

  const bundle = join(home, 'Downloads/Hymn.probundle')
  await app.press('File')
  await app.press('Export')
  await app.press('Export to ProPresenter...')
  await within(patience, () => app.has('Change…'))
  await app.press('All slides')
  await app.press('Export')
  await within(patience, async () => existsSync(bundle) && !(await app.has('Change…')))
  const { presentation } = await ProPresenterImporter.import(readFileSync(bundle))
  expect(presentation!.cueGroups.map(({ group }) => group)).toMatchObject([
    { name: 'Stanza' },
    { name: 'Chorus', color: { red: 1 } },
  ])
  await app.key('Escape')
  await app.press('Present')
  await keepPicture(app, 'present')
  await within(patience, () => app.has('Slide 1: Stanza'))
  await app.quit()
})
