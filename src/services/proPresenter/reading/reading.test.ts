import { zipSync } from 'fflate'
import { expect, it, vi } from 'vitest'
import { collectAssetPaints } from '../../../model/mediaSpots.ts'
import { elementsOf, textSlide } from '../presentationFixture.ts'
import { ShapeType } from '../schema/enumerations.ts'
import { Presentation } from '../schema/presentation.ts'
import { Graphics_Element } from '../schema/slides.ts'
import { buildProPresenterPresentation } from '../writing/buildPresentation.ts'
import { importElement } from './importElement.ts'
import { ProPresenterImporter } from './ProPresenterImporter.ts'
import { repairBundleCentralDirectory } from './repairBundle.ts'
import { resolveImportedSlideMedia } from './resolveImportedSlideMedia.ts'

const slides = [textSlide('Verse', 'a'), textSlide('Chorus', 'b')]
const file = buildProPresenterPresentation({ name: 'Song', slides })
const words = async (bytes: Uint8Array) =>
  (await ProPresenterImporter.import(bytes)).slides.map(
    ({ name, layers }) => `${name}:${layers[0]!.text!.content as string}`,
  )

it('reads what the builder writes: look, box, notes and the facts of the song', async () => {
  const text = {
    text: 'Hi',
    x: 1,
    y: 2,
    width: 30,
    height: 40,
    rotation: 5,
    fontSize: 50,
    fontWeight: 700,
    verticalAlign: 'bottom',
    color: { r: 255, g: 0, b: 0 },
    inset: { top: 7 },
    backgroundScope: 'lines-uniform',
    backgroundAdjust: { padX: 3 },
    backgroundFill: { type: 'color', color: '#00f', opacity: 0.5 },
    effects: { dropShadow: { enabled: true, angle: 315, distance: 4, size: 6, opacity: 75, color: '#000' } },
  }
  const {
    slides: [slide],
    context,
  } = await ProPresenterImporter.import(
    buildProPresenterPresentation({
      name: 'Song',
      slides: [
        {
          ...textSlide('Verse', '', { textLayers: [text], backgroundMedia: { absolutePath: '/m/a b.mov' } }),
          notes: 'Slowly',
        },
      ],
      groupColors: { Verse: '#abc' },
      arrangement: ['Verse', 'Verse'],
      ccli: { ccliNumber: '7', publisher: 'P', copyrightYear: 2020 },
    }),
  )
  expect(slide).toMatchObject({ name: 'Verse', sectionColor: '#aabbcc', notes: 'Slowly' })
  expect(slide!.layers).toMatchObject([
    {
      x: 1,
      y: 2,
      width: 30,
      height: 40,
      rotation: 5,
      opacity: 1,
      effects: { shadows: [{ angle: 45, distance: 4, blur: 6, opacity: 0.75 }] },
      text: {
        content: 'Hi',
        fontSize: 50,
        fontWeight: 'bold',
        verticalAlign: 'bottom',
        inset: { top: 7 },
        fills: [{ color: '#0000ff', opacity: 0.5, scope: 'lines-uniform', adjust: { padX: 3 } }, { color: '#ff0000' }],
      },
    },
    { tier: 'background', shape: { fills: [{ type: 'video', video: { src: '/m/a b.mov' } }] } },
  ])
  expect(context).toMatchObject({
    ccli: '7',
    copyright: '© 2020 P',
    arrangements: [{ name: 'Default', slideIds: ['Verse', 'Verse'] }],
  })
})

it('follows the selected arrangement, else the groups, whatever order the cues lie in', async () => {
  const arranged = buildProPresenterPresentation({ name: 'Song', slides, arrangement: ['Chorus', 'Verse', 'Chorus'] })
  expect(await words(arranged)).toEqual(['Chorus:b', 'Verse:a', 'Chorus:b'])
  const shuffled = Presentation.decode(file)
  shuffled.cues.reverse()
  expect(await words(Presentation.encode(shuffled).finish())).toEqual(['Verse:a', 'Chorus:b'])
})

