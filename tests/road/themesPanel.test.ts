import { expect, it } from 'vitest'
import type { HeskFile } from '../../src/model/records.ts'
import { middleOf, keepPicture } from './driver/designing.ts'
import { emptyFolder, openNewFile, start, within, writeWords, type Program } from './driver/index.ts'
import { pressAll, shows } from './driver/liveShow.ts'

async function openPanel(app: Program): Promise<void> {
  await pressAll(app, 'Global theme', 'Browse all themes', 'Templates of Paper')
}

it('applies a theme from the bar, and keeps a pinned project and a group’s template over a restart', async () => {
  const home = emptyFolder()
  let app = await start({ home })
  const slides = () => app.json<HeskFile>('**/files/Sunday.hesk').slides
  await app.resize(1440, 900)
  await openNewFile(app, 'Sunday')
  await writeWords(app, [300, 300, 900, 300], 'Welcome home')
  await app.key('Escape')
  await pressAll(app, 'Theme', 'Change Role of Slide...', 'Title')
  await pressAll(app, 'Global theme', 'Switch global theme to Paper')
  await within(30, () => app.has('Apply Paper to this design'))
  await keepPicture(app, 'theme-chip')
  await pressAll(app, 'Apply Paper to this design', 'Re-theme')
  await within(30, () => slides()[0]!.themeRef)

  await openPanel(app)
  const tile = 'aside [draggable=true]'
  await middleOf(app, tile)
  await app.run(`document.querySelector('${tile}').scrollIntoView({ block: 'center' })`)
  await app.dragPoints(await middleOf(app, tile), await middleOf(app, '[data-slide-id]'))
  await within(30, () => slides().length === 2)
  await app.click(await middleOf(app, tile))
  await shows(app, 'LIVE PREVIEW')
  await keepPicture(app, 'themes-panel')
  await app.key('Escape')
  await app.press('Bind slide to group')
  await within(20, () => app.has('Bind'))
  await app.run(`document.querySelector('[data-testid=bind-group-form] [role=combobox]').focus()`)
  await app.key('ArrowDown')
  await keepPicture(app, 'bind-form')
  await pressAll(app, 'Chorus', 'Bind')
  await within(20, () => app.has('Remove Chorus binding'))
  await app.resize(1024, 600)
  await keepPicture(app, 'group-templates')
  await app.press('Search themes')
  await app.type(' PAPER ')
  await shows(app, /Themes \(1\)/i)
  await app.key('Mod+A')
  await app.key('Backspace')
  // The bar has a "Projects" of its own.
  await app.click(await middleOf(app, 'aside [role=tab]:nth-of-type(2)'))
  await keepPicture(app, 'pin-project')
  await pressAll(app, 'Options of project*', 'Pin to Themes')
  await shows(app, 'is now one of your themes')
  await app.quit()

  app = await start({ home })
  await openPanel(app)
  await within(30, () => app.has('Remove Chorus binding'))
  await shows(app, 'Pinned project')
  await app.quit()
  expect(slides()[1]!.themeRef!.themeId).toBe(slides()[0]!.themeRef!.themeId)
})
