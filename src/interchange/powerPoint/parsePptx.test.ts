import { strToU8, zipSync } from 'fflate'
import { expect, it } from 'vitest'
import { structuredTextToRuns } from '../../text/structuredText.ts'
import { parsePptx } from './parsePptx.ts'

const links = (targets: Record<string, [kind: string, target: string]>) =>
  `<Relationships>${Object.entries(targets)
    .map(([id, [kind, target]]) => `<Relationship Id="${id}" Type="x/${kind}" Target="${target}"/>`)
    .join('')}</Relationships>`
const units = (pixels: number) => pixels * 6350
const box = (x: number, y: number, width: number, height: number, more = '') =>
  `<a:xfrm><a:off x="${units(x)}" y="${units(y)}"/><a:ext cx="${units(width)}" cy="${units(height)}"/>${more}</a:xfrm>`
const shape = (place: string, paragraphs: string, placeholder = '') =>
  `<p:sp><p:nvSpPr><p:cNvPr name="Words"/><p:nvPr>${placeholder}</p:nvPr></p:nvSpPr><p:spPr>${place}</p:spPr><p:txBody>${paragraphs}</p:txBody></p:sp>`
const run = (text: string, look = '') => `<a:r><a:rPr ${look}/><a:t>${text}</a:t></a:r>`
const picture = (id: string, place = box(0, 0, 100, 100)) =>
  `<p:pic><p:nvPicPr><p:cNvPr name="Photo"/></p:nvPicPr><p:blipFill><a:blip r:embed="${id}"/></p:blipFill><p:spPr>${place}</p:spPr></p:pic>`
const tree = (elements: string) => `<p:cSld><p:spTree>${elements}</p:spTree></p:cSld>`
const packed = (parts: Record<string, string>) =>
  new Blob([
    new Uint8Array(zipSync(Object.fromEntries(Object.entries(parts).map(([path, text]) => [path, strToU8(text)])))),
  ])

const deckOf = (elements: string, listed = ['a']) =>
  packed({
    'ppt/presentation.xml': `<?xml version="1.0"?><p:presentation><p:sldIdLst>${listed.map((id) => `<p:sldId r:id="${id}"/>`).join('')}</p:sldIdLst><p:sldSz cx="12192000" cy="6858000"/></p:presentation>`,
    'ppt/_rels/presentation.xml.rels': links({ a: ['slide', 'slides/a.xml'], gone: ['slide', 'slides/gone.xml'] }),
    'ppt/slides/a.xml': `<p:sld>${tree(elements)}</p:sld>`,
    'ppt/slides/_rels/a.xml.rels': links({ l: ['slideLayout', '../layout.xml'], p: ['image', '/ppt/media/p.PNG'] }),
    'ppt/media/p.PNG': 'pixels',
    'ppt/layout.xml': `<p:sldLayout>${tree(shape('', `<a:p>${run('Click to add text')}</a:p>`, '<p:ph idx="1"/>'))}</p:sldLayout>`,
    'ppt/_rels/layout.xml.rels': links({ m: ['slideMaster', 'master.xml'] }),
    'ppt/master.xml': `<p:sldMaster>${tree(shape(box(100, 300, 1700, 600), '', '<p:ph type="body" idx="1"/>'))}<p:clrMap bg1="lt1" tx1="dk1"/><p:txStyles><p:bodyStyle><a:lvl1pPr algn="ctr"><a:buChar char="•"/><a:defRPr sz="2800"><a:solidFill><a:schemeClr val="tx1"><a:lumMod val="50000"/><a:lumOff val="50000"/></a:schemeClr></a:solidFill><a:latin typeface="+mn-lt"/></a:defRPr></a:lvl1pPr></p:bodyStyle></p:txStyles></p:sldMaster>`,
    'ppt/_rels/master.xml.rels': links({ t: ['theme', 'theme.xml'] }),
    'ppt/theme.xml': `<a:theme><a:themeElements><a:clrScheme><a:dk1><a:sysClr val="windowText" lastClr="000000"/></a:dk1><a:lt1><a:srgbClr val="FFFFFF"/></a:lt1></a:clrScheme><a:fontScheme><a:minorFont><a:latin typeface="Lora"/></a:minorFont></a:fontScheme></a:themeElements></a:theme>`,
  })
const layersOf = async (elements: string) => (await parsePptx(deckOf(elements))).slides[0]!.layers

it('gives a placeholder the place and look of its master, over the background of the theme', async () => {
  const [background, words, ...rest] = await layersOf(
    shape('', `<a:p>${run('Faith &amp; hope')}</a:p>`, '<p:ph idx="1"/>'),
  )
  expect(rest).toEqual([])
  expect(background).toMatchObject({ tier: 'background', width: 1920, shape: { fill: '#ffffff' } })
  expect(words).toMatchObject({ x: 100, y: 300, width: 1700, height: 600 })
  const look = { fontFamily: 'Lora', fontSize: 56, align: 'center', fills: [{ color: '#808080' }] }
  expect(words!.text).toMatchObject({ content: '• Faith & hope', ...look })
})

it('keeps line breaks, spaces and a word that runs cut in two', async () => {
  const paragraphs = `<a:p>${run('In the be')}${run('gin', 'b="1"')}${run(' ')}${run('05')}<a:br/>${run('ab')}</a:p><a:p>${run('cd')}</a:p>`
  const { content, structuredText } = (await layersOf(shape(box(0, 0, 9, 9), paragraphs)))[1]!.text!
  const runs = structuredTextToRuns(structuredText!)
  expect([content, runs.map(({ text }) => text).join('')]).toEqual(Array(2).fill('In the begin 05\nab\ncd'))
  expect(runs.filter(({ style }) => style).map(({ text, style }) => [text, style])).toEqual([
    ['gin', { fontWeight: 'bold' }],
  ])
})

