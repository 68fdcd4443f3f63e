import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { expect, test, vi } from 'vitest'
import { mergeFontClassifications } from './fontClasses.ts'
import { classifyFont, classifyFonts, classifyTagScores } from './fontClassifier.ts'
import { classifyFontFile } from './fontFileClassifier.ts'

const resolve = createRequire(import.meta.url).resolve
const arimo = new Uint8Array(readFileSync(resolve('@fontsource/arimo/files/arimo-latin-400-normal.woff')))
const vocabulary = { s: { structure: 'serif' }, t: { theme: 'vintage' }, c: { season: 'easter' } }

test.each([
  [{ s: 49, t: 24, c: 10 }, 0.7, [], []],
  [{ s: 50, t: 25, c: 30 }, 1, ['vintage'], ['easter']],
  [{ t: 30 }, 0, ['vintage'], []],
])('tags %o give the structure a confidence of %d', (scores, structureConfidence, themes, seasons) => {
  expect(classifyTagScores(scores, vocabulary)).toMatchObject({ structureConfidence, themes, seasons })
})

test('a monospaced file overrules the tags, but not for symbols', () => {
  const tags = classifyTagScores({ s: 100 }, vocabulary)
  const file = { ...classifyFontFile('Arial', arimo)!, structure: 'monospace', structureConfidence: 0.9 }
  const mono = { ...file, properties: { ...file.properties!, isMonospace: true } }
  expect(mergeFontClassifications('A', tags, mono)).toMatchObject({ structure: 'monospace', confidence: 1 })
  expect(mergeFontClassifications('A', { ...tags, structure: 'symbol' }, mono).structure).toBe('symbol')
  expect(mergeFontClassifications('A', null, null)).toMatchObject({
    structure: 'sans',
    source: 'unknown',
    confidence: 0,
  })
})

test('a file tells its structure and scripts', () => {
  expect(classifyFontFile('Arial', arimo)).toMatchObject({
    structure: 'sans',
    scripts: { latin: true, hebrew: false },
    embedding: { isRestricted: false },
  })
  expect(classifyFontFile('Broken', new Uint8Array(9))).toBeNull()
})

test('families are classified once, and progress tells when all are done', async () => {
  expect((await classifyFont('Caveat')).structure).toBe('handwritten')
  const onProgress = vi.fn()
  await classifyFonts(['Caveat', 'Lora', 'Unheard Of'], { onProgress })
  expect(onProgress.mock.calls).toEqual([
    [1, 2],
    [2, 2],
  ])
  onProgress.mockClear()
  await classifyFonts(['Caveat', 'Lora'], { onProgress })
  expect(onProgress.mock.calls).toEqual([[2, 2]])
})
