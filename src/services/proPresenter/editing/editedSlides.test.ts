import { expect, it } from 'vitest'
import { parseInlineChords } from '../../../content/pour/lyricRows.ts'
import { createShapeLayer } from '../../../layers/factories.ts'
import type { Layer } from '../../../layers/layer.ts'
import { convertDesign, type DesignSource } from '../design/convertDesign.ts'
import { elementsOf, namingPainter, textSlide } from '../presentationFixture.ts'
import { extractCueChordText } from '../reading/chordText.ts'
import { slideActionOf } from '../reading/cueOrder.ts'
import { ProPresenterImporter } from '../reading/ProPresenterImporter.ts'
import { parseSimpleRtf } from '../rtf/parseSimpleRtf.ts'
import { Presentation } from '../schema/presentation.ts'
import { CustomAttribute } from '../schema/text.ts'
import { buildProPresenterPresentation } from '../writing/buildPresentation.ts'
import { backgroundMediaAction } from '../writing/elements.ts'
import { applyEdits, rememberOpened } from './openedPresentation.ts'

const unknownFields = [Uint8Array.of(0xf8, 7, 1)]
const encode = (presentation: Presentation) => Presentation.encode(Presentation.create(presentation)).finish()

/** One slide, which a person hasn't opened yet. */
function songWith(change: (song: Presentation) => void): Presentation {
  const chords = [
    { chord: 'G', position: 0 },
    { chord: 'C', position: 7 },
  ]
  const slide = { ...textSlide('Verse', '', { textLayers: [{ text: 'Amazng grace', chords }] }), notes: 'Slowly' }
  const song = Presentation.decode(buildProPresenterPresentation({ name: 'Grace', slides: [slide] }))
  change(song)
  return Presentation.decode(encode(song))
}

/** The presentation after the slide was opened, changed and saved. */
async function saveAfter(song: Presentation, edit: (slide: DesignSource) => Partial<DesignSource>) {
  const { slides } = await ProPresenterImporter.import(encode(song))
  const { name, canvasSize: dimensions, layers, notes = '' } = slides[0]!
  const slide = { id: 'slide', name, dimensions, layers, notes }
  const opened = rememberOpened(song, [convertDesign(slide, 'editable-text')])
  const edited = convertDesign({ ...slide, ...edit(slide) }, 'editable-text')
  const store = async () => ({ bundlePath: 'new.png' })
  const order = await applyEdits(opened, [edited], { presentationName: '', painter: namingPainter, store })
  return Presentation.decode(encode({ ...song, ...order }))
}
const withLayer =
  (change: (layer: Layer) => Partial<Layer>) =>
  ({ layers }: DesignSource) => ({
    layers: layers.map((layer) => (layer.text ? { ...layer, ...change(layer) } : layer)),
  })
const retyped = (content: string) => withLayer(({ text }) => ({ text: { ...text!, content } }))

/** An outline, a gradient, a word in italics, a size that was fitted, and what only a later version knows. */
const richSong = songWith(({ cues }) => {
  const text = elementsOf(cues[0]!)[0]!.text!
  text.rtfData = new TextEncoder().encode(
    String.raw`{\rtf1{\fonttbl\f0 Arial;}{\colortbl;\red255\green0\blue0;}\f0\fs90\cf1\strokewidth-60 Amazng \i grace\i0}`,
  )
  delete text.attributes!.textSolidFill
  Object.assign(text.attributes!, { textGradientFill: {}, superscript: 1, unknownFields })
  text.attributes!.customAttributes.unshift(
    CustomAttribute.create({ range: { start: 0, end: 12 }, fontScaleFactor: 0.5 }),
  )
})

it('keeps all that a text is when it is moved', async () => {
  const [before] = elementsOf(richSong.cues[0]!)
  const [after] = elementsOf(
    (
      await saveAfter(
        richSong,
        withLayer(() => ({ x: 70, y: 80 })),
      )
    ).cues[0]!,
  )
  expect(after).toEqual({ ...before, bounds: { ...before!.bounds, origin: { x: 70, y: 80 } } })
})

