import { expect, test } from 'vitest'
import { defaultRoleLayouts } from '../layouts/defaultRoleLayouts.ts'
import { collectPourValues, listQuickCreateFields } from './fields.ts'
import { joinPairs, parseReading, splitPairs } from './reading.ts'

test.each([
  ['labels', 'pastor: A\nAll: B\nmore\nPASTOR: C\nChoir: x', ['A|B\nmore', 'C|']],
  ['a voice that goes on', 'L: A\nL: B\nP: C', ['A\nB|C']],
  ['columns', 'A, a\tB\n\tC', ['A, a|B', '|C']],
  ['quoted cells', '"A, ""a""","B"', ['A, "a"|B']],
  [
    'lines that take turns',
    'Lord, have mercy\n\nChrist, have mercy\nAmen',
    ['Lord, have mercy|Christ, have mercy', 'Amen|'],
  ],
])('a reading in %s keeps its pairs through the two fields', (_name, text, expected) => {
  const { call, response } = joinPairs(parseReading(text).pairs)
  expect(splitPairs(call.trim(), response.trim()).map(({ leader, all }) => `${leader}|${all}`)).toEqual(expected)
})

test('the fields follow the template, and moments are said in words', () => {
  const event = defaultRoleLayouts['event']!({ width: 1920, height: 1080 })
  const fields = listQuickCreateFields('title', event.filter(({ role }) => role !== 'cta').slice(0, 3))
  expect(fields.map(({ key, isUnplaced }) => key + (isUnplaced ? '?' : ''))).toEqual([
    'heading',
    'subheading?',
    'date',
    'time',
  ])
  const words = collectPourValues(fields, { heading: ' ', date: '2026-12-24', time: '18:00' })
  expect(words).toEqual({ date: 'Thursday, December 24', time: expect.stringMatching(/^6:00\sPM$/) })
})
