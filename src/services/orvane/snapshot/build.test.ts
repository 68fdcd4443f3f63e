import { expect, it } from 'vitest'
import { voteAction } from '../../../content/components/question.ts'
import { createTextLayer } from '../../../layers/factories.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { HeskFile } from '../../../model/records.ts'
import { buildLiveSnapshot, type LiveSnapshotInputs } from './build.ts'

const canvasSize = { width: 1920, height: 1080 }
const text = (content: string, y: number, more: Partial<Layer> = {}): Layer => ({
  ...createTextLayer(100, y, content),
  width: 1700,
  height: 100,
  zIndex: 1,
  ...more,
})

it.each([
  ['beside the words', 900, ['Tea?', 'Yes']],
  ['as the slide was designed, where it would lie on them', 300, ['Yes']],
])('lets phones with the stage view vote: %s', async (_case, y, shown) => {
  const designed = { canvasSize, layers: [text('Yes', y, { action: voteAction('a') })] }
  const stage = { canvasSize, layers: [text('Tea?', 300)] }
  const slide = { id: 's', primaryLanguage: 'en', primaryFormatId: 'hd', variants: { 'en.hd.main': designed } }
  const snapshot = await buildLiveSnapshot({
    activePresentation: { slides: [slide] } as unknown as HeskFile,
    phoneFormatId: 'stage',
    values: {},
    scope: {},
    resolveVariant: async () => ({ variantKey: 'en.stage.main', variant: stage }),
  } as unknown as LiveSnapshotInputs)
  const { layers } = snapshot.slides[0]!.variants['en.stage.main']!
  expect(layers.map((layer) => layer.text!.content)).toEqual(shown)
})
