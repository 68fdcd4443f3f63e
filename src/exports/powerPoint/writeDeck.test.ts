import { strFromU8, unzipSync } from 'fflate'
import { expect, it } from 'vitest'
import { parsePptx } from '../../interchange/powerPoint/parsePptx.ts'
import { createShapeLayer, createTextLayer } from '../../layers/factories.ts'
import type { Layer, TextRecord } from '../../layers/layer.ts'
import { applyStyleToRange, buildStructuredText, structuredTextToRuns } from '../../text/structuredText.ts'
import { exportDocumentAsSlideDeck } from '../../services/document/export/slideDeck.ts'
import { writeDeck, type Editability } from './writeDeck.ts'

function words(content: string, look: Partial<TextRecord> = {}): Layer {
  const layer = createTextLayer(100, 200, content, [], '#ffcc00')
  return { ...layer, zIndex: 5, width: 800, height: 300, text: { ...layer.text!, fontSize: 80, ...look } }
}
async function write(layers: Layer[], editability: Editability = 'editable-text') {
  const behind: string[] = []
  const painter = {
    async whole(drawn: readonly Layer[]) {
      behind.push(...drawn.filter(({ opacity }) => opacity).map(({ type }) => type))
      return new Blob(['whole'], { type: 'image/jpeg' })
    },
    cutOut: async () => ({
      blob: new Blob(['cut'], { type: 'image/png' }),
      bounds: { x: 1, y: 2, width: 30, height: 40 },
    }),
  }
  const design = { id: 'a', name: 'A', dimensions: { width: 1920, height: 1080 }, layers }
  const deck = await writeDeck([design], { name: 'Q & A', editability, painter })
  const xml = strFromU8(unzipSync(new Uint8Array(await deck.arrayBuffer()))['ppt/slides/slide1.xml']!)
  const [background, ...read] = (await parsePptx(deck)).slides[0]!.layers
  return { behind, xml, background, read }
}

it('writes a text with its place, look, lines and styled words', async () => {
  const content = 'Grace & truth\n\ncame'
  const structuredText = applyStyleToRange(buildStructuredText(content), { start: 0, end: 5 }, { fontWeight: 700 })
  const inset = { left: 2, top: 4, right: 6, bottom: 8 }
  const look = { align: 'center', verticalAlign: 'bottom', lineHeight: 1.5, inset } as const
  const { read, background, xml } = await write([{ ...words(content, { ...look, structuredText }), rotation: 10 }])
  expect(background!.shape!.fills![0]!.image!.src).toMatch(/\.jpeg$/)
  const text = { content, ...look, fontSize: 80, fontFamily: 'Arial', fills: [{ color: '#ffcc00' }] }
  expect(read).toMatchObject([{ x: 100, y: 200, width: 800, height: 300, rotation: 10, text }])
  const styled = structuredTextToRuns(read[0]!.text!.structuredText!).filter(({ style }) => style)
  expect(styled).toMatchObject([{ text: 'Grace', style: { fontWeight: 'bold' } }])
  expect(xml.match(/<a:pPr/g)).toHaveLength(3)
})

it('lets no character of a text make the deck unreadable', async () => {
  const paragraph = { type: 'paragraph', content: [{ type: 'text', text: 'Hope\u0002\vand joy' }] }
  const document = { name: 'A\u0003', content: { type: 'doc', content: [paragraph] } }
  const parts = unzipSync(new Uint8Array(await (await exportDocumentAsSlideDeck(document)).arrayBuffer()))
  const texts = Object.values(parts).map((part) => strFromU8(part))
  expect(texts.filter((text) => /[^\P{Cc}\n\r\t]/u.test(text))).toEqual([])
  const { read } = await write([{ ...words('Hope\u0002\vand joy'), name: 'Hope\u0002' }])
  expect(read[0]!.text!.content).toBe('Hope\nand joy')
})

it.each([
  ['bullet', '• a\n• b'],
  ['number', '1. a\n2. b'],
])('leaves the markers of a %s list to PowerPoint', async (type, content) => {
  const { read } = await write([words('a\nb', { listStyle: { enabled: true, type } })])
  expect(read[0]!.text!.content).toBe(content)
})

it.each<[Editability, string[], string[]]>([
  ['flattened', ['shape', 'text'], []],
  ['editable-text', ['shape'], ['text']],
  ['fully-editable', [], ['shape', 'text']],
])('shows every layer once when %s', async (editability, behind, over) => {
  const written = await write([createShapeLayer(0, 0, 'rect'), words('Amen')], editability)
  expect([written.behind, written.read.map(({ type }) => type)]).toEqual([behind, over])
})

it('makes a picture of a warped text, which still says its words', async () => {
  const { read, xml } = await write([words('Amen', { warp: { kind: 'arc', bend: 50 } })])
  expect(read).toMatchObject([{ type: 'shape', width: 30 }])
  expect(xml).toContain('descr="Amen"')
})
