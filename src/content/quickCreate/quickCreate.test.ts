import { expect, it, test } from 'vitest'
import { normalizeQuestionOptions } from '../components/questionSlides.ts'
import { defaultRoleLayouts } from '../layouts/defaultRoleLayouts.ts'
import { collectPourValues, describeRoleFields, listQuickCreateFields } from './fields.ts'
import { canCreateFromKindState, emptyQuestionRow, initialKindState, requestFromKindState } from './kindState.ts'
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
  const words = collectPourValues(fields, {
    heading: { literal: ' ' },
    date: { literal: '2026-12-24' },
    time: { literal: '18:00' },
  })
  expect(words).toEqual({ date: 'Thursday, December 24', time: expect.stringMatching(/^6:00\sPM$/) })
})

it('pours a bound field as its binding, and a link as an address to read', () => {
  const binding = { slug: '', position: 'Name', kind: 'generic', template: '{guest.1.name}' }
  const values = {
    title: { literal: 'Typed', binding },
    cta: { literal: 'Sign up', link: 'https://www.example.org/camp/' },
  }
  expect(collectPourValues(describeRoleFields('announcement'), values)).toEqual({
    title: '{guest.1.name}',
    cta: 'Sign up · example.org/camp',
  })
})

it('asks the first row of a poll and every written row of a quiz', () => {
  const rows = ['One', ' ', 'Three'].map((prompt) => ({ ...emptyQuestionRow(), prompt }))
  const state = (type: string) => ({ ...initialKindState(type)!, rows })
  expect(requestFromKindState(state('poll'))).toMatchObject({ name: 'Poll', rows: [{ prompt: 'One' }] })
  expect(requestFromKindState(state('trivia'))).toMatchObject({ rows: [{ prompt: 'One' }, { prompt: 'Three' }] })
  expect(['poll', 'trivia', 'form'].map((type) => canCreateFromKindState(state(type)))).toEqual([false, true, false])
})

it('letters the options anew, and the right answers follow', () => {
  const row = { ...emptyQuestionRow(), a: 'Yes', c: 'No' }
  expect(normalizeQuestionOptions(row, ['b', 'c'], true)).toEqual({ options: ['Yes', 'No'], correctIds: ['b'] })
  expect(normalizeQuestionOptions({ ...row, a: '' }, [], true).options).toEqual(['No', ''])
})
