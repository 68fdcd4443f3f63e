import { expect, it } from 'vitest'
import { toHexColor } from '../colors/toHexColor.ts'
import { formatNumber, modifiedStep, readFinished, readNumber, readWhileTyping, stepped } from './numbers.ts'
import { rankSearchEntries } from './rankSearchEntries.ts'

it.each([
  ['150', null, 100],
  ['12px', null, 12],
  ['', null, 1],
  ['abc', null, null],
])('takes "%s" between 1 and 100 as %s, and as %s where it is clamped', (text, strict, clamped) =>
  expect([false, true].map((clamps) => readFinished(text, { min: 1, max: 100 }, clamps))).toEqual([strict, clamped]),
)

it('finds the start of a label first, then any part of it, then what is said about it', () => {
  const entries = [{ label: 'Frost', keywords: ['blur'] }, { label: 'Tablet' }, { label: 'Glow' }, { label: 'Blur' }]
  expect(rankSearchEntries(entries, ' BL').map(({ label }) => label)).toEqual(['Blur', 'Tablet', 'Frost'])
})

it.each([
  ['', 0],
  ['12,5', 12.5],
  ['-.5', -0.5],
  ['-', null],
  ['12px', null],
  ['1e5', null],
])('reads "%s" as %s', (text, value) => expect(readNumber(text)).toBe(value))

it('writes nothing while a number is half typed or out of bounds', () => {
  expect(['', '-', '0', '7'].map((text) => readWhileTyping(text, { min: 1 }))).toEqual([null, null, null, 7])
})

it('steps by the decimals that can be seen', () => {
  const keys = (shiftKey: boolean, altKey: boolean) => ({ shiftKey, altKey })
  expect(modifiedStep({}, keys(true, false))).toBe(10)
  expect(modifiedStep({}, keys(false, true))).toBe(1)
  expect(modifiedStep({ decimals: 1 }, keys(false, true))).toBe(0.1)
  expect(stepped(0.1, 0.2, { decimals: 1 })).toBe(0.3)
  expect(stepped(5, -10, { min: 1 })).toBe(1)
  expect(formatNumber(-0.2)).toBe('0')
})

it.each([
  ['#ABC', '#AABBCC'],
  ['#11223344', '#112233'],
  ['rgba(255, 0, 16, 0.5)', '#ff0010'],
  ['rgb(300, 0, 0)', '#000000'],
  ['transparent', '#000000'],
])('shows %s as %s', (color, hex) => expect(toHexColor(color)).toBe(hex))
