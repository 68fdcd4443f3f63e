import { expect, it } from 'vitest'
import { eventRoleContents } from './eventContents.ts'

const event = { name: 'Supper', date: 'May 3', time: '6 pm', location: 'Hall', description: 'Bring a dish' }
const texts = (...roles: string[]) => eventRoleContents(event, new Set(roles)).map(({ content }) => content)

it('keeps an event’s time where the template has no box for it', () => {
  expect(texts('date', 'location')).toEqual(['Supper', 'May 3 · 6 pm', 'Hall'])
  expect(texts('date', 'body')).toEqual(['Supper', 'May 3', '6 pm · Hall\n\nBring a dish'])
  expect(texts('location')).toEqual(['Supper', 'Hall · May 3 · 6 pm'])
})
