import { afterEach, expect, it } from 'vitest'
import {
  closeTypingHistory,
  openTypingHistory,
  recordTypingSnapshot,
  redoTypingStep,
  undoTypingStep,
} from './typingHistory.ts'

afterEach(closeTypingHistory)

it('takes back typing by chunks', () => {
  let text = ''
  openTypingHistory('', (snapshot: string) => (text = snapshot))
  const type = (next: string, kind: string, now: number, closeChunk = false) => {
    text = next
    recordTypingSnapshot(next, kind, { now, closeChunk })
  }
  type('a', 'type', 0)
  type('ab', 'type', 100)
  type('abc', 'type', 200, true)
  type('abcd', 'type', 300)
  type('abc', 'delete', 400)
  type('abc!', 'type', 5000)
  const undone = []
  while (undoTypingStep()) undone.push(text)
  expect(undone).toEqual(['abc', 'abcd', 'abc', ''])
  expect(redoTypingStep()).toBe(true)
  expect(text).toBe('abc')
  type('abcx', 'type', 5100)
  expect(redoTypingStep()).toBe(false)
  undoTypingStep()
  expect(text).toBe('abc')
})
