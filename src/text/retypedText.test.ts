import { expect, it } from 'vitest'
import { retypeStructuredText } from './retypedText.ts'
import { applyStyleToRange, buildStructuredText, structuredTextToRuns } from './structuredText.ts'

const bold = { fontWeight: 700 }
const song = applyStyleToRange(buildStructuredText('Amazing grace\nhow sweet'), { start: 8, end: 13 }, bold)

it.each([
  ['before the bold word', 'Truly amazing grace\nhow sweet', 'grace'],
  ['after it', 'Amazing grace\nhow sweet the sound', 'grace'],
  ['inside it', 'Amazing grXace\nhow sweet', 'grXace'],
  ['at its end', 'Amazing graces\nhow sweet', 'graces'],
  ['over a part of it', 'Amazing gre\nhow sweet', 'gre'],
  ['a line above it', 'New\nAmazing grace\nhow sweet', 'grace'],
  ['in place of it', 'Amazing \nhow sweet', ''],
])('typing %s leaves the rest as it looked', (_name, content, expected) => {
  const typed = retypeStructuredText(song, content)
  const runs = structuredTextToRuns(typed)
  expect(typed.content).toBe(content)
  expect(
    runs
      .filter(({ style }) => style?.fontWeight === 700)
      .map(({ text }) => text)
      .join(''),
  ).toBe(expected)
  for (const { text, startIndex, endIndex } of runs)
    expect(content.slice(startIndex, endIndex).trim()).toBe(text.trim())
})