it('keeps the look of the letters when a word is mended', async () => {
  const { rtfData, attributes } = elementsOf(richSong.cues[0]!)[0]!.text!
  const after = elementsOf((await saveAfter(richSong, retyped('Amazing grace'))).cues[0]!)[0]!.text!
  const lettersOf = (bytes: Uint8Array) => new TextDecoder().decode(bytes)
  expect(lettersOf(after.rtfData)).toBe(lettersOf(rtfData).replace('Amazng', 'Amazing'))
  const { customAttributes, ...others } = after.attributes!
  expect({ ...others, customAttributes: attributes!.customAttributes }).toEqual(attributes)
  expect(customAttributes.map(({ range }) => [range!.start, range!.end])).toEqual([
    [0, 13],
    [0, 1],
    [8, 9],
  ])
})

it('keeps the outline of a text that gets another size, and what it doesn’t know', async () => {
  const larger = withLayer(({ text }) => ({ text: { ...text!, fontSize: 90 } }))
  const { rtfData, attributes } = elementsOf((await saveAfter(richSong, larger)).cues[0]!)[0]!.text!
  expect(new TextDecoder().decode(rtfData)).toMatch(/\\fs180\\cf2\\strokewidth-60\\strokec3\\.*Amazng grace}$/)
  expect(attributes).toMatchObject({ font: { size: 90 }, textGradientFill: {}, superscript: 1, unknownFields })
})

it('keeps what it doesn’t know of groups and notes', async () => {
  const song = songWith(({ cues, cueGroups }) => {
    cueGroups[0]!.unknownFields = unknownFields
    slideActionOf(cues[0]!)!.slide!.presentation!.notes!.unknownFields = unknownFields
  })
  const after = await saveAfter(song, () => ({ notes: 'Fast' }))
  const { notes } = slideActionOf(after.cues[0]!)!.slide!.presentation!
  expect(after.cueGroups).toEqual(song.cueGroups)
  expect([parseSimpleRtf(notes!.rtfData).text, notes!.unknownFields]).toEqual(['Fast', unknownFields])
})

it('replaces only the picture that the editor shows when the artwork changes', async () => {
  const song = songWith(({ cues }) =>
    cues[0]!.actions.push(
      ...['loop.mov', 'overlay.mov'].map((path) =>
        backgroundMediaAction({ bundlePath: path }, { width: 9, height: 9 }, path),
      ),
    ),
  )
  const after = await saveAfter(song, ({ layers }) => ({ layers: [...layers, createShapeLayer(0, 0, 'rect')] }))
  const media = after.cues[0]!.actions.flatMap((action) => action.media?.element?.url?.local?.path ?? [])
  expect(media).toEqual(['new.png', 'overlay.mov'])
})

it('finds the letters of chords behind a blank line, and leaves them there', async () => {
  const song = songWith(({ cues }) => {
    const text = elementsOf(cues[0]!)[0]!.text!
    text.rtfData = new TextEncoder().encode('{\\rtf1 \\\n Amazng grace}')
    text.attributes!.customAttributes = [2, 9].map((start) =>
      CustomAttribute.create({ chord: 'G', range: { start, end: start + 1 } }),
    )
  })
  const chordsOf = ({ cues }: Presentation) =>
    elementsOf(cues[0]!)[0]!.text!.attributes!.customAttributes.map(({ range }) => range!.start)
  expect(extractCueChordText(song.cues[0]!)).toBe('[G]Amazng [G]grace')
  expect(chordsOf(await saveAfter(song, retyped('Amazing grace')))).toEqual([2, 10])
  const rechorded = await saveAfter(
    song,
    withLayer(({ text }) => ({ text: { ...text!, songLines: parseInlineChords('Amazng gr[G]ace')!.songLines } })),
  )
  expect(chordsOf(rechorded)).toEqual([11])
  expect(extractCueChordText(rechorded.cues[0]!)).toBe('Amazng gr[G]ace')
})