it('stacks as the deck does, and places what lies in groups', async () => {
  const doubled = box(200, 100, 400, 400, `<a:chOff x="0" y="0"/><a:chExt cx="${units(200)}" cy="${units(200)}"/>`)
  const group = `<p:grpSp><p:grpSpPr>${doubled}</p:grpSpPr><p:grpSp>${picture('p', box(50, 0, 100, 100))}</p:grpSp></p:grpSp>`
  const [, ...layers] = await layersOf(group + picture('unknown') + shape(box(0, 0, 9, 9), `<a:p>${run('Over')}</a:p>`))
  expect(layers).toMatchObject([
    { name: 'Photo', zIndex: 0, x: 300, y: 100, width: 200, height: 200 },
    { name: 'Words', zIndex: 1 },
  ])
})

it('goes on past what is missing, and says what that was', async () => {
  const { slides, assets, warnings } = await parsePptx(deckOf(picture('p') + picture('p', ''), ['gone', 'a', 'x']))
  expect(slides.map(({ name }) => name)).toEqual(['Slide 2'])
  expect(assets.get(slides[0]!.layers[1]!.shape!.fills![0]!.image!.src!)?.type).toBe('image/png')
  expect(warnings).toEqual([
    'presentation.xml references x which is not in its .rels',
    'slide part not found: ppt/slides/gone.xml',
    'slide 2: picture "Photo" missing <a:xfrm>; skipped',
  ])
})

it('tells an archive that is no deck from a file that is no archive', async () => {
  expect(await parsePptx(packed({ 'a.txt': '' }))).toMatchObject({
    slides: [],
    warnings: [expect.stringContaining('not found')],
  })
  await expect(parsePptx(new Blob(['words']))).rejects.toThrow("can't be opened")
})

it('keeps a fill behind white words, and names what differs', async () => {
  const words = `<a:p>${run('Hope')}</a:p>`
  const style = '<p:style><a:fillRef idx="1"><a:srgbClr val="2255AA"/></a:fillRef></p:style><p:txBody>'
  const styled = (place: string) => shape(place, words).replace('<p:txBody>', style)
  const clip = picture('p').replace('</p:nvPicPr>', '<p:nvPr><a:videoFile/></p:nvPr></p:nvPicPr>')
  const logo = '<p:graphicFrame><a:graphic><a:graphicData uri="x/ole"/></a:graphic></p:graphicFrame>'
  const { slides, losses } = await parsePptx(
    deckOf(styled(`${box(0, 0, 400, 100)}<a:prstGeom prst="homePlate"/>`) + clip + logo),
  )
  expect(slides[0]!.layers[1]).toMatchObject({
    shape: { type: 'rect', fills: [{ color: expect.stringMatching(/#2255aa/i) }] },
  })
  expect([...losses!.keys()]).toEqual([
    'special shapes behind words are rectangles',
    'videos are still pictures',
    'embedded objects are left out',
  ])
})

it('draws a shape of a kind that it lacks only where words would be lost without it', async () => {
  const solid = (color: string) => `<a:solidFill><a:srgbClr val="${color}"/></a:solidFill>`
  const special = (x: number) => shape(`${box(x, 0, 400, 400)}<a:custGeom/>${solid('2255AA')}`, '')
  const framed = shape(`${box(1000, 0, 9, 9)}<a:custGeom/><a:blipFill><a:blip r:embed="p"/></a:blipFill>`, '')
  const words = (x: number, color: string) =>
    shape(box(x, 100, 300, 100), `<a:p><a:r><a:rPr>${solid(color)}</a:rPr><a:t>Hope</a:t></a:r></a:p>`)
  const { slides, losses } = await parsePptx(
    deckOf(special(0) + special(500) + framed + words(50, 'FFFFFF') + words(550, '000000')),
  )
  expect(slides[0]!.layers.slice(1).map(({ type, x }) => [type, x])).toEqual([
    ['shape', 0],
    ['shape', 1000],
    ['text', 50],
    ['text', 550],
  ])
  expect([...losses!.keys()]).toEqual([
    'pictures in special shapes are rectangles',
    'special shapes behind words are rectangles',
    'special shapes are left out',
  ])
})

it('numbers slides, and runs gradients as the deck does', async () => {
  const number = '<a:bodyPr wrap="none"/><a:p><a:fld type="slidenum"><a:t>‹#›</a:t></a:fld></a:p>'
  const stops = '<a:gsLst><a:gs pos="0"><a:srgbClr val="000000"/></a:gs></a:gsLst>'
  const filled = (form: string) => shape(`${box(0, 0, 1600, 900)}<a:gradFill>${stops}${form}</a:gradFill>`, '')
  const corner = '<a:path path="circle"><a:fillToRect l="100%" t="100000"/></a:path>'
  const [, words, line, disc] = await layersOf(
    shape(box(0, 0, 9, 9), number) + filled('<a:lin ang="2700000"/>') + filled(corner),
  )
  expect(words!.text).toMatchObject({ content: '1', wrap: 'none' })
  expect(line!.shape!.fills![0]!.gradient).toMatchObject({ type: 'linear', angle: 299 })
  expect(disc!.shape!.fills![0]!.gradient).toMatchObject({ type: 'radial', centerX: 1, centerY: 1 })
})
