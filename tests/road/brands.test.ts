import { join } from 'node:path'
import sharp from 'sharp'
import { expect, it } from 'vitest'
import { enterInField, middleOf, savedLayers, keepPicture } from './driver/designing.ts'
import {
  dialogsGone,
  emptyFolder,
  nameNewFile,
  openNewFile,
  start,
  within,
  writeWords,
  type Program,
} from './driver/index.ts'
import { pressAll, shows } from './driver/liveShow.ts'

async function begin(): Promise<Program> {
  const app = await start({ home: emptyFolder() })
  await app.resize(1440, 900)
  await openNewFile(app, 'Sunday')
  return app
}

it('locks a colour that is in use, lets the slide follow its edit, and takes that back', async () => {
  const app = await begin()
  const text = () => savedLayers(app, 'Sunday')[0]!.text!.fills![0]!
  await writeWords(app, [300, 300, 900, 300], 'Welcome')
  await app.key('Escape')
  // White is a colour of the file's theme, which has its own group.
  const first = '#c2410c'
  await app.press('Text color: #ffffff')
  await enterInField(app, 'Hex color', first)
  await app.key('Escape')
  await within(30, () => text().color === first)
  await app.press('Assets')
  await keepPicture(app, 'assets-1')
  const menu = async (entry: string) => {
    await dialogsGone(app)
    await app.click(await middleOf(app, '[role=button][draggable=true][aria-label^="#"]'), { button: 'right' })
    await pressAll(app, entry)
  }
  await menu('Lock')
  await within(30, () => text().colorRef)
  await menu('Edit')
  await within(20, async () => {
    await app.press('Hex color')
    return app.run<boolean>('document.activeElement.ariaLabel === "Hex color"')
  })
  await app.key('Mod+A')
  await app.type('#12ab34')
  await keepPicture(app, 'assets-2')
  await app.press('Apply')
  await within(30, () => text().color === '#12ab34')
  await keepPicture(app, 'assets-3')
  await dialogsGone(app)
  await app.key('Mod+Z')
  await within(30, () => text().color === first)
  await app.quit()
})

it('makes a brand whose colour and font a new text takes in another project, which hears of its next version', async () => {
  const app = await begin()
  const logo = join(emptyFolder(), 'logo.png')
  await sharp({ create: { width: 200, height: 100, channels: 3, background: '#c2410c' } }).toFile(logo)
  await pressAll(app, 'Theme', 'Manage Themes...', 'New…', 'Brands…', 'Brand name')
  await app.key('Mod+A')
  await app.type('Riverside')
  await app.press('Next')
  await app.dropFiles([logo], await middleOf(app, '[role=tabpanel] [aria-label^=Primary]'))
  await within(30, () => app.has('Remove'))
  await pressAll(
    app,
    'Next',
    'Suggest from logo',
    'Generate suggested palette',
    'Apply suggested palette',
    'Next',
    'Font',
  )
  await within(20, () => app.has('Search fonts'))
  await app.type('Inter')
  await keepPicture(app, 'brand-fonts')
  await app.key('ArrowDown')
  await app.key('Enter')
  await within(20, () => app.has('Font: Inter'))
  await keepPicture(app, 'brand-font')
  await pressAll(app, 'Next', 'Next')
  await keepPicture(app, 'brand-review')
  await pressAll(app, 'Finish', 'Done', 'Close themes')

  await dialogsGone(app)
  await app.key('Mod+Alt+p')
  await within(30, () => app.has('Create Project'))
  await app.type('Easter\n')
  await within(30, async () => !(await app.has('Create Project')))
  await pressAll(app, 'Create', 'New file')
  await nameNewFile(app, 'Vigil')
  await pressAll(app, 'Assets', 'Brands')
  await shows(app, 'Riverside')
  await pressAll(app, 'Add')
  await within(30, async () => (await app.has('Set as default brand')) || app.has('Default brand — click to unset'))
  if (await app.has('Set as default brand')) await app.press('Set as default brand')
  await writeWords(app, [300, 300, 900, 300], 'Risen')
  await app.key('Escape')
  const written = () => savedLayers(app, 'Vigil').find(({ text }) => JSON.stringify(text?.content)?.includes('Risen'))
  await within(30, written)
  await keepPicture(app, 'brand-text')
  const ofBrand = { source: 'brand' }
  const look = { fills: [{ colorRef: ofBrand }], fontFamily: 'Inter', fontFamilyRef: ofBrand }
  expect(written()!.text).toMatchObject(look)

  await pressAll(app, 'Open full editor', 'Brand name', 'Close')
  await within(30, () => app.has('Rename Sunday'))
  await dialogsGone(app)
  await app.key('Mod+,')
  await pressAll(app, 'Project', 'Minor', 'Publish new version')
  await shows(app, 'Current: v1.1.0')
  await keepPicture(app, 'brand-published')
  await pressAll(app, 'Close', 'Home', 'Open Easter')
  await within(30, () => app.has('Rename Vigil'))
  await pressAll(app, 'Assets', 'Brands', 'Update available')
  await keepPicture(app, 'brand-updated')
  await within(30, async () => !(await app.has('Update available')))
  await app.quit()
})
