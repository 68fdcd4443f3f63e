/*
 * Tests the functions that change a list of rows, by moving, attaching, detaching and renaming,
 * and those that read lengths and work out start times. They take plain values and return new
 * ones, so no setup is needed.
 */
import { expect, test } from 'vitest'
import {
  attachRef,
  detachRef,
  moveBefore,
  newPresentationItem,
  newSectionHeader,
  newTimedItem,
  renameArrangement,
} from './items.ts'
import { formatTotal, lengthFromFields, parseLength, timetableOf } from './times.ts'

const rows = (...ids: string[]) => ids.map((id) => ({ ...newTimedItem(), id }))

// Null drops the row at the end. Dropped before itself or before its next neighbour, a row stays
// put, and an id that is not in the list changes nothing.
test.each([
  ['a', 'c', 'bac'],
  ['c', 'a', 'cab'],
  ['a', null, 'bca'],
  ['b', 'b', 'abc'],
  ['b', 'c', 'abc'],
  ['gone', 'a', 'abc'],
])('row %s, dropped before %s, gives %s', (itemId, beforeId, order) => {
  expect(moveBefore(rows('a', 'b', 'c'), itemId, beforeId).map(({ id }) => id)).toEqual(order.split(''))
})

test('a header that loses its presentation again is what it was', () => {
  const header = { ...newTimedItem('Sermon'), pcoItemId: '7', lengthSec: 60, note: 'Long' }
  const attached = attachRef(header, { source: 'hesk', projectId: 'library', fileId: 'talk' })
  // The label is "Sermon" again and not the name passed in, because the header from before is
  // restored.
  expect(detachRef(attached, 'Talk')).toEqual(header)
})

test('rows follow an arrangement of their own presentation to its new name', () => {
  const row = (fileId: string, arrangement?: string) =>
    newPresentationItem({ source: 'hesk', projectId: 'library', fileId, arrangement })
  // Case and a trailing space do not matter, so the first row matches. The second names no
  // arrangement, and the third belongs to another file.
  const items = [row('grace', 'short '), row('grace'), row('holy', 'Short'), ...rows('prayer')]
  const renamed = renameArrangement(items, 'grace', 'Short', 'Easter')
  expect(renamed[0]).toMatchObject({ ref: { fileId: 'grace', arrangement: 'Easter' } })
  expect(renamed.slice(1)).toEqual(items.slice(1))
  // With nothing left to rename, the same array comes back.
  expect(renameArrangement(renamed, 'grace', 'Short', 'Easter')).toBe(renamed)
})

test.each([
  ['4:30', 270],
  [':45', 45],
  ['1:02:03', 3723],
  ['5', 300],
  ['', 0],
  ['4:75', null],
  ['John 3:16', null],
])('"%s" is a length of %s seconds', (text, seconds) => expect(parseLength(text)).toBe(seconds))

test('the fields of a length are kept within their bounds', () => {
  // 75 seconds are cut to 59, which gives 60 + 59; a negative number and a text that is no number
  // count as 0.
  expect([lengthFromFields('1', '75'), lengthFromFields('-2', 'x')]).toEqual([119, 0])
})

test('rows start after those above them, also past midnight; a section takes no time', () => {
  const items = [
    { ...newSectionHeader(), lengthSec: 600 },
    { ...newTimedItem(), lengthSec: 90 },
    { ...newTimedItem(), lengthSec: 3600 },
  ]
  // The section's 600 seconds are left out. 90 seconds move the clock by one whole minute, and all
  // 3690 by 61, from 23:30 to 00:31.
  const { starts, ends, totalSec } = timetableOf({ items, serviceStart: '23:30' })
  expect([[...starts.values()], ends, formatTotal(totalSec)]).toEqual([['23:30', '23:30', '23:31'], '00:31', '1:01:30'])
  expect(timetableOf({ items })).toMatchObject({ ends: null, starts: { size: 0 } })
})
