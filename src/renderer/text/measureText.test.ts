import { expect, it } from 'vitest'
import { measureStyledText } from './measureText.ts'

it('remembers the latest measures, and no more', () => {
  const style = { family: 'Nowhere', size: 20, letterSpacing: 2 }
  const [first, second] = ['one', 'two'].map((text) => measureStyledText(text, style))
  expect(first).toMatchObject({ width: 40, height: 20 })
  expect(measureStyledText('one', { ...style, size: 40 }).width).toBe(76)
  for (let index = 0; index < 509; index++) measureStyledText(`other ${index}`, style)
  expect(measureStyledText('one', style)).toBe(first)
  measureStyledText('one more', style)
  expect(measureStyledText('one', style)).toBe(first)
  expect(measureStyledText('two', style)).not.toBe(second)
})
