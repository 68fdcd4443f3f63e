import { expect, it } from 'vitest'
import { buildQuestionOverlayLayout } from '../../content/layouts/pollLayouts.ts'
import type { HeskSlide } from '../../model/records.ts'
import { withoutOptions } from './overlaySlides.ts'

it("has room for a long question in a theme's band, above who asked it", () => {
  const canvasSize = { width: 1920, height: 1080 }
  const style = { name: '', fontFamily: 'Inter', backgroundColor: '#000', textColor: '#fff', accentColor: '#f00' }
  const layers = buildQuestionOverlayLayout({ style, size: canvasSize, family: 'landscape' })
  const band = withoutOptions({ variants: { 'en.hd.main': { canvasSize, layers } } } as unknown as HeskSlide)
  const shown = band.variants['en.hd.main']!.layers
  expect(shown.map(({ name }) => name)).toEqual(['Scrim', 'Question', 'Author'])
  const [, question, author] = shown
  expect(question!.height).toBeGreaterThan(4 * 1.2 * question!.text!.fontSize)
  expect(question!.y + question!.height).toBeLessThan(author!.y)
})
