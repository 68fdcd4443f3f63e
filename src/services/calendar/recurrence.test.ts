import { expect, test } from 'vitest'
import { dayKeyOf, localTime, parseIcsDateValue } from './dates.ts'
import { expandRecurrence, parseRecurrenceRule } from './recurrence.ts'
import { describeRecurrence, recurrenceFormToRule, ruleToRecurrenceForm } from './recurrenceForm.ts'

const expand = (rule: string, first: string, from: string, to: string) =>
  expandRecurrence(
    localTime(first, '09:30')!,
    parseRecurrenceRule(rule),
    { start: localTime(from)!, end: localTime(to)! },
    1,
  )

test.each([
  ['FREQ=WEEKLY;BYDAY=MO,WE;COUNT=4', '2025-01-01', '01-01 01-06 01-08 01-13'],
  ['FREQ=WEEKLY;INTERVAL=2;BYDAY=SU,MO;WKST=SU;COUNT=3', '2025-01-05', '01-05 01-06 01-19'],
  ['FREQ=WEEKLY;INTERVAL=2;BYDAY=SU,MO;COUNT=3', '2025-01-05', '01-05 01-13 01-19'],
  ['FREQ=MONTHLY', '2025-01-31', '01-31 03-31'],
  ['FREQ=MONTHLY;BYDAY=-1FR,2SU;COUNT=3', '2025-01-01', '01-12 01-31 02-09'],
  ['FREQ=MONTHLY;BYMONTHDAY=-1,31', '2025-01-01', '01-31 02-28 03-31 04-30'],
  ['FREQ=DAILY;INTERVAL=abc;COUNT=0;UNTIL=20250102T235959', '2025-01-01', '01-01 01-02'],
  ['FREQ=DAILY;COUNT=3', '2024-12-30', '01-01'],
  ['FREQ=YEARLY', '2024-02-29', ''],
  ['FREQ=DAILY;INTERVAL=99999999999', '2025-01-02', '01-02'],
  ['FREQ=HOURLY', '2025-01-02', '01-02'],
  ['FREQ=MONTHLY;BYSETPOS=1', '2025-01-02', '01-02'],
  ['FREQ=WEEKLY;BYDAY=XX', '2025-01-02', '01-02'],
])('%s from %s', (rule, first, days) => {
  const starts = expand(rule, first, '2025-01-01', '2025-05-01')
  expect(starts.map((start) => dayKeyOf(start).slice(5)).join(' ')).toBe(days)
})

test.each([
  ['20250105T093000Z', {}, '2025-01-05T09:30:00.000Z'],
  ['20250105T093000', { TZID: 'America/New_York' }, '2025-01-05T14:30:00.000Z'],
  ['20250309T033000', { TZID: 'America/New_York' }, '2025-03-09T07:30:00.000Z'],
  ['20250105T093000', { TZID: 'Nowhere' }, new Date(2025, 0, 5, 9, 30).toISOString()],
  ['20250105T093000', { VALUE: 'date' }, new Date(2025, 0, 5).toISOString()],
  ['2025-01-05', {}, undefined],
])('the time %s with %o', (text, params, instant) => {
  expect(parseIcsDateValue(text, params)?.date.toISOString()).toBe(instant)
})

test('the form of a schedule survives being written and read', () => {
  const ends = { type: 'until', date: '2025-06-30' } as const
  const rule = recurrenceFormToRule({ freq: 'weekly', interval: 2, byDay: [3, 1, 3], ends })
  expect(rule).toBe('FREQ=WEEKLY;INTERVAL=2;BYDAY=MO,WE;UNTIL=20250630T235959')
  expect(describeRecurrence(ruleToRecurrenceForm(rule))).toBe('Every 2 weeks on Mon, Wed · until 2025-06-30')
  expect(describeRecurrence(ruleToRecurrenceForm('FREQ=YEARLY'))).toBe('One time')
})
