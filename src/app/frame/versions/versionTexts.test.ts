import { expect, it } from 'vitest'
import { formatSize } from '../../../services/app/amountTexts.ts'
import { formatVersionTime } from './versionTexts.ts'

const now = new Date(2025, 0, 1, 12)
const at = (...parts: [number, number, number, number, number]) => new Date(...parts).toISOString()
it.each([
  [at(2025, 0, 1, 15, 5), 'Today 3:05 PM'],
  [at(2024, 11, 31, 0, 1), 'Yesterday 12:01 AM'],
  [at(2024, 11, 30, 15, 5), 'Dec 30, 2024 3:05 PM'],
  [at(2025, 2, 4, 15, 5), 'Mar 4 3:05 PM'],
  ['', 'Unknown time'],
])('names the time %s', (iso, text) => expect(formatVersionTime(iso, now)).toBe(text))

it.each([
  [null, 'size unknown'],
  [512, '512 bytes'],
  [2400, '2.4 KB'],
  [34_000_000, '34 MB'],
])('names the size %s', (bytes, text) => expect(formatSize(bytes)).toBe(text))
