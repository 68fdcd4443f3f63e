import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { createTextLayer } from '../../layers/factories.ts'
import { registerFontBinary } from '../../services/fonts/fontRegistry.ts'
import { buildStructuredText, applyStyleToRange } from '../../text/structuredText.ts'
import { layoutTextLayer } from '../text/layoutTextLayer.ts'

const file = createRequire(import.meta.url).resolve('@fontsource/inter/files/inter-latin-400-normal.woff')
await registerFontBinary('bench', new Uint8Array(readFileSync(file)), 'Inter')

const words = 'Amazing grace how sweet the sound that saved a wretch like me I once was lost but now am found'.split(
  ' ',
)
const content = Array.from({ length: 2000 }, (_, index) => words[(index * 7) % words.length]).join(' ')
const base = createTextLayer(0, 0, content)
const plain = { ...base, width: 1600, height: 900, text: { ...base.text!, fontFamily: 'Inter' } }
const structuredText = applyStyleToRange(buildStructuredText(content), { start: 0, end: 50 }, { fill: '#ff0000' })
const styled = { ...plain, text: { ...plain.text, structuredText } }

/** The middle of several runs, in milliseconds. */
function time(runs: number, run: (index: number) => void): number {
  const times = Array.from({ length: runs }, (_, index) => {
    const start = performance.now()
    run(index)
    return performance.now() - start
  })
  return Number(times.sort((a, b) => a - b)[runs >> 1]!.toFixed(3))
}

// A new width each time: nothing of the layout before serves.
console.table({
  'plain, 2,000 words, cold': { ms: time(15, (index) => layoutTextLayer({ ...plain, width: 1600 + index })) },
  'plain, 2,000 words, cached': { ms: time(200, () => layoutTextLayer(plain)) },
  'styled, 2,000 words, cold': { ms: time(15, (index) => layoutTextLayer({ ...styled, width: 1600 + index })) },
  'styled, 2,000 words, cached': { ms: time(200, () => layoutTextLayer(styled)) },
})
