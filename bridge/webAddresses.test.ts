import { expect, it } from 'vitest'
import { normalizeToHttps, normalizeWebsiteUrl, readCalendarAddress, safeHttpsUrl } from './webAddresses.ts'

it('takes for a website what a browser would show', () => {
  const cases: [string, string | null][] = [
    ['  church.example ', 'https://church.example/'],
    ['HTTP://Church.example/a b', 'http://church.example/a%20b'],
    ['http://192.168.0.4:8080', 'http://192.168.0.4:8080/'],
    ['stage:8080', null],
    ['https://stage:8080', 'https://stage:8080/'],
    [' JavaScript :alert(1)', null],
    ['file:///etc/passwd', null],
    ['data:text/html,x', null],
    ['wss://church.example', null],
    ['ftp://church.example', null],
    ['', null],
  ]
  for (const [typed, expected] of cases) expect(normalizeWebsiteUrl(typed), typed).toBe(expected)
})

it('reads only public sites, and those safely', () => {
  const isSafe = (typed: string) => safeHttpsUrl(normalizeToHttps(typed)) !== null
  const open = ['church.example', 'http://church.example', '172.32.0.1', '11.0.0.1', 'https://[2001:db8::1]/']
  const closed = ['localhost', 'printer.LOCAL', '10.1.2.3', '172.16.0.1', '172.31.9.9', '192.168.1.1', '169.254.1.1']
  expect(open.filter((typed) => !isSafe(typed))).toEqual([])
  // The last three are 127.0.0.1 and its like in other spellings.
  expect([...closed, '127.1', '0x7f000001', '[::1]:443', ''].filter(isSafe)).toEqual([])
  expect(safeHttpsUrl('http://church.example')).toBeNull()
})

it('tells a calendar from other addresses', () => {
  expect(String(readCalendarAddress('http://church.example/a.ics'))).toBe('http://church.example/a.ics')
  expect(readCalendarAddress('calendar')).toBe('That is not a valid calendar URL.')
  expect(readCalendarAddress('webcal://church.example/a.ics')).toBe('Calendar feeds must be http or https URLs.')
})
