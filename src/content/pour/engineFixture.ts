import { describeTextSlot, type Measurer, type TextEngine } from './textSlots.ts'
import { largestFittingFontSize } from './textFit.ts'

/** For tests: every letter is half as wide as it is high. */
export const measure: Measurer = (text, { fontSize, lineHeight }, { w }) => {
  const widths = text.split('\n').flatMap((paragraph) => {
    const lines = [0]
    for (const word of paragraph.split(' ')) {
      const longer = lines.at(-1)! + (lines.at(-1) ? 1 : 0) + word.length
      if (lines.at(-1) && (longer * fontSize) / 2 > w) lines.push(word.length)
      else lines[lines.length - 1] = longer
    }
    return lines
  })
  const lines = widths.length
  return { inkWidth: (Math.max(...widths) * fontSize) / 2, inkHeight: lines * fontSize * lineHeight, lines }
}
export const engine: TextEngine = {
  measure,
  fit(layer) {
    const text = layer.text!
    const words = typeof text.content === 'string' ? text.content : ''
    const size = largestFittingFontSize(words, describeTextSlot(layer, 'body'), measure, 4)
    return size < text.fontSize ? { ...layer, text: { ...text, fittedFontSize: size } } : layer
  },
}
