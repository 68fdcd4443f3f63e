import { existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import {
  answerPath,
  black,
  dialogsGone,
  emptyFolder,
  openNewFile,
  presentFromLibrary,
  putSlidesInLibrary,
  start,
  within,
  writeWords,
} from './driver/index.ts'
import { enterInField, keepPicture } from './driver/designing.ts'
import { startMakerService } from '../services/makerService.ts'

it('moves to another workspace with everything saved, finds what is there, and starts there again', async () => {
  const home = emptyFolder()
  const [team, old] = [join(home, 'Team'), join(home, 'Documents/Hesk Editor')]
  mkdirSync(team)
  const app = await start({ home })
  await openNewFile(app, 'Easter')
  await writeWords(app, [300, 300, 900, 200], 'He is risen')
  await app.key('Escape', 2)

  await app.key('Mod+,')
  await app.press('Storage')
  await app.press('Change…')
  await answerPath(app, team, 'Open')
  await within(30, () => app.has(team))
  expect(JSON.stringify(app.json('**/Untitled/files/Easter.hesk'))).toContain('risen')
  expect(existsSync(join(team, 'Library/project.hesk'))).toBe(true)
  await app.press('Close')
  await within(30, () => app.isOn('Home'))
  await within(30, async () => !(await app.has('Untitled')))

  await dialogsGone(app)
  await app.key('Mod+n')
  await within(30, () => app.has('Kind of file'))
  await app.type('Lent')
  await app.key('Enter')
  await within(30, async () => (await app.has('Rename Lent')) && (await app.has('Saved')))
  expect([existsSync(join(team, 'Library/files/Lent.hesk')), existsSync(join(old, 'Library/files/Lent.hesk'))]).toEqual(
    [true, false],
  )
  await app.press('Home')
  // Whoever types at once loses no letter.
  await app.key('Mod+k')
  for (const letter of 'lent') await app.key(letter)
  await within(30, () => app.has('Open in editor'))
  await app.key('Enter')
  await within(30, () => app.isOn('Create'))
  await app.quit()

  const again = await start({ home })
  await within(30, () => again.has('Rename Lent'))
  await again.quit()
})

it('leads through the setup assistant, and shows the catalogue’s source to a developer', async () => {
  const companion = await startMakerService({ '/api/version': { version: '3.4.1' }, '/catalog*': [], '/wp-json/*': [] })
  const env = { ...companion.settings, HESK_COMPANION_ADDRESS: companion.address }
  const app = await start({ home: emptyFolder(), env })
  await app.resize(1440, 900)
  await within(30, () => app.has('Untitled'))
  await app.press('Help')
  await app.press('Setup Assistant…')
  await app.resize(1024, 600)
  // Until then, "Brand" is the brand kit of the home page.
  await within(30, () => app.has('Permissions'))
  await app.press('Brand')
  await within(30, () => app.has('Set up your brand'))
  await keepPicture(app, 'brand')
  await app.press('Use this project')
  await enterInField(app, 'Brand name', 'Grace Church')
  await app.press('Review')
  await app.press('Finish')
  await app.press('Done')
  await within(30, () => app.has('Camera'))
  await keepPicture(app, 'permissions')
  await app.press('Continue')
  await within(30, () => app.has('Bitfocus Companion 3.4.1'))
  await keepPicture(app, 'connections')
  await app.press('Continue')
  await keepPicture(app, 'ready')
  await app.press('Get Started')
  await expect
    .poll(() => app.json('**/Projects/Grace*/project.hesk'))
    .toMatchObject({ name: 'Grace Church', isBrand: true })
  await within(30, async () => (await app.has('Grace Church')) && !(await app.has('Untitled')))

  await dialogsGone(app)
  await app.key('Mod+,')
  await within(30, () => app.has('Developer'))
  await keepPicture(app, 'settings')
  await app.press('Developer')
  await app.press('Show developer info')
  await keepPicture(app, 'developer')
  await app.press('Close')
  await within(30, () => app.run<boolean>(`document.body.innerText.includes('Catalog: live · updated')`))
  await app.quit()
})

it('counts frames on an output that is open, for as long as the switch is on', async () => {
  const home = emptyFolder()
  putSlidesInLibrary(home, 'Empty', [[]])
  const app = await start({ home, displays: ['1920x1080', '1280x720'], outputResolution: 1 / 3 })
  await presentFromLibrary(app, 'Empty')
  await app.press('Outputs')
  await app.press('Display 2')
  await within(30, () => app.covers(2))
  await app.key('ArrowRight')
  await app.key('Mod+,')
  await app.press('Developer')
  await app.press('Show output diagnostics')
  await within(30, async () => !(await black(app.display(2))))
  const first = await app.display(2)
  await within(30, async () => (await app.display(2)).difference(first) > 0)
  await app.press('Show output diagnostics')
  await within(30, () => black(app.display(2)))
  await app.key('Escape')
  await app.quit('Close all')
})
