import { writeFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import type { Rect } from '../../geometry/transform.ts'
import { coversCanvas } from '../fitLayers.ts'
import type { Layer } from '../layer.ts'
import { getProgramDefaultTemplates } from '../templates/builtInThemes.ts'
import { largestLayerPerKind, reflowStatistics, type Statistic, type TransitionStats } from './learnedAdjustments.ts'
import stored from './templateStatistics.json'

function statisticOf(values: number[]): Statistic {
  const at = (share: number) =>
    Number(values.toSorted((a, b) => a - b)[Math.round((values.length - 1) * share)]!.toFixed(3))
  return { median: at(0.5), p25: at(0.25), p75: at(0.75) }
}

function measure(formatId: string): Record<string, TransitionStats> {
  const variants = getProgramDefaultTemplates()
    .filter(({ tier }) => tier !== 'overlay')
    .flatMap((slide) => slide.variants[`en.${formatId}.main`] ?? [])
  const canvas = variants[0]!.canvasSize
  const samples = new Map<string, Layer[]>()
  for (const variant of variants) {
    const layers = variant.layers.filter(({ parentId }) => !parentId)
    for (const [id, kind] of largestLayerPerKind(layers, canvas))
      samples.set(kind, [...(samples.get(kind) ?? []), layers.find((layer) => layer.id === id)!])
  }
  const entries = [...samples]
    .filter(([kind, { length }]) => kind !== 'decoration' && length >= reflowStatistics.minSamples)
    .map(([kind, layers]) => {
      const of = (field: keyof Rect, whole: number) => statisticOf(layers.map((layer) => layer[field] / whole))
      const box = {
        x: of('x', canvas.width),
        y: of('y', canvas.height),
        w: of('width', canvas.width),
        h: of('height', canvas.height),
      }
      return [
        kind,
        {
          n: layers.length,
          box,
          coversCanvasShare: layers.filter((layer) => coversCanvas(layer, canvas)).length / layers.length,
        },
      ] as const
    })
  return Object.fromEntries(entries)
}

// After a change of the templates, run it once with HESK_WRITE_STATISTICS=1.
it('holds the measures of the built-in templates as they are now', () => {
  const measured = { wide: measure('hd'), square: measure('square'), tall: measure('vertical') }
  if (process.env['HESK_WRITE_STATISTICS'])
    writeFileSync(new URL('templateStatistics.json', import.meta.url), JSON.stringify(measured))
  else expect(stored).toEqual(measured)
})