it('counts hidden elements in the stack, and shows none', async () => {
  const textLayers = [{ text: 'a' }, { text: 'b' }, { text: 'c' }]
  const presentation = Presentation.decode(
    buildProPresenterPresentation({ name: '', slides: [textSlide('', '', { textLayers })] }),
  )
  elementsOf(presentation.cues[0]!)[1]!.hidden = true
  const {
    slides: [slide],
  } = await ProPresenterImporter.import(Presentation.encode(presentation).finish())
  expect(slide!.layers.map(({ zIndex }) => zIndex)).toEqual([3, 1])
})

const [rtfData, color] = [new TextEncoder().encode('{\\rtf1 }'), { red: 1, alpha: 1 }]
it.each([
  [{}, null],
  [
    { text: { rtfData }, fill: { color } },
    { type: 'text', text: { fills: [{ color: '#ffffff' }] } },
  ],
  [
    { text: { rtfData }, fill: { color, enable: true }, path: { shape: { type: ShapeType.TYPE_STAR } } },
    { shape: { type: 'star', numPoints: 5, fills: [{ color: '#ff0000' }] } },
  ],
  [
    { fill: { enable: true, media: { url: { absoluteString: 'file:///C:/a%20b.png' } } } },
    { shape: { fills: [{ image: { src: 'C:/a b.png' } }] } },
  ],
])('makes a layer of element %#', (element, expected) => {
  expect({ layer: importElement(Graphics_Element.create(element), { width: 9, height: 9 }, 1) }).toMatchObject({
    layer: expected,
  })
})

const picture = Uint8Array.of(1)
it.each([
  [
    { 'Songs/Song.pro': file, 'Media/bg.jpg': picture },
    2,
    ['bg.jpg'],
    ['Found .pro file at non-root path: Songs/Song.pro'],
  ],
  [
    { '._Song.pro': picture, 'Song.pro': file, 'bg.jpg': picture },
    2,
    ['bg.jpg'],
    ['Media assets used non-standard paths in the bundle; recovered by filename.'],
  ],
  [{ 'bg.jpg': picture }, 0, [], ['No .pro file found in bundle']],
])('reads bundle %#', async (entries, count, assets, warnings) => {
  const result = await ProPresenterImporter.import(new Blob([zipSync(entries)]))
  expect([result.slides.length, [...result.assets.keys()], result.warnings]).toEqual([count, assets, warnings])
})

it('mends a bundle that overstates its directory, and copies no other', () => {
  const sound = zipSync({ 'Song.pro': file })
  const faulty = sound.slice()
  faulty[faulty.length - 10]! += 98
  expect(repairBundleCentralDirectory(faulty)).toEqual(sound)
  expect(repairBundleCentralDirectory(sound)).toBe(sound)
})

it('finds media in the bundle, then on this computer, and reads nothing there but media', async () => {
  const paths = ['/other/mac/in bundle.png', '/here/a.png', '/here/a.png', '/gone/b.png', '/home/ann/.ssh/id_rsa']
  const withMedia = paths.map((absolutePath) => textSlide('', 'a', { backgroundMedia: { absolutePath } }))
  const imported = await ProPresenterImporter.import(buildProPresenterPresentation({ name: '', slides: withMedia }))
  const resolveAbsolutePath = vi.fn(async (path: string) =>
    path.startsWith('/gone') ? Promise.reject(new Error('gone')) : new Blob(),
  )
  const result = await resolveImportedSlideMedia({
    slides: imported.slides,
    assets: new Map([['in bundle.png', new Blob()]]),
    resolve: (_content, name) => ({ url: `blob:${name}`, assetHash: 'hash' }),
    resolveAbsolutePath,
  })
  const sources = result.updatedSlides.map(({ layers }) => collectAssetPaints(layers[1]!)[0]!.src)
  expect(sources).toEqual(['blob:in bundle.png', 'blob:a.png', 'blob:a.png', paths[3], paths[4]])
  expect(result).toMatchObject({ assetsResolved: 2, unresolvedRefs: paths.slice(3) })
  expect(resolveAbsolutePath.mock.calls.flat()).toEqual(['/here/a.png', '/gone/b.png'])
})

it.each([
  ['a presentation', [0x1a, 0x7f, 0x41]],
  ['a bundle', [0x50, 0x4b, 3, 4, 1, 2, 3]],
])('says of %s that is damaged only that it is', async (_what, bytes) =>
  expect(ProPresenterImporter.import(Uint8Array.from(bytes))).rejects.toThrow('It is damaged'),
)
