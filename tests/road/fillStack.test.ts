import { dirname, join } from 'node:path'
import { expect, it } from 'vitest'
import {
  answerPath,
  chooseInField,
  colorAt,
  drawShape,
  emptyFolder,
  enterInField,
  middleOf,
  openNewFile,
  savedLayers,
  sleep,
  start,
  within,
  writeJson,
} from './driver/index.ts'
import { keepPictures, makeMedium, openSection, pressInTurn } from './driver/inspecting.ts'

const patience = 60
const dullPhoto = () =>
  makeMedium('dull.png', 'color=gray:s=640x360,geq=lum=100+X*50/W:cb=128:cr=128', '-frames:v', '1')

it('stacks a gradient, a blur and a photo on a shape', { timeout: 600_000 }, async () => {
  const home = emptyFolder()
  let app = await start({ home })
  const fills = () => savedLayers(app, 'Stack')[0]!.shape!.fills!
  const order = () =>
    fills()
      .map(({ type }) => type)
      .join()
  await openNewFile(app, 'Stack')
  await drawShape(app, 'Rectangle', [400, 200, 1000, 600])
  await pressInTurn(app, 'Remove Color', 'Add fill', 'Gradient', 'Radial')
  await app.press('Gradient stops')
  await within(patience, () => fills()[0]!.gradient!.colorStops.length === 3)
  await keepPictures(app, 'gradient')
  await pressInTurn(app, 'Gradient,', 'Add fill', 'Image', 'Folders', 'Add folder…')
  await answerPath(app, dirname(dullPhoto()), 'Open')
  await app.press('dull.png')
  await within(patience, () => order() === 'gradient,image')
  await enterInField(app, 'Fill opacity', '50')
  await chooseInField(app, 'Blend Mode', 'Multiply')
  await keepPictures(app, 'photo')
  await pressInTurn(app, 'Image, dull', 'Add effect', 'More effects…')
  await app.key('Delete')
  await keepPictures(app, 'effects')
  await app.type('blur\n')
  await within(patience, () => fills().length === 3)
  const blur = fills()[2]!.type
  await sleep(700)
  await app.dragPoints(await middleOf(app, '[data-grip*=lur]'), await middleOf(app, '[data-grip=Image]'))
  await within(patience, () => order() === `gradient,${blur},image`)
  await app.key('Mod+Z')
  await within(patience, () => order() === `gradient,image,${blur}`)
  await app.key('Mod+Shift+Z')
  await within(patience, () => order() === `gradient,${blur},image`)
  await pressInTurn(app, 'Layers', 'Open fills and styles of')
  await keepPictures(app, 'tree')
  expect(fills()).toMatchObject([{ gradient: { type: 'radial' } }, {}, { opacity: 0.5, blendMode: 'multiply' }])

  const [stored, shown] = [fills(), await colorAt(app, [700, 500])]
  await app.quit()
  app = await start({ home })
  await within(patience, async () => Math.abs((await colorAt(app, [700, 500]))[0] - shown[0]) < 4)
  expect(fills()).toEqual(stored)
})

it('lets a fill, a stroke and a shadow follow one swatch of a brand', { timeout: 600_000 }, async () => {
  const app = await start({ home: emptyFolder() })
  const badges = () => app.run<number>(`document.querySelectorAll('[data-bound-badge]').length`)
  const areAll = async (channel: number) => {
    for (const x of [900, 1225, 1300]) if ((await colorAt(app, [x, 400]))[channel]! < 100) return false
    return true
  }
  const brand = emptyFolder()
  const brandMeta = { name: 'Parish', owner: '', version: '1.0.0', updatedAt: 0, changelog: [] }
  const paintBrand = (value: string) =>
    writeJson(join(brand, 'settings/swatches.json'), {
      swatches: { main: { id: 'main', kind: 'color', name: 'Main', value, pinned: true, permissions: {} } },
    })
  writeJson(join(brand, 'project.hesk'), {
    type: 'project',
    heskVersion: 1,
    id: 'parish',
    name: 'Parish',
    files: [],
    isBrand: true,
    brandMeta,
  })
  paintBrand('#ff0000')
  await openNewFile(app, 'Swatch')
  await pressInTurn(app, 'Assets', 'Brands', 'Add brand', 'Browse for brand folder…')
  await answerPath(app, brand, 'Open')
  await within(patience, () => app.has('Parish'))
  await pressInTurn(app, 'Add', 'Properties')
  await drawShape(app, 'Rectangle', [600, 300, 600, 400])
  await pressInTurn(app, 'Fill:', 'Swatch Main')
  await keepPictures(app, 'picker')
  await app.key('Escape')
  await app.press('Add stroke')
  await enterInField(app, 'Stroke width', '50')
  await pressInTurn(app, 'Stroke color:', 'Swatch Main')
  await app.key('Escape')
  await openSection(app, 'Layer styles')
  await pressInTurn(app, 'Add style', 'Drop shadow')
  await enterInField(app, 'Distance', '100')
  await enterInField(app, 'Angle', '0')
  await pressInTurn(app, 'Color:', 'Swatch Main')
  await app.key('Escape')
  await keepPictures(app, 'bound')
  await within(patience, async () => (await badges()) >= 3 && areAll(0))

  const bound = await badges()
  paintBrand('#00ff00')
  // A palette reads the brands anew, twice a minute at most.
  await sleep(30_000)
  await app.press('Fill:')
  await app.key('Escape')
  await within(patience, () => areAll(1))
  await app.press('Fill:')
  await enterInField(app, 'Hex color', '#0000ff')
  await app.key('Escape')
  await within(patience, async () => (await badges()) < bound && (await colorAt(app, [900, 500]))[2] > 200)
})

it('lifts a dull photo with Levels, and bends a curve', { timeout: 600_000 }, async () => {
  const app = await start({ home: emptyFolder() })
  const range = async () => {
    const { x, y, width, height } = savedLayers(app, 'Photo')[0]!
    const lightAt = async (share: number) => (await colorAt(app, [x + width * share, y + height / 2]))[0]
    return (await lightAt(0.9)) - (await lightAt(0.1))
  }
  await openNewFile(app, 'Photo')
  await app.dropFiles([dullPhoto()], await app.slidePoint([960, 540]))
  await within(patience, async () => (await range()) > 20)
  await app.press('Add effect')
  await app.type('levels\n')
  await within(patience, async () => (await app.has('Auto')) && !(await app.has('Sampling…')))
  await app.press('Auto')
  // By then the histogram has been taken anew.
  await sleep(3000)
  await app.press('Auto')
  await sleep(1000)
  await within(patience, async () => (await range()) > 150)
  await keepPictures(app, 'levels')
  await pressInTurn(app, 'Levels', 'Add effect')
  await app.type('curves\n')
  await app.click(await middleOf(app, 'svg[aria-label=Curve]'))
  await within(patience, () => app.has('Point 3'))
  await keepPictures(app, 'curves')
  await app.press('Point 2', { times: 2 })
  await within(patience, async () => !(await app.has('Point 3')))
  await pressInTurn(app, 'Curves', 'Add fill', 'Motion fill')
  await keepPictures(app, 'generator')
})
